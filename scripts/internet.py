"""A small internet of network namespaces on this machine, for scripts that try the host from outside. It needs root."""
import os
import pathlib
import shutil
import subprocess
import tempfile


def run(command, **options):
    return subprocess.run(command.split() if isinstance(command, str) else command, check=True, **options)


class Internet:
    """The namespaces of one try and the programs that run in them; gone after `end`."""

    def __init__(self):
        self.name = f"plim{os.getpid()}"
        self.folder = pathlib.Path(tempfile.mkdtemp(prefix="plim-internet."))
        self.places, self.processes = [], []
        self.net = self.place("net")
        self.inside(self.net, "ip link add road type bridge")
        self.inside(self.net, "ip link set road up")

    def place(self, name):
        full = f"{self.name}-{name}"
        run(f"ip netns add {full}")
        self.places.append(full)
        self.inside(full, "ip link set lo up")
        return full

    def inside(self, place, command, **options):
        return run(f"ip netns exec {place} {command}", **options)

    def start(self, place, command, **options):
        process = subprocess.Popen(["ip", "netns", "exec", place, *map(str, command)], **options)
        self.processes.append(process)
        return process

    def join(self, place, address):
        """Puts a place on the internet."""
        wire = place.split("-")[1]
        run(f"ip link add {wire} netns {self.net} type veth peer name eth0 netns {place}")
        self.inside(self.net, f"ip link set {wire} master road up")
        self.inside(place, f"ip addr add {address}/24 dev eth0")
        self.inside(place, "ip link set eth0 up")

    def certificate(self, address):
        """For a server at that address: its files."""
        certificate, key = self.folder / "ca.pem", self.folder / "key.pem"
        run(["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-days", "2", "-subj", "/CN=service",
             "-addext", f"subjectAltName=IP:{address}", "-keyout", key, "-out", certificate], stderr=subprocess.DEVNULL)
        return certificate, key

    def end(self):
        for process in reversed(self.processes):
            process.terminate()
        for process in self.processes:
            process.wait()
        for place in self.places:
            subprocess.run(["ip", "netns", "del", place])
        shutil.rmtree(self.folder)
