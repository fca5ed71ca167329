"""The calls that go over the desktop's accessibility bus: hears them, and makes them anew without anything around."""
import os, re, socket, struct, subprocess, threading, time

BUS = "org.freedesktop.DBus"
CALL, ANSWER, ERROR = 1, 2, 3
MEMBER, ANSWERS, DESTINATION, SENDER = 3, 5, 6, 7  # fields of a header
IN_FLIGHT = 100


def padded(size, to=8):
    return (size + to - 1) // to * to


def size_of(bytes, at=0):
    """The length of the message that begins there, once its first 16 bytes are there."""
    body, _, fields = struct.unpack_from("<III", bytes, at + 4)
    return 16 + padded(fields) + body


def fields(message):
    """The header of a message by the numbers of its fields."""
    found, at, end = {}, 16, 16 + struct.unpack_from("<I", message, 12)[0]
    while at < end:
        at = padded(at)
        code, kind, at = message[at], message[at + 2:at + 3], at + 4
        if kind == b"g":
            found[code], at = message[at + 1:at + 1 + message[at]], at + message[at] + 2
            continue
        at = padded(at, 4)
        number, = struct.unpack_from("<I", message, at)
        found[code] = number if kind == b"u" else message[at + 4:at + 4 + number].decode()
        at += 4 if kind == b"u" else 5 + number
    return found


def call_to_bus(member, interface=BUS, signature=b"", body=b""):
    """A call to the bus itself."""
    header = b""
    for code, kind, text in (1, b"o", b"/org/freedesktop/DBus"), (2, b"s", interface.encode()), (3, b"s", member), \
            (6, b"s", BUS.encode()):
        header += b"\0" * (-len(header) % 8) + bytes([code, 1]) + kind + b"\0" + struct.pack("<I", len(text)) + text + b"\0"
    if signature:
        header += b"\0" * (-len(header) % 8) + b"\x08\x01g\0" + bytes([len(signature)]) + signature + b"\0"
    start = struct.pack("<4BIII", ord("l"), CALL, 0, 1, len(body), 1, len(header))
    return start + header + b"\0" * (-len(header) % 8) + body


class Bus:
    """A connection to the accessibility bus."""

    def __init__(self):
        said = subprocess.run(["gdbus", "call", "--session", "--dest", "org.a11y.Bus", "--object-path", "/org/a11y/bus",
                               "--method", "org.a11y.Bus.GetAddress"], capture_output=True, text=True, check=True).stdout
        self.socket = socket.socket(socket.AF_UNIX)
        path = re.search(r"unix:(path|abstract)=([^,']+)", said)
        self.socket.connect(path[2] if path[1] == "path" else "\0" + path[2])
        self.socket.sendall(b"\0AUTH EXTERNAL %s\r\n" % str(os.getuid()).encode().hex().encode())
        self.socket.recv(4096)
        self.socket.sendall(b"BEGIN\r\n" + call_to_bus(b"Hello"))
        self.socket.recv(4096)

    def receive(self):
        """What has come, in whole messages or not; nothing at the end of the connection."""
        return self.socket.recv(1 << 20)

    def close(self):
        self.socket.shutdown(socket.SHUT_RDWR)
        self.socket.close()


class Listener:
    """Hears the questions that programs are asked until it is left, and when each was under way."""

    def __enter__(self):
        self.bus, self.heard = Bus(), []
        self.bus.socket.sendall(call_to_bus(b"BecomeMonitor", BUS + ".Monitoring", b"asu", b"\0" * 8))
        self.bus.receive()
        self.thread = threading.Thread(target=self.hear)
        self.thread.start()
        return self

    def hear(self):
        """Leaves the understanding for later: the moments count."""
        while bytes := self.bus.receive():
            self.heard.append((time.monotonic(), bytes))

    def messages(self):
        """Each message with the moment at which its end came."""
        got, at = b"", 0
        for moment, bytes in self.heard:
            got, at = got[at:] + bytes, 0
            while len(got) >= at + 16 and len(got) >= at + size_of(got, at):
                size = size_of(got, at)
                yield moment, got[at:at + size]
                at += size

    def __exit__(self, *_):
        time.sleep(0.1)  # the last messages may still be on their way
        self.bus.close()
        self.thread.join()
        self.questions, self.spans, open = [], [], {}
        for moment, message in self.messages():
            header, number = fields(message), struct.unpack_from("<I", message, 8)[0]
            if message[1] == CALL and header[DESTINATION].startswith(":") and header[MEMBER].startswith("Get"):
                self.questions.append(message)
                open[header[SENDER], number] = moment
            elif began := open.pop((header.get(DESTINATION), header.get(ANSWERS)), None):
                self.spans.append((began, moment))

    def reading(self):
        """Seconds in which at least one question was under way."""
        total, until = 0, 0
        for began, ended in sorted(self.spans):
            total += max(0, ended - max(began, until))
            until = max(until, ended)
        return total


def bare(questions):
    """Asks the questions anew, a hundred in flight, and gives the seconds until the last answer."""
    bus, open = Bus(), 0
    waiting = [each[:8] + struct.pack("<I", number + 2) + each[12:] for number, each in enumerate(questions)]
    waiting.reverse()
    began, got = time.monotonic(), b""
    while waiting or open:
        batch = [waiting.pop() for _ in range(min(IN_FLIGHT - open, len(waiting)))]
        open += len(batch)
        bus.socket.sendall(b"".join(batch))
        got += bus.receive()
        at = 0
        while len(got) >= at + 16 and len(got) >= at + size_of(got, at):
            open -= got[at + 1] in (ANSWER, ERROR)
            at += size_of(got, at)
        got = got[at:]
    took = time.monotonic() - began
    bus.close()
    return took
