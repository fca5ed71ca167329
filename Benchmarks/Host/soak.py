"""Mixed calls from 8 agents at full speed: every call has to get its own answer, and nothing may be left behind."""
import collections, json, multiprocessing, os, random, subprocess, time

from door import HOME, Agent, Host

AGENTS = 8
WARM_UP = 60  # seconds until every part of the host has been used, and its heap has the size that it needs
REST = 65  # seconds after which the host has let go of what it keeps for a next call
# By which it may differ from one rest to the next. Reading text in pictures leaves holes in the heap.
GROWTH = {"memory, MiB": 40, "threads": 4, "descriptors": 16}
BOARD = 200  # buttons
NOT_NOW = {"screen_busy", "busy", "paused_for_human", "stale", "not_landed", "focus_changed"}


class Worker:
    """One agent. Each kind of call is a method, which raises when its answer is wrong."""

    def __init__(self, host, app, number, count):
        self.host, self.app, self.name = host, app, f"agent{number}"
        self.number, self.count = number, count
        self.done = Done()
        self.connect()

    def connect(self):
        self.agent = Agent(self.host.port, self.name, first=self.number * 10**10 + self.count * 10**3)

    def mark(self):
        """A word that no other call has."""
        self.count += 1
        return f"m{self.number}.{self.count}"

    def call(self, tool, **arguments):
        """The answer; none when the host says that it cannot be done just now."""
        answer, failed = self.agent.result(self.agent.exchange(self.agent.tool(tool, arguments)))
        if not failed:
            return answer
        if answer["code"] not in NOT_NOW:
            raise RuntimeError(f"{tool} {arguments}: {answer}")
        self.done.refused[f"{tool}: {answer['code']}"] += 1
        return None

    def place(self):
        """A button's name and its element."""
        name = str(random.randint(1, BOARD))
        found = self.call("find", app=self.app, text=name, exact=True, role="AXButton")
        match, = found["matches"]
        check(match["label"] == name, f"looked for {name}, got {match}")
        return name, match["element"]

    def look(self):
        check('AXButton "17"' in self.call("observe", app=self.app)["outline"], "another window's outline")

    def click(self):
        name, element = self.place()
        if self.call("click", target={"element": element}, observe=False):
            self.done.pressed[name] += 1

    def several(self):
        places = [self.place(), self.place()]
        steps = [{"tool": "click", "arguments": {"target": {"element": each}}} for _, each in places]
        answer, failed = self.agent.result(self.agent.exchange(self.agent.tool("batch", {"steps": steps})))
        self.done.pressed.update(name for name, _ in places[:len(answer["done"])])
        check(not failed or answer["code"] in NOT_NOW, f"batch: {answer}")

    def type(self):
        mark = self.mark()
        if self.call("type", text=mark + " ", app=self.app, observe=False):
            self.done.typed.append(mark)

    def key(self):
        self.call("key", key="end", app=self.app, observe=False)

    def shot(self):
        shot = self.call("screenshot", app=self.app, scale=0.3)
        check(shot["width"] > shot["height"] > 10, f"a picture of {shot}")

    def shell(self):
        mark, lines = self.mark(), random.choice((0, 10, 3000))
        answer = self.call("shell", command=f"seq {lines}; echo {mark} >&2; exit 3")
        check(answer["stderr"] == mark + "\n" and answer["exit_code"] == 3, f"{mark}: {answer}")
        check(answer["stdout"].endswith(f"{lines}\n" if lines else ""), f"{mark}: the output's end is missing")

    def recipe(self):
        check(f"echo {self.name}" in self.call("recipes", name=self.name)["text"], "another agent's recipe")

    def clipboard(self):
        self.call("set_clipboard", text=self.mark(), observe=False)
        check(self.call("read_clipboard")["text"].startswith("m"), "nobody put this on the clipboard")

    def wrong(self):
        """What is no request, or one that cannot be."""
        bodies = b"{", b"[]", self.agent.tool("observe", {"app": 5}).partition(b"\r\n\r\n")[2], \
            self.agent.tool("nothing", {}).partition(b"\r\n\r\n")[2]
        for body in bodies:
            answer = json.loads(self.agent.exchange(self.agent.head + b"%d\r\n\r\n" % len(body) + body))
            check("error" in answer or answer["result"]["isError"], f"{body} was answered {answer}")

    def hang_up(self):
        """Leaves in the middle of a request, or before its answer."""
        request = self.agent.tool(*random.choice((("observe", {"app": self.app}), ("shell", {"command": "sleep 0.2"}))))
        self.agent.socket.sendall(request[:random.choice((20, len(request) - 5, len(request)))])
        self.agent.close()
        self.count += 1
        self.connect()

    def slow(self):
        """Takes its time over a long answer."""
        self.agent.socket.sendall(self.agent.request("tools/list"))
        answer = json.loads(self.agent.answer(chunk=1500, pause=0.002))
        check(answer["id"] == self.agent.number and len(answer["result"]["tools"]) > 40, "another list of tools")

    KINDS = {look: 10, click: 10, several: 3, type: 10, key: 5, shot: 1, shell: 10, recipe: 5, clipboard: 5, wrong: 5,
             hang_up: 3, slow: 3}

    def work(self, until):
        while time.monotonic() < until:
            kind, = random.choices(list(self.KINDS), self.KINDS.values())
            try:
                kind(self)
            except Exception as fault:
                self.done.faults.append(f"{self.name} {kind.__name__}: {type(fault).__name__}: {fault}")
                self.agent.close()
                self.count += 1
                self.connect()
            self.done.calls[kind.__name__] += 1
        self.agent.close()
        return self.done


def check(holds, what):
    if not holds:
        raise ValueError(what)


class Done:
    """What agents did, all together."""

    def __init__(self):
        self.calls, self.refused, self.pressed = (collections.Counter() for _ in range(3))
        self.faults, self.typed = [], []

    def add(self, other):
        for name, value in vars(other).items():
            mine = getattr(self, name)
            mine.update(value) if isinstance(mine, collections.Counter) else mine.extend(value)


def work(host, app, seconds, first):
    """All agents at once, their marks counted from `first` on."""
    results, until, all = multiprocessing.Queue(), time.monotonic() + seconds, Done()

    def one(number):
        random.seed()
        results.put(Worker(host, app, number, first).work(until))

    workers = [multiprocessing.Process(target=one, args=(number,)) for number in range(AGENTS)]
    for worker in workers:
        worker.start()
    for _ in workers:
        all.add(results.get(timeout=seconds + 120))
    for worker in workers:
        worker.join()
    return all


def held(host):
    """What the host holds on to when it rests."""
    time.sleep(REST)
    pid = host.process.pid
    return {"memory, MiB": host.memory(), "threads": len(os.listdir(f"/proc/{pid}/task")),
            "descriptors": len(os.listdir(f"/proc/{pid}/fd")), "child processes": len(host.family()) - 1,
            "files": sum(len(files) for _, _, files in os.walk(HOME))}


def lost(done, log):
    """What was answered but not done, or done but not answered."""
    lines = log.read_text().splitlines()
    pressed = collections.Counter(line.split()[1] for line in lines if line.startswith("pressed "))
    typed = {word for line in lines if line.startswith("text ") for word in line.split()}
    for name in pressed.keys() | done.pressed.keys():
        if pressed[name] != done.pressed[name]:
            yield f"button {name} was pressed {pressed[name]} times, for {done.pressed[name]} clicks"
    yield from (f"{mark} never came into the field" for mark in done.typed if mark not in typed)


def run(program, seconds):
    """Gives the exit status."""
    subprocess.run([program, "shell", "local", "all"], stdout=subprocess.DEVNULL, check=True)
    host, log = Host(program), HOME / "board.log"
    board = subprocess.Popen(["build/release/tests/Board", str(BOARD)], stdout=log.open("wb"))
    try:
        agent = Agent(host.port)
        app = agent.until("observe")["bundle_id"]
        field, = agent.call("find", app=app, role="AXTextField")["matches"]
        agent.call("set_value", element=field["element"], value="", observe=False)
        for number in range(AGENTS):
            name = f"agent{number}"
            agent.call("recipes", keep={"name": name, "about": "says who it is", "script": f"echo {name}"})
        agent.close()
        done = work(host, app, WARM_UP, first=0)
        before = held(host)
        done.add(work(host, app, seconds, first=10**5))
        after = held(host)
    finally:
        board.kill()
        host.stop()
    faults = done.faults + list(lost(done, log))
    return report(done, faults, before, after)


def report(done, faults, before, after):
    print(f"{done.calls.total():,} calls:", ", ".join(f"{name} {count:,}" for name, count in done.calls.most_common()))
    print("not done just now:", ", ".join(f"{name} {count:,}" for name, count in done.refused.most_common()) or "none")
    for name, value in after.items():
        leaks = value > before[name] + GROWTH.get(name, 0)
        faults += [f"more {name} than before"] if leaks else []
        print(f"{name:18}{before[name]:10.4g} after the warm-up{value:10.4g} at the end{'   LEAKS' if leaks else ''}")
    print(f"{len(faults)} faults")
    print(*faults[:20], sep="\n")
    return len(faults) > 0
