"""Measures the running host and compares each figure with what must hold. Runs on a desktop of its own: scripts/measure."""
import argparse, contextlib, json, multiprocessing, statistics, subprocess, sys, threading, time

import soak
from bus import Listener, bare
from door import FOLDER, Agent, Host
from screen import Ticker, Watcher

CONNECTIONS = 8
median = statistics.median


class Table:
    """What was measured, a line each, printed as it comes. With `ratios` only those must hold: they compare two things on
    the same machine, whatever else that does."""

    def __init__(self, ratios=False):
        self.failed = 0
        self.ratios = ratios
        print(f"{'':52}{'measured':>14}{'must hold':>14}", flush=True)

    def add(self, what, value, unit="", most=None, least=None):
        if self.ratios and unit:
            most = least = None
        holds = (most is None or value <= most) and (least is None or value >= least)
        bar = f"<= {most:g}{unit}" if most is not None else f">= {least:,}{unit}" if least is not None else ""
        figure = f"{value:,.0f}" if abs(value) >= 1000 else f"{value:.3g}"
        print(f"{what:52}{figure + unit:>14}{bar:>14}{'' if holds else '   MISSED'}", flush=True)
        self.failed += not holds


@contextlib.contextmanager
def running(program, windows=False):
    host = Host(program, windows)
    try:
        yield host
    finally:
        host.stop()


@contextlib.contextmanager
def board(host, places):
    """A window with so many buttons in front, and an agent that has looked at it."""
    process = subprocess.Popen(["build/release/tests/Board", str(places)], stdout=subprocess.DEVNULL)
    agent = Agent(host.port)
    try:
        yield agent, agent.until("observe")
    finally:
        agent.close()
        process.kill()
        process.wait()


def took(action):
    """Milliseconds."""
    began = time.monotonic()
    action()
    return (time.monotonic() - began) * 1000


def start(table, program):
    """The first start of all makes the token, and is not counted."""
    taken = []
    for _ in range(21):
        with running(program) as host:
            taken.append(host.started * 1000)
    table.add("start to first answered call, median of 20", median(taken[1:]), " ms", most=50)


def load(port, calls):
    """Calls `report_need` so often on 8 connections, and gives the calls a second."""
    gate = multiprocessing.Barrier(CONNECTIONS)
    spans = multiprocessing.Queue()

    def work():
        agent = Agent(port)
        request = agent.tool("report_need", {})
        gate.wait()
        began = time.monotonic()
        for _ in range(calls // CONNECTIONS):
            if b'"isError":false' not in agent.exchange(request):
                raise SystemExit("a call failed")
        spans.put((began, time.monotonic()))

    workers = [multiprocessing.Process(target=work) for _ in range(CONNECTIONS)]
    for worker in workers:
        worker.start()
    began, ended = zip(*(spans.get(timeout=300) for _ in workers))
    for worker in workers:
        worker.join()
    return calls / (max(ended) - min(began))


def calls(table, program):
    with running(program) as host:
        time.sleep(2)
        table.add("memory when idle", host.memory(), " MiB", most=40)
        agent = Agent(host.port)
        ping = agent.request("ping")
        taken = sorted(took(lambda: agent.exchange(ping)) for _ in range(5000))
        table.add("ping, median", median(taken), " ms", most=0.08)
        table.add("ping, 99th percentile", taken[4950], " ms", most=0.68)
    with running(program) as host:
        load(host.port, 1000)
        before = host.memory()
        table.add("report_need, calls a second on 8 connections", load(host.port, 99_000), least=22_000)
        table.add("memory growth, 1,000th to 100,000th call", host.memory() - before, " MiB", most=5)


def outline(table, program):
    """Each reading is followed by the same calls made bare, so that both meet the same machine."""
    with running(program) as host, board(host, 999) as (agent, _):
        with Listener() as listener:
            agent.call("observe")
        pairs = [(took(lambda: agent.call("observe")), bare(listener.questions) * 1000) for _ in range(15)]
        table.add("outline of 1,000 elements", median(ours for ours, _ in pairs), " ms")
        table.add(f"  the same {len(listener.questions):,} calls made bare", median(bare for _, bare in pairs), " ms")
        table.add("  one to the other", median(ours / bare for ours, bare in pairs), most=1.3)


def actions(table, program):
    with running(program) as host, board(host, 999) as (agent, seen):
        app, snapshot = seen["bundle_id"], seen["snapshot"]
        shot = agent.call("screenshot")["screenshot_id"]

        def press(number):
            agent.call("click", target={"element": f"{snapshot}.e{2 + number}"}, observe=False)

        def point(number):
            place = {"x": 40 + 31 * (number % 40), "y": 60 + 27 * (number // 40), "screenshot_id": shot}
            agent.call("click", target=place, app=app, observe=False)

        def key(_):
            agent.call("key", key="tab", app=app, observe=False)

        still = 50  # milliseconds that the focus rests after a click, before the window is read
        for name, act, most in ("click on an element", press, 60 + still), ("click at a point", point, 60 + still), ("key", key, 60):
            measure_action(table, name, act, most)


def measure_action(table, name, act, most):
    """An action spends its time on readings and on the rest. Each run is at another place."""
    whole, rest, ratios = [], [], []
    for number in range(0, 950, 83):
        with Listener() as listener:
            heard = took(lambda: act(number))
        rest.append(heard - listener.reading() * 1000)
        whole.append(took(lambda: act(number + 41)))
        ratios.append((whole[-1] - rest[-1]) / (bare(listener.questions) * 1000))
    table.add(f"{name}, to its answer", median(whole), " ms")
    table.add(f"  beyond its {len(listener.questions):,} readings", median(rest), " ms", most=most)
    table.add("  its readings to the same made bare", median(ratios), most=1.3)


def questions(table, program):
    """How often a program is asked something for a step in its text: what each new guard or look adds shows here."""
    editor = subprocess.Popen(["mousepad", "--disable-server"], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    try:
        with running(program) as host:
            agent = Agent(host.port)
            seen = agent.until("observe")
            while "AXTextArea" not in seen["outline"]:
                seen = agent.call("observe")
            text = next(line.split()[0] for line in seen["outline"].splitlines() if "AXTextArea" in line)
            for what, most, arguments in (
                    ("click", 700, {"target": {"element": f"{seen['snapshot']}.{text}"}}),
                    ("type", 150, {"text": "hello", "app": seen["bundle_id"]})):
                with Listener() as listener:
                    agent.call(what, **arguments, observe=False)
                table.add(f"questions for a step in a text: {what}", len(listener.questions), most=most)
            agent.close()
    finally:
        editor.kill()
        editor.wait()


def phone(table, program):
    watcher = Watcher()
    with running(program):
        ticker = Ticker()
        try:
            watcher.watch()
            time.sleep(3)
            taken = []
            for _ in range(30):
                moved = ticker.move()
                taken.append((watcher.since(moved) - moved) * 1000)
                time.sleep(0.3)
            table.add("a change on the screen to the phone, median", median(taken), " ms", most=100)
            moving = threading.Thread(target=ticker.run, args=[6])
            moving.start()
            time.sleep(1)
            table.add("pictures a second while things move", watcher.count(4) / 4, least=57)
            moving.join()
            time.sleep(3)
            table.add("pictures in 3 seconds while nothing does", watcher.count(3), most=0)
        finally:
            watcher.stop()
            ticker.stop()


def rest(table, program):
    """What goes on while nobody looks: nothing that grows with what is kept."""
    with running(program, windows=True) as host:
        time.sleep(10)
        before = host.wakeups()
        time.sleep(20)
        table.add("wake-ups a second when idle, with windows", (host.wakeups() - before) / 20, most=8)
    subprocess.run(["build/release/tests/full-vault", "1000"], check=True)
    deeds = [{"at": time.time() - 60 * ago, "ask": {"name": "click", "subject": "Save", "door": "mcp", "client": "ann"},
              "outcome": "done"} for ago in range(2000)]
    (FOLDER / "agent-deeds.json").write_text(json.dumps(deeds))
    watcher = Watcher()
    with running(program) as host, board(host, 20) as (agent, seen):
        try:
            watcher.watch()
            time.sleep(10)
            before = host.wakeups()
            time.sleep(10)
            table.add("wake-ups a second while a phone sees a still screen", (host.wakeups() - before) / 10, most=140)
            told, written, calls, began = watcher.told, host.written(), 0, time.monotonic()
            while time.monotonic() < began + 20:
                agent.call("key", key="tab", app=seen["bundle_id"], observe=False)
                calls += 1
                time.sleep(0.2)
            table.add("told to a phone at rest while an agent works", (watcher.told - told) / 20 / 1024, " KiB/s", most=10)
            time.sleep(5)
            table.add("written to the disk for each call", (host.written() - written) / calls / 1024, " KiB", most=100)
        finally:
            watcher.stop()


def vault(table, _):
    """Of 2,000 items, without a host around."""
    for program, name, what, most in (("PlimVault", "list", "vault: list", 10), ("PlimVault", "search", "vault: search", 10),
                                      ("PlimVault", "checkText", "vault: filter a text", 10),
                                      ("PlimFill", "listForAPage", "logins for a page", 20)):
        run = subprocess.run([f"build/release/bin/{program}Benchmarks", f"--benchmark_filter=^{name}$", "--benchmark_format=json"],
                             check=True, capture_output=True)
        table.add(what, json.loads(run.stdout)["benchmarks"][0]["real_time"], " ms", most=most)


PARTS = {"start": start, "calls": calls, "outline": outline, "actions": actions, "questions": questions,
         "phone": phone, "rest": rest, "vault": vault}


def main():
    parser = argparse.ArgumentParser(prog="scripts/measure")
    parser.add_argument("parts", nargs="*", metavar="PART", choices=[[], *PARTS], help=", ".join(PARTS))
    parser.add_argument("--soak", type=float, metavar="MINUTES", help="mixed calls from 8 agents instead")
    parser.add_argument("--ratios", action="store_true", help="fail only for what is held against the same machine")
    parser.add_argument("--host", default="build/release/bin/plim-host", help="the program to measure")
    options = parser.parse_args()
    if options.soak:
        sys.exit(soak.run(options.host, options.soak * 60))
    table = Table(options.ratios)
    for part in options.parts or PARTS:
        PARTS[part](table, options.host)
    sys.exit(table.failed > 0)


if __name__ == "__main__":
    main()
