"""The same jobs for the agents' browser and for another server of tools for browsers: scripts/compare-browsers."""
import argparse, contextlib, json, pathlib, re, shutil, statistics, subprocess, sys, time

from door import FOLDER, HOME, Agent, Host
from pages import FILE, Pages

DOWNLOADS = HOME / "Downloads/plim"


class Failed(Exception):
    """The job could not be done so."""


class Browser:
    """A server of tools, and what a job has cost so far. Bytes are those of the texts that the agent reads."""

    def begin(self):
        self.calls = self.bytes = 0
        self.seen = ""

    def call(self, name, **arguments):
        self.calls += 1
        text, failed = self.ask(name, arguments)
        self.bytes += len(text.encode())
        if failed:
            raise Failed(f"{name}: {text[:300]}")
        return text


class Plim(Browser):
    name = "plim"
    tab = "plim.browser/m1"

    def __init__(self, steps=False):
        self.steps = steps  # one by one, each with the outline that its answer brings
        FOLDER.mkdir(parents=True, exist_ok=True)
        # The other server asks no person either.
        (FOLDER / "approvals.json").write_text('{"auto": "ask_secrets"}')
        (FOLDER / "browser.json").write_text('{"dialog": "accept", "download": "save"}')
        self.host = Host("build/release/bin/plim-host")
        self.agent = Agent(self.host.port)

    def ask(self, name, arguments):
        result = json.loads(self.agent.exchange(self.agent.tool(name, arguments)))["result"]
        return "".join(each["text"] for each in result["content"] if each["type"] == "text"), result["isError"]

    def do(self, name, **arguments):
        """Calls a tool; what its answer shows can be named from then on."""
        if self.steps and name == "batch":
            return [self.do(each["tool"], **each["arguments"]) for each in arguments["steps"]][-1]
        answer = json.loads(self.call(name, **arguments))
        if "outline" in answer:
            self.shown = []
        if text := answer.get("outline") or answer.get("changes"):
            self.shown.insert(0, (answer["snapshot"], text))
        self.seen = json.dumps(answer, ensure_ascii=False)
        return answer

    def open(self, url, **more):
        return self.do("open_url", url=url, bundle_id=self.tab, **more)

    def id(self, name):
        for snapshot, text in self.shown:
            if found := re.search(rf'e(\d+) (?:AX(?!StaticText|WebArea)\w+ )?"{re.escape(name)}"', text):
                return f"{snapshot}.e{found[1]}"
        raise Failed(f"no {name} in {self.shown}"[:400])

    def press(self, name):
        return self.do("click", target={"element": self.id(name)})

    def press_last(self, name):
        """Without a look at what comes of it, of which the other server tells nothing either."""
        return self.press(name) if self.steps else self.do("click", target={"element": self.id(name)}, observe=False)

    def close(self):
        self.agent.close()
        self.host.stop()


class Other(Browser):
    name = "other"

    def __init__(self, command):
        self.process = subprocess.Popen(command, stdin=subprocess.PIPE, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL)
        self.number = 0
        self.request("initialize", protocolVersion="2025-06-18", capabilities={},
                     clientInfo={"name": "compare", "version": "1"})
        self.send(method="notifications/initialized")

    def send(self, **message):
        self.process.stdin.write(json.dumps({"jsonrpc": "2.0", **message}).encode() + b"\n")
        self.process.stdin.flush()

    def request(self, method, **params):
        self.number += 1
        self.send(id=self.number, method=method, params=params)
        while line := self.process.stdout.readline():
            if (message := json.loads(line)).get("id") == self.number:
                return message["result"]
        raise SystemExit("the other server ended")

    def ask(self, name, arguments):
        result = self.request("tools/call", name=name, arguments=arguments)
        return "".join(each.get("text", "") for each in result["content"]), result.get("isError", False)

    def do(self, name, **arguments):
        self.seen = self.call(name, **arguments)
        return self.seen

    def read(self):
        self.do("browser_snapshot")

    def open(self, url):
        self.do("browser_navigate", url=url)
        self.read()

    def id(self, name):
        found = re.search(rf'- (?!generic)[^\n]*"{re.escape(name)}"[^\n]*\[ref=(\w+)\]', self.seen)
        if not found:
            raise Failed(f"no {name}")
        return found[1]

    def press(self, name):
        self.do("browser_click", target=self.id(name))

    press_last = press

    def close(self):
        self.process.stdin.close()
        try:
            self.process.wait(10)
        except subprocess.TimeoutExpired:
            self.process.kill()


class Jobs:
    """Each job for plim and, where the other server can do it, for that. What was done is looked at afterwards."""

    def __init__(self, pages):
        self.pages = pages

    def expect(self, browser, *texts):
        for text in texts:
            if text not in browser.seen:
                raise Failed(f"no {text} in {browser.seen[-400:]}")

    def reached(self, what):
        """Waits for what the page tells its server."""
        end = time.monotonic() + 5
        while what not in self.pages.told:
            if time.monotonic() > end:
                raise Failed(f"the page did not tell {what}: {self.pages.told}")
            time.sleep(0.002)

    def read_a_page(self, it):
        it.open(self.pages.at("article"))
        self.expect(it, "The last sentence.")

    FORM = [({"Name": "Ann Lee", "Street": "1 Main St", "City": "Bern"}, "Next"),
            ({"Color": "Green", "Size": "L"}, "Next"), ({"Notes": "Ring twice"}, "Send")]

    def fill_a_form_over_three_pages(self, it):
        it.open(self.pages.at("form1"))
        for fields, button in self.FORM:
            if isinstance(it, Plim):
                steps = [{"tool": "set_value", "arguments": {"element": it.id(name), "value": value}}
                         for name, value in fields.items()]
                it.do("batch", steps=[*steps, {"tool": "click", "arguments": {"target": {"element": it.id(button)}}}])
            else:
                kinds = {"Color": "combobox", "Size": "combobox"}
                it.call("browser_fill_form", fields=[
                    {"target": it.id(name), "element": name, "name": name, "type": kinds.get(name, "textbox"),
                     "value": value} for name, value in fields.items()])
                it.press(button)
                it.read()
        self.expect(it, "Ann Lee, 1 Main St, Bern, Green, L, Ring twice")

    def press_one_of_5000_rows(self, it):
        if isinstance(it, Plim):
            it.open(self.pages.at("rows"), observe=False)
            found = it.do("find", app=it.tab, text="Row 4321", exact=True)["matches"][0]["element"]
            it.do("click", target={"element": found}, observe=False)
        else:
            it.do("browser_navigate", url=self.pages.at("rows"))
            it.do("browser_find", text="Row 4321")
            it.press("Row 4321")
        self.reached("Row 4321")

    def press_in_a_frame_of_another_site(self, it):
        it.open(self.pages.at("framed"))
        it.press_last("Inside")
        self.reached("inside")

    def press_in_a_closed_shadow_tree(self, it):
        it.open(self.pages.at("shadow"))
        it.press_last("Shadowed")
        self.reached("shadowed")

    def press_on_a_page_that_redraws_itself(self, it):
        it.open(self.pages.at("redrawn"))
        try:
            it.press_last("Pay")
        except Failed:  # the element is gone; what it says is still there
            it.do("browser_click", target="text=Pay")
        self.reached("paid")

    def press_on_a_page_that_never_finishes_loading(self, it):
        it.open(self.pages.at("endless"))
        it.press_last("Go")
        self.reached("gone")

    def accept_a_dialog(self, it):
        it.open(self.pages.at("dialog"))
        it.press("Delete")
        if isinstance(it, Other):
            it.do("browser_handle_dialog", accept=True)
            it.read()
        self.expect(it, "It is deleted")

    def sign_in_through_a_window(self, it):
        it.open(self.pages.at("account"))
        if isinstance(it, Plim):
            note = " ".join(it.press_last("Sign in")["after"]["notes"])
            window = re.search(r"plim\.browser/w\d+", note)[0]
            it.do("observe", app=window)
            it.press("Allow")
        else:
            it.press("Sign in")
            it.do("browser_tabs", action="select", index=1)
            it.read()
            it.press("Allow")
            it.read()
        self.expect(it, "Signed in as Ann")

    def drag_and_drop(self, it):
        it.open(self.pages.at("drag"))
        if isinstance(it, Plim):
            it.do("drag", **{"from": {"element": it.id("Card")}, "to": {"element": it.id("Done")}})
        else:
            it.do("browser_drag", startTarget=it.id("Card"), endTarget=it.id("Done"), startElement="Card",
                  endElement="Done")
        self.reached("dropped")

    def download_a_file(self, it):
        it.open(self.pages.at("files"))
        it.press_last("Report")
        folders = [DOWNLOADS] if isinstance(it, Plim) else [HOME / "other"]
        end = time.monotonic() + 5
        while not any(each.read_bytes() == FILE for folder in folders for each in folder.glob("report*")):
            if time.monotonic() > end:
                raise Failed(f"no file came: {it.seen[-300:]}")
            time.sleep(0.002)

    def upload_a_file(self, it):
        picture = HOME / "other/cat.txt"
        picture.parent.mkdir(exist_ok=True)
        picture.write_text("cat")
        it.open(self.pages.at("upload"))
        if isinstance(it, Plim):
            it.do("attach_file", element=it.id("Photo"), paths=[str(picture)])
        else:
            it.press("Photo")
            it.do("browser_file_upload", paths=[str(picture)])
        self.reached("cat.txt")

    def see_no_password(self, it):
        it.open(self.pages.at("password"))
        self.expect(it, "PIN")
        if "hunter2" in it.seen:
            raise Failed("the agent sees the password")


def run(jobs, job, browser):
    """Milliseconds, calls and bytes of one round; None where it failed."""
    browser.begin()
    jobs.pages.told.clear()
    began = time.monotonic()
    try:
        getattr(jobs, job)(browser)
    except (Failed, KeyError, IndexError, TypeError) as problem:
        return None, repr(problem)
    return ((time.monotonic() - began) * 1000, browser.calls, browser.bytes), ""


def main():
    at = sys.argv.index("--") if "--" in sys.argv else len(sys.argv)
    everything = [name for name in vars(Jobs) if not name.startswith("_") and name not in ("expect", "reached", "FORM")]
    parser = argparse.ArgumentParser()
    parser.add_argument("jobs", nargs="*", help="parts of their names")
    parser.add_argument("--rounds", type=int, default=5)
    parser.add_argument("--steps", action="store_true",
                        help="plim takes one step with each call and reads its outline, as agents do on pages they do not know")
    parser.add_argument("--why", action="store_true", help="tell why a job failed")
    options = parser.parse_args(sys.argv[1:at])
    command = sys.argv[at + 1:]
    if not command:
        program, chromium = shutil.which("playwright-mcp"), shutil.which("chromium")
        if not program:
            raise SystemExit("there is no playwright-mcp on the PATH; name a command behind --")
        command = [program, "--headless", "--isolated", "--no-sandbox", "--executable-path", chromium,
                   "--output-dir", str(HOME / "other")]
    chosen = [job for job in everything if not options.jobs or any(part in job for part in options.jobs)]
    missed = 0
    with Pages() as pages, contextlib.closing(Plim(options.steps)) as ours, contextlib.closing(Other(command)) as other:
        jobs = Jobs(pages)
        for browser in ours, other:  # the first page starts the browser
            browser.begin()
            browser.open(pages.at("password"))
        print(f"{'':46}{'plim':>25}{'other':>27}\n{'':46}" + f"{'ms':>9}{'calls':>6}{'bytes':>10}  " * 2, flush=True)
        for job in chosen:
            rounds = [[run(jobs, job, browser) for browser in (ours, other)] for _ in range(options.rounds)]
            figures, line = [], f"{job.replace('_', ' '):46}"
            for side in range(2):
                taken = [each[side][0] for each in rounds]
                figures.append(None if None in taken else [statistics.median(column) for column in zip(*taken)])
                line += "{:>9.0f}{:>6.0f}{:>10,.0f}  ".format(*figures[-1]) if figures[-1] else f"{'failed':>25}  "
            holds = figures[0] and (not figures[1] or figures[0][0] < figures[1][0] and
                                    figures[0][1] <= figures[1][1] and figures[0][2] < figures[1][2])
            missed += not holds
            print(line + ("" if holds else "MISSED"), flush=True)
            if options.why:
                for side, problem in {(s, r[s][1]) for r in rounds for s in range(2) if r[s][1]}:
                    print(f"    {('plim', 'other')[side]}: {problem}", flush=True)
    raise SystemExit(missed > 0)


if __name__ == "__main__":
    main()
