"""The running host and the agents that call it, as far as measuring needs them."""
import json, os, pathlib, socket, subprocess, time

HOME = pathlib.Path.home()
FOLDER = HOME / ".config/plim"
PATIENCE = 60  # seconds that one answer may take


class Agent:
    """A connection to the host that is kept. Each call has a number, by which its answer is known."""

    def __init__(self, port, name="measure", first=1):
        token = (FOLDER / "mcp-token").read_text().strip()
        self.socket = socket.create_connection(("127.0.0.1", port), PATIENCE)
        self.socket.setsockopt(socket.IPPROTO_TCP, socket.TCP_NODELAY, 1)
        self.head = (f"POST /mcp HTTP/1.1\r\nHost: 127.0.0.1:{port}\r\nAuthorization: Bearer {token}\r\n"
                     f"Content-Type: application/json\r\nContent-Length: ").encode()
        self.meta = {"io.modelcontextprotocol/clientInfo": {"name": name, "version": "1"}}
        self.number = first

    def request(self, method, **params):
        self.number += 1
        body = json.dumps({"jsonrpc": "2.0", "id": self.number, "method": method, "params": params}).encode()
        return self.head + b"%d\r\n\r\n" % len(body) + body

    def tool(self, name, arguments):
        return self.request("tools/call", name=name, arguments=arguments, _meta=self.meta)

    def exchange(self, request):
        """Sends a request and gives the body of its answer."""
        self.socket.sendall(request)
        return self.answer()

    def answer(self, chunk=65536, pause=0):
        """Reads an answer, `chunk` bytes at a time and with a pause after each."""
        got = b""
        while (end := got.find(b"\r\n\r\n")) < 0:
            got += self.receive(chunk)
        at = got.index(b"Content-Length: ") + 16
        parts, missing = [got[end + 4:]], int(got[at:got.index(b"\r", at)]) - len(got) + end + 4
        while missing > 0:
            time.sleep(pause)
            parts.append(self.receive(chunk))
            missing -= len(parts[-1])
        if not got.startswith(b"HTTP/1.1 200"):
            raise ConnectionError(got[:end].decode())
        return b"".join(parts)

    def receive(self, most):
        if bytes := self.socket.recv(most):
            return bytes
        raise ConnectionError("the host hung up")

    def result(self, body):
        """What a tool answered the last request with, and whether that is an error."""
        message = json.loads(body)
        if message.get("id") != self.number:
            raise ValueError(f"call {self.number} got the answer to {message.get('id')}")
        result = message["result"]  # beside a picture the answer stands in the text alone
        return result.get("structuredContent") or json.loads(result["content"][0]["text"]), result["isError"]

    def call(self, name, **arguments):
        """Calls a tool that has to succeed."""
        answer, failed = self.result(self.exchange(self.tool(name, arguments)))
        if failed:
            raise RuntimeError(f"{name}: {answer}")
        return answer

    def until(self, name):
        """Calls a tool again and again until it succeeds."""
        end = time.monotonic() + PATIENCE
        while True:
            answer, failed = self.result(self.exchange(self.tool(name, {})))
            if not failed:
                return answer
            if time.monotonic() > end:
                raise RuntimeError(f"{name}: {answer}")
            time.sleep(0.1)

    def close(self):
        self.socket.close()


class Host:
    """A host that runs until it is told to stop. `started`: seconds from its start to its first answer."""

    def __init__(self, program, windows=False):
        identity = FOLDER / "plim-spike.p12"
        if not identity.exists():
            FOLDER.mkdir(parents=True, exist_ok=True)
            subprocess.run(["scripts/spike-cert.sh", identity], check=True)
        with socket.create_server(("127.0.0.1", 0)) as free:
            self.port = free.getsockname()[1]
        self.log = open(HOME / "host.log", "ab")
        began = time.monotonic()
        self.process = subprocess.Popen(
            [program, *([] if windows else ["--no-menu-bar"]), "--identity", identity, "--port", "0", "--mcp-port", str(self.port)],
            stdin=subprocess.DEVNULL, stdout=self.log, stderr=self.log)
        self.wait(began + PATIENCE)
        self.started = time.monotonic() - began

    def wait(self, until):
        while time.monotonic() < until and self.process.poll() is None:
            try:
                agent = Agent(self.port)
                agent.exchange(agent.request("ping"))
                return agent.close()
            except (ConnectionError, FileNotFoundError):
                time.sleep(0.0005)
        raise SystemExit(f"the host did not answer:\n{(HOME / 'host.log').read_text()}")

    def stop(self):
        self.process.terminate()
        self.process.wait(PATIENCE)
        self.log.close()

    def family(self):
        """Its processes: itself and all that it started."""
        parents = {}
        for name in filter(str.isdigit, os.listdir("/proc")):
            if fields := read(f"/proc/{name}/stat").rpartition(")")[2].split():
                parents[int(name)] = int(fields[1])
        found = [self.process.pid]
        for each in found:
            found += [child for child, parent in parents.items() if parent == each]
        return found

    def memory(self):
        """MiB that it and all that it started hold."""
        return sum(int(line.split()[1]) / 1024 for each in self.family()
                   for line in read(f"/proc/{each}/status").splitlines() if line.startswith("VmRSS:"))

    def wakeups(self):
        """How often its threads have gone to sleep so far."""
        return sum(int(line.split()[1]) for each in self.family() for task in os.listdir(f"/proc/{each}/task")
                   for line in read(f"/proc/{each}/task/{task}/status").splitlines() if line.startswith("voluntary"))

    def written(self):
        """Bytes that it has given to files so far."""
        return sum(int(line.split()[1]) for line in read(f"/proc/{self.process.pid}/io").splitlines() if line.startswith("write_bytes"))


def read(path):
    """A file under /proc, empty where its process has ended."""
    try:
        with open(path, errors="replace") as file:
            return file.read()
    except OSError:
        return ""
