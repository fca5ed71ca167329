"""A phone that watches the desktop, and a window in which something moves."""
import json, os, subprocess, threading, time

from door import FOLDER, HOME, PATIENCE

PHONE = os.path.abspath("build/release/tests/phone")


class Watcher:
    """The host has to begin after it, since it reads then who is paired."""

    def __init__(self):
        self.file = HOME / "phone"
        key = subprocess.run([PHONE, "key", self.file], check=True, capture_output=True, text=True).stdout.strip()
        FOLDER.mkdir(parents=True, exist_ok=True)
        (FOLDER / "devices.json").write_text(
            json.dumps([{"key": key, "name": "Phone", "pairedAt": "2027-01-01T00:00:00Z"}]))
        self.pictures = []  # when each came, in seconds
        self.told = 0  # bytes of everything else

    def watch(self):
        port = (HOME / "host.log").read_text().rpartition("devices on port ")[2].split()[0]
        self.process = subprocess.Popen([PHONE, "127.0.0.1", port, self.file], stdin=subprocess.PIPE,
                                        stdout=subprocess.PIPE, text=True, cwd=HOME)
        threading.Thread(target=self.read, daemon=True).start()
        self.process.stdin.write("times\n")
        self.process.stdin.flush()
        self.since(0)

    def read(self):
        for line in self.process.stdout:
            if line.startswith("picture at "):
                self.pictures.append(float(line.split()[2]))
            else:
                words = line.split()
                self.told += int(words[1]) if words[2:] == ["bytes"] else len(line.encode())

    def since(self, moment):
        """The first picture after it; waits for one."""
        end = time.monotonic() + PATIENCE
        while time.monotonic() < end:
            if later := [each for each in self.pictures if each > moment]:
                return later[0]
            time.sleep(0.001)
        raise SystemExit("no picture came")

    def count(self, seconds):
        began = time.monotonic()
        time.sleep(seconds)
        return sum(began < each < began + seconds for each in self.pictures)

    def stop(self):
        self.process.kill()
        self.process.wait()


class Ticker:
    """A window that shows each line it is given."""

    def __init__(self):
        self.pipe = HOME / "lines"
        os.mkfifo(self.pipe)
        self.process = subprocess.Popen(["xterm", "-e", "cat", self.pipe], stderr=subprocess.DEVNULL)
        self.lines = open(self.pipe, "w", buffering=1)

    def move(self):
        """The moment before the window changed."""
        now = time.monotonic()
        self.lines.write(f"{now}\n")
        return now

    def run(self, seconds):
        end = time.monotonic() + seconds
        while time.monotonic() < end:
            self.move()
            time.sleep(0.004)

    def stop(self):
        self.process.kill()
        self.process.wait()
        self.pipe.unlink()
