#!/usr/bin/env python3
"""Loads the extension into a real Chromium, works sign-in forms of many kinds by mouse and keys, and looks at what went
in; then lends it an agent's tab. A small program stands in for the host. Usage: extension.py [FOLDER OF THE EXTENSION]"""
import http.server
import json
import os
import pathlib
import ssl
import struct
import subprocess
import sys
import tempfile
import threading
import time

ID = "boddghfendfakjpcmmhkcnhgeidiabjg"
LOGINS = [{"name": "shop", "account": "ann@shop.test", "codes": True}, {"name": "shop-2", "account": "bob"}]
KEPT = {"name": "own", "account": "", "hidden": True}  # from agents, while one works the screen
PATIENCE = 20  # seconds until something that should come about counts as failed

TWO_STEPS = """<title>Sign in</title><form id=f onsubmit="event.preventDefault(); f.innerHTML =
  '<input type=password id=pw autocomplete=current-password>'; pw.focus()"><input autocomplete=username></form>"""
# A framework that remembers what it wrote itself, and looks only at the input events of other values.
LATE = """<div id=r></div><script>setTimeout(() => {
  r.innerHTML = '<input id=u placeholder=Username><input id=pw type=password>';
  const own = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
  for (const each of [u, pw]) {
    let last = '';
    Object.defineProperty(each, 'value', {get: () => own.get.call(each), set: (text) => own.set.call(each, last = text)});
    each.oninput = () => { if (own.get.call(each) !== last) each.title = last = own.get.call(each); };
  }}, 300)</script>"""
SPA = """<div id=r><input id=u name=username><input id=pw type=password></div><button onclick="r.innerHTML =
  '<input id=otp name=otp>'; otp.focus()">Go</button>"""
CHANGE = """<form>Current<input type=password name=old id=a>New<input type=password name=new1 id=b>Repeat
  <input type=password name=new2></form>"""
BOXES = "<form>" + "".join(f"<input id=c{i} maxlength=1 aria-label='Verification code'>" for i in range(6)) + "</form>"
SIGN_UP = "<form><input name=email id=e><input type=password id=a autocomplete=new-password><input type=password></form>"
HIDDEN = """<form><input name=user id=u><input type=password id=pw style="opacity:0">
  <input type=password id=far style="position:absolute;left:-999px"></form>"""
# A dialog that closes on a click outside of its frame, as many do.
MODAL = """<dialog id=d style="height:110px"><form><input name=user><input type=password id=pw></form></dialog><script>
  d.onclick = ({clientX, clientY}) => {
    const r = d.getBoundingClientRect();
    if (clientX < r.left || clientX > r.right || clientY < r.top || clientY > r.bottom) d.close(); };
  d.showModal();</script>"""
SHADOWS = """<form><x-field kind=text words=Email></x-field><x-field kind=password id=pw></x-field></form><script>
  customElements.define('x-field', class extends HTMLElement { connectedCallback() {
    this.attachShadow({mode: 'closed'}).innerHTML = `<style>:host { display: block; width: 300px; height: 32px }
      input { box-sizing: border-box; width: 100%; height: 100% }</style>
      <input type=${this.getAttribute('kind')} placeholder=${this.getAttribute('words')}>`;
    this.shown = () => this.at.value; this.at = this.attachInternals().shadowRoot.querySelector('input'); } });</script>"""
FADES = SHADOWS.replace("input {", "input { opacity: 0; transition: opacity .1s } input:focus { opacity: 1 } input {")
NUMBERS = "<form>" + "".join(f"<input type=number id=c{i} style='width:40px' aria-label='Verification code'>"
                             for i in range(6)) + "</form>"
CARD = """<form><input autocomplete=cc-number><input id=code name=securityCode placeholder='Security code'>
  <input id=csc autocomplete=cc-csc></form>"""
NO_FORM = """<div><input id=u name=mail><input type=password id=a autocomplete=new-password><button>Log in</button></div>
  <div><input id=n name=mail><input type=password id=b><button>Create account</button><a href=/>Log in</a></div>"""
PIN = "<form><input name=user><input type=password id=pw><input type=password name=userPin><button>Log in</button></form>"
CUT = "".join(f"<form><div style='{style}'><input type=password id={name}></div></form>" for name, style in {
    "flat": "height:0;overflow:hidden", "clip": "clip-path:inset(50%)", "mask": "mask-image:linear-gradient(#0000,#0000)",
    "filter": "filter:opacity(0)"}.items())
LABEL = """<form style="position:relative"><input type=password id=pw><label for=pw style="position:absolute;inset:0;
  background:white;pointer-events:none">Password</label></form>"""
# Tells the page around it what is in its field.
TELLS = """<form><input name=user><input type=password id=pw></form><script>
  oninput = () => parent.postMessage(pw.value, '*')</script>"""
DIGITS = "<form>" + "".join(f"<input id=c{i} maxlength=1 aria-label='digit {i + 1} of 6'>" for i in range(6)) + "</form>"
NEW_MAIL = "<form><input name=email value=new@shop.test><input type=password id=pw><button>Update</button></form>"
# A page that hears the keys as early as it can, with a button of its own in the password's field.
EARS = """<script>heard = ''; addEventListener('keydown', ({key}) => heard += key, true)</script><form><input name=user>
  <input type=password id=pw><button type=button id=eye style="position:absolute;left:276px;top:58px;width:24px;height:24px"
  onclick="document.title = 'shown'"></button></form>"""
# The fields open once they have the keyboard, and the button once a key was pressed.
OPENS = """<form onkeyup="b.disabled = !pw.value"><input name=user readonly onfocus="readOnly = false">
  <input type=password id=pw readonly onfocus="readOnly = false"><button id=b disabled>Log in</button></form>"""
# Once the account is written the password's field closes, hides, changes or loses the keyboard.
WRITTEN = """<input type=search id=q><form><input name=user id=u><input type=password id=pw></form><script>
  u.oninput = () => { %s; setTimeout(() => { pw.disabled = false; pw.style.display = '' }, 500) }</script>"""
# It draws its form anew as the field loses the keyboard, which the new one gets back.
BLURS = """<form id=f><input name=user><input type=password id=pw></form><script>f.addEventListener('focusout', () =>
  setTimeout(() => { f.innerHTML += ''; pw.focus() }, 30), {once: true})</script>"""
# One field for all steps.
TURNED = """<title>Sign in</title><form><input id=i name=user></form><script>
  steps = [{type: 'password', name: 'pass'}, {type: 'text', name: 'otp'}];
  go = () => Object.assign(i, {value: ''}, steps.shift())</script>"""
# What is hidden signs up.
TABS = """<button>Log in</button><button>Register</button><div><input id=u name=mail><input id=pw type=password><a
  role=button>Continue</a></div><div style="display:none"><input name=mail><input type=password><button>Create</button></div>"""
SENDS = """<form onsubmit="event.preventDefault(); document.title = pw.value"><input name=user><input type=password id=pw>
  <button>Log in</button></form>"""
LETTERS = "<form>" + "".join(f"<input type=password id=l{i} maxlength=1 aria-label='character {i}'>" for i in (2, 5, 7)) + "</form>"
CHECKOUT = "<form><input name=email id=e><input name=cardnumber><input type=password id=cvv name=cvv><button>Pay</button></form>"
LIBRARY = "<form>Card number<input name=card_number><input type=password id=pw name=pin></form>"
PAGES = {
    "closes": WRITTEN % "pw.disabled = true", "hides": WRITTEN % "pw.style.display = 'none'",
    "strays": WRITTEN % "pw.onfocus = () => q.focus()", "turns": WRITTEN % "pw.onkeydown = () => { pw.type = 'search' }",
    "blurs": BLURS, "sends": SENDS, "turned": TURNED, "tabs": TABS,
    "shown": "<form><input id=s name=user_password><button>Log in</button></form>",
    "heading": "<h1>Log in</h1><form><input name=email><button>Next</button></form>",
    "opens": OPENS, "letters": LETTERS, "checkout": CHECKOUT,
    "library": LIBRARY, "digits": DIGITS, "mail": NEW_MAIL, "ears": EARS, "tells": TELLS,
    "otc": "<form><input id=c type=tel name=otc></form>",
    "modal": MODAL, "shadows": SHADOWS, "fades": FADES, "numbers": NUMBERS, "card": CARD, "noform": NO_FORM, "pin": PIN, "cut": CUT,
    "label": LABEL, "short": "<form><input id=c name=otp maxlength=4></form>",
    "redrawn": "<form id=f><input name=user><input type=password id=pw></form>",
    "one": "<form><input name=email id=e><input type=password id=pw></form>",
    "filled": "<form><input name=user value=wrong><input type=password id=pw></form>",
    "two": TWO_STEPS, "late": LATE, "spa": SPA, "change": CHANGE, "boxes": BOXES, "signup": SIGN_UP, "hidden": HIDDEN,
    "code": "<form><input id=c autocomplete=one-time-code></form>",
    "search": "<form><input type=search id=q><input id=n name=nickname></form>",
}
STYLE = "<!doctype html><meta charset=utf-8><style>input { display: block; margin: 8px; width: 300px; height: 32px }</style>"


# A closed component, a frame of the same site, a disabled button, and a frame of another site: a quarter each.
PRESS = """<style>.q { position: fixed; width: 50%; height: 50%; left: 0; top: 0; border: 0; margin: 0 }
  .r { left: 50% } .b { top: 50% }</style><div class=q id=s></div>
  <iframe class="q r" srcdoc="<button style='position:fixed;inset:0' onclick='parent.document.title += 2'>Frame</button>"></iframe>
  <button class="q b" disabled onclick="document.title += 3">Off</button>
  <iframe class="q r b" src="https://other.test:PORT/one"></iframe><script>document.title = "";
  s.attachShadow({mode: "closed"}).innerHTML =
    "<button style='width:100%;height:100%' onclick='document.title += 1'>Part</button>"</script>"""


def hear():
    """A message of the extension; nothing when it has ended the conversation."""
    head = sys.stdin.buffer.read(4)
    return json.loads(sys.stdin.buffer.read(struct.unpack("<I", head)[0])) if len(head) == 4 else None


def say(answer):
    text = json.dumps(answer).encode()
    sys.stdout.buffer.write(struct.pack("<I", len(text)) + text)
    sys.stdout.buffer.flush()


def relay(folder):
    """Passes on what the test writes to one file, and writes the answers to another."""
    def pass_on():
        with open(folder / "hands", "a+") as lines:
            lines.seek(0)
            while True:
                if line := lines.readline():
                    say(json.loads(line))
                else:
                    time.sleep(0.05)
    threading.Thread(target=pass_on, daemon=True).start()
    while answer := hear():
        with open(folder / "done", "a") as lines:
            lines.write(json.dumps(answer) + "\n")


def host():
    """What the browser starts in place of plim-chrome."""
    question = hear()
    if question.get("hands"):
        return relay(pathlib.Path(sys.argv[2]))
    number = {"shop": 0, "shop-2": 1}.get(question.get("name"))
    fill = question.get("fill")
    folder = pathlib.Path(sys.argv[2])
    with open(folder / "asked", "a") as asked:
        asked.write((fill or question["kind"]) + "\n")
    while (folder / "slow").exists() and fill == "password":
        time.sleep(0.1)
    if question.get("lists"):
        answer = {"choose": [{"name": "other", "account": "ann", "credential": "a2V5"}]}
    elif question.get("chosen"):
        answer = {"credential": question["chosen"], "clientData": question["challenge"], "authenticatorData": "", "signature": ""}
    elif not question["origin"].startswith(("https://shop.test:", "https://login.shop.test:")):
        answer = {"logins": []}
    elif fill in ("logins", "codes"):
        answer = {"logins": [each for each in LOGINS if fill == "logins" or each.get("codes")]}
        if (folder / "agents").exists():
            answer = {"logins": [KEPT]}
    elif fill is None:
        answer = {"refused": "no"}
    elif fill == "account":
        answer = {"account": "kept@shop.test"}
    elif question["name"] == "own":
        answer = {"account": "kept@shop.test", "password": "pw of own"}
    else:
        answer = {"code": "482913"} if fill == "code" else {
            "account": LOGINS[number]["account"], "password": "pw of " + question["name"]}
    say(answer)


class Pages(http.server.BaseHTTPRequestHandler):
    def do_GET(self):
        page = PAGES.get(self.path.strip("/"), "")
        if self.path == "/frame":
            page = f"<iframe src='https://shop.test:{self.server.server_port}/one' width=500 height=200></iframe>"
        if self.path == "/within":
            page = f"""<iframe src='https://login.shop.test:{self.server.server_port}/tells' width=500 height=144></iframe>
                <script>onmessage = ({{data}}) => document.title = data</script>"""
        if self.path == "/press":
            page = PRESS.replace("PORT", str(self.server.server_port))
        self.send_response(200)
        self.send_header("Content-Type", "text/html")
        self.end_headers()
        self.wfile.write((STYLE + page).encode())

    def log_message(self, *_):
        pass


def serve(folder=None):
    server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Pages)
    if folder:
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(folder / "cert.pem", folder / "key.pem")
        server.socket = context.wrap_socket(server.socket, server_side=True)
    threading.Thread(target=server.serve_forever, daemon=True).start()
    return server.server_port


class Browser:
    def __init__(self, folder, extension):
        hosts = folder / "profile" / "NativeMessagingHosts"
        hosts.mkdir(parents=True)
        program = folder / "host"
        program.write_text(f"#!/bin/sh\nexec {sys.executable} {pathlib.Path(__file__).resolve()} host {folder}\n")
        program.chmod(0o700)
        (hosts / "app.plim.chrome.json").write_text(json.dumps({
            "name": "app.plim.chrome", "description": "test", "path": str(program), "type": "stdio",
            "allowed_origins": [f"chrome-extension://{ID}/"]}))
        (theirs, self.writing), (self.reading, answers) = os.pipe(), os.pipe()
        arguments = ["chromium", "--headless=new", "--no-sandbox", "--no-first-run", "--remote-debugging-pipe",
                     "--enable-unsafe-extension-debugging", "--ignore-certificate-errors",
                     "--disable-background-networking", "--host-resolver-rules=MAP *.test 127.0.0.1",
                     "--load-extension=",  # KDE's Chromium has one of its own
                     f"--user-data-dir={folder}/profile", "about:blank"]
        self.process = subprocess.Popen(["sh", "-c", f'exec "$@" 3<&{theirs} 4>&{answers}', "sh", *arguments],
                                        pass_fds=(theirs, answers), stderr=subprocess.DEVNULL)
        os.close(theirs)
        os.close(answers)
        self.count, self.rest, self.session = 0, b"", None
        assert self.call("Extensions.loadUnpacked", path=str(extension))["id"] == ID
        self.enter("page")

    def call(self, method, **parameters):
        self.count += 1
        message = {"id": self.count, "method": method, "params": parameters}
        if self.session:
            message["sessionId"] = self.session
        os.write(self.writing, json.dumps(message).encode() + b"\0")
        while True:
            while b"\0" not in self.rest:
                self.rest += os.read(self.reading, 65536) or sys.exit("the browser has ended")
            text, self.rest = self.rest.split(b"\0", 1)
            answer = json.loads(text)
            if answer.get("id") == self.count:
                return answer["result"] if "result" in answer else sys.exit(f"{method}: {answer['error']}")

    def enter(self, kind, address=""):
        """From now on the page, or the frame of another site in it, is asked."""
        self.session = None
        until = time.monotonic() + PATIENCE
        while time.monotonic() < until:
            for each in self.call("Target.getTargets")["targetInfos"]:
                if each["type"] == kind and address in each["url"]:
                    self.session = self.call("Target.attachToTarget", targetId=each["targetId"], flatten=True)["sessionId"]
                    return
            time.sleep(0.05)
        sys.exit(f"there is no {kind}")

    def js(self, text):
        return self.call("Runtime.evaluate", expression=text, returnByValue=True)["result"].get("value")

    def becomes(self, text, wanted):
        """What the page says in the end."""
        until = time.monotonic() + PATIENCE
        while (now := self.js(text)) != wanted and time.monotonic() < until:
            time.sleep(0.05)
        return now

    def open(self, address):
        self.call("Page.navigate", url=address)
        self.becomes(f"location.href === '{address}' && document.readyState === 'complete'", True)

    def click(self, field, from_right=None, count=1):
        left, top, right, bottom = self.js(f"(() => {{ const r = document.querySelector('{field}').getBoundingClientRect();"
                                           "return [r.left, r.top, r.right, r.bottom] })()")
        x = left + 20 if from_right is None else right - from_right
        for kind in ("mousePressed", "mouseReleased"):
            self.call("Input.dispatchMouseEvent", type=kind, x=x, y=(top + bottom) / 2, button="left", clickCount=count)

    def press(self, key, code):
        for kind in ("rawKeyDown", "keyUp"):
            self.call("Input.dispatchKeyEvent", type=kind, key=key, code=key, windowsVirtualKeyCode=code)

    def type(self, letter, key=None):
        for kind in ("keyDown", "keyUp"):
            self.call("Input.dispatchKeyEvent", type=kind, key=key or letter, text=letter if kind == "keyDown" else "")


VALUES = "JSON.stringify([...document.querySelectorAll('input')].map((each) => each.value))"
MARKS = "document.querySelectorAll('div[popover=manual]').length"
SHOP = ["ann@shop.test", "pw of shop"]
# The page, the field, what is in the fields once the first login was picked, and after what happens then.
PICKED = [
    ("one", "#pw", SHOP), ("one", "#e", SHOP), ("filled", "#pw", SHOP), ("late", "#pw", SHOP),
    ("two", "input", SHOP[:1], "f.requestSubmit()", SHOP[1:]),
    ("spa", "#pw", SHOP, "document.querySelector('button').click()", ["482913"]),
    ("change", "#a", [SHOP[1], "", ""]), ("code", "#c", ["482913"]), ("boxes", "#c0", list("482913")),
    ("modal", "#pw", SHOP), ("numbers", "#c0", list("482913")), ("noform", "#a", [*SHOP, "", ""]),
    ("digits", "#c0", list("482913")), ("otc", "#c", ["482913"]), ("mail", "#pw", ["new@shop.test", SHOP[1]]),
    ("pin", "#pw", [*SHOP, ""]), ("label", "#pw", SHOP[1:]), ("library", "#pw", SHOP), ("opens", "#pw", SHOP),
    ("closes", "#pw", ["", *SHOP]), ("hides", "#pw", ["", *SHOP]), ("strays", "#pw", ["", *SHOP]),
    ("turns", "#pw", ["", SHOP[0], ""]), ("blurs", "#pw", SHOP),
    ("turned", "#i", SHOP[:1], "go()", SHOP[1:], "go()", ["482913"]),
    ("tabs", "#u", [*SHOP, "", ""]), ("heading", "input", SHOP[:1]),
]
SILENT = [("signup", "#a"), ("signup", "#e"), ("search", "#q"), ("search", "#n"), ("change", "#b"), ("hidden", "#pw"),
          ("hidden", "#far"), ("card", "#code"), ("card", "#csc"), ("short", "#c"), ("noform", "#n"), ("noform", "#b"),
          ("letters", "#l2"), ("shown", "#s"), ("checkout", "#e"), ("checkout", "#cvv"),
          ("cut", "#flat"), ("cut", "#clip"), ("cut", "#mask"), ("cut", "#filter")]


def pick(browser, field, values, wanted):
    """The first login, by mouse and keys. Gives what is in the fields in the end."""
    browser.becomes(f"!!document.querySelector('{field}')", True)
    browser.click(field)
    browser.becomes(MARKS, 1)
    browser.click(field, from_right=17)
    # Return is the list's as long as that is open, so it does no harm before the logins are there.
    # While the owner is asked, keys that come without a rest are kept from the page until there is one.
    until, rest = time.monotonic() + PATIENCE, 0.2
    while (now := browser.js(values)) != wanted and time.monotonic() < until:
        if browser.js(MARKS) == 1:
            browser.press("Enter", 13)
        time.sleep(rest)
        rest = min(rest * 1.5, 1)
    return now


def asked(folder, kind):
    """How often the extension has asked the host for that."""
    file = folder / "asked"
    return file.read_text().split().count(kind) if file.exists() else 0


def settled(count, wanted):
    """What a count comes to: it gets time to reach what is wanted, and then a second to go beyond."""
    until = time.monotonic() + PATIENCE
    while count() < wanted and time.monotonic() < until:
        time.sleep(0.05)
    time.sleep(1)
    return count()


def work_shadows(browser, folder, site):
    values = "JSON.stringify([...document.querySelectorAll('x-field')].map((each) => each.shown()))"
    for page, wanted, what in (("shadows", SHOP, "fields in shadow trees of their own"),
                               ("fades", SHOP, "and some that show once they have the keyboard")):
        browser.open(f"{site}/{page}")
        text = json.dumps(wanted, separators=(",", ":"))
        yield what, pick(browser, "#pw", values, text), text


def pick_slowly(browser, folder):
    """Picks a login whose owner is asked until the file "slow" has gone."""
    (folder / "slow").touch()
    before = asked(folder, "password")
    browser.click("#pw")
    browser.becomes(MARKS, 1)
    browser.press("ArrowDown", 40)
    while asked(folder, "password") == before:
        browser.press("Enter", 13)
        time.sleep(0.2)


def draw_anew(browser, folder, site):
    browser.open(f"{site}/redrawn")
    pick_slowly(browser, folder)
    browser.js("f.innerHTML = f.innerHTML")
    (folder / "slow").unlink()
    text = json.dumps(SHOP, separators=(",", ":"))
    yield "a form that is drawn anew while the owner is asked", browser.becomes(VALUES, text), text
    browser.open(f"{site}/redrawn")
    pick_slowly(browser, folder)
    browser.js("""f.addEventListener('input', () => setTimeout(() => {
        f.innerHTML = f.innerHTML; document.title = 'anew' }, 250), {once: true})""")
    (folder / "slow").unlink()
    browser.becomes("document.title", "anew")
    yield "and right after it was filled", browser.becomes(VALUES, text), text
    browser.open(f"{site}/redrawn")
    pick_slowly(browser, folder)
    browser.js("pw.type = 'text'; pw.placeholder = 'Search'")
    (folder / "slow").unlink()
    until = time.monotonic() + PATIENCE
    while not browser.js("pw.value") and time.monotonic() < until:  # it gets keys again once the owner has answered
        time.sleep(1)
        browser.type("k")
    time.sleep(1)
    yield "a field that is for something else by now", browser.js("pw.value"), "k"
    browser.open(f"{site}/redrawn")
    pick_slowly(browser, folder)
    before = asked(folder, "password")
    browser.js("dispatchEvent(new PageTransitionEvent('pageshow', {persisted: true}))")
    browser.click("#pw")
    for _ in range(20):
        if asked(folder, "password") > before:
            break
        browser.press("ArrowDown", 40)
        time.sleep(0.5)
        browser.press("Enter", 13)
    yield "a page that was left while the owner was asked", asked(folder, "password"), before + 1
    (folder / "slow").unlink()
    browser.becomes(VALUES, text)


def change_mind(browser, folder, site):
    """While the owner is asked the person goes back to the mark, for another login."""
    browser.open(f"{site}/one")
    pick_slowly(browser, folder)
    lists, passwords = asked(folder, "logins"), asked(folder, "password")
    browser.click("#pw", from_right=17)
    yield "the mark offers the logins again", settled(lambda: asked(folder, "logins"), lists + 1), lists + 1
    browser.press("ArrowDown", 40)
    browser.press("Enter", 13)
    yield "and another one is asked for", settled(lambda: asked(folder, "password"), passwords + 1), passwords + 1
    (folder / "slow").unlink()
    text = json.dumps(["bob", "pw of shop-2"], separators=(",", ":"))
    yield "which alone goes in", browser.becomes(VALUES, text), text


def write_another(browser, folder, site):
    """The person picks an account and then writes another one, so its password is not for the next step."""
    browser.open(f"{site}/two")
    text = json.dumps(SHOP[:1])
    yield "an account is picked", pick(browser, "input", VALUES, text), text
    before = asked(folder, "password")
    browser.call("Input.insertText", text="x")
    browser.js("f.requestSubmit()")
    yield "another account's next step", settled(lambda: asked(folder, "password"), before), before


def go_elsewhere(browser, folder, site):
    """The person picks an account, and then signs in at another site by hand."""
    browser.open(f"{site}/two")
    text = json.dumps(SHOP[:1])
    yield "an account is picked here", pick(browser, "input", VALUES, text), text
    browser.open(f"{site.replace('shop', 'other')}/one")
    before = asked(folder, "password")
    browser.click("#pw")
    yield "its password is not for another site", settled(lambda: asked(folder, "password"), before), before


def work_frame(browser, folder, site):
    """A frame of the same site, and one in a page for which the host has no login."""
    for at, wanted in (site, SHOP[1]), (site.replace("shop", "blog.shop"), ""):
        browser.open(f"{at}/within")
        before = asked(folder, "logins")
        until = time.monotonic() + PATIENCE
        while asked(folder, "logins") == before and time.monotonic() < until:
            browser.click("iframe")
            browser.press("ArrowDown", 40)
            time.sleep(0.5)
        until = time.monotonic() + (PATIENCE if wanted else 4)
        while not browser.js("document.title") and time.monotonic() < until:
            browser.press("Enter", 13)
            time.sleep(0.2)
        yield f"a sign-in form in a frame of {at}", browser.js("document.title"), wanted


def type_early(browser, folder, site):
    """While plim's window comes up, the person types the password of their computer."""
    browser.open(f"{site}/ears")
    pick_slowly(browser, folder)

    def typed(letter):
        browser.js("heard = ''")
        browser.type(letter)
        return browser.js("heard + pw.value")
    yield "the page gets nothing of what is typed for plim's window", typed("k"), ""
    browser.js("dispatchEvent(new KeyboardEvent('keydown', {key: 'Escape'}))")
    yield "also when it says itself that the person is back", typed("k"), ""
    browser.js("""frame = document.body.appendChild(document.createElement('iframe'));
        frame.contentDocument.body.innerHTML = '<input>'; taker = frame.contentDocument.querySelector('input')""")
    time.sleep(0.5)
    browser.js("taker.focus()")
    typed("k")
    yield "nor does a frame of it", browser.js("frame.contentDocument.hasFocus() + taker.value"), "true"
    front, browser.session = browser.session, None
    other = browser.call("Target.createTarget", url=f"{site}/ears")["targetId"]
    browser.session = browser.call("Target.attachToTarget", targetId=other, flatten=True)["sessionId"]
    browser.becomes("document.readyState === 'complete' && !!window.pw", True)
    browser.js("pw.focus()")
    yield "nor does a window that it opens", typed("k"), ""
    browser.session = None
    browser.call("Target.closeTarget", targetId=other)
    browser.session = front
    browser.call("Page.bringToFront")
    browser.click("#pw")
    yield "and its keys back with a click", typed("k"), "kk"
    (folder / "slow").unlink()
    yield "the password goes in all the same", browser.becomes("pw.value", SHOP[1]), SHOP[1]


def pick_twice(browser, folder, site):
    """The person picks a login with a double click, and types the password of their computer."""
    browser.open(f"{site}/ears")
    browser.click("#pw")
    browser.becomes(MARKS, 1)
    (folder / "slow").touch()
    lists, passwords = asked(folder, "logins"), asked(folder, "password")
    browser.press("ArrowDown", 40)
    settled(lambda: asked(folder, "logins"), lists + 1)
    for count in (1, 2):
        browser.click("#pw", from_right=-40, count=count)  # the list stands beside the field
    yield "a double click picks a login", settled(lambda: asked(folder, "password"), passwords + 1), passwords + 1
    browser.js("heard = ''")
    browser.type("k")
    yield "and the page gets nothing of what is typed then", browser.js("heard + pw.value"), ""
    (folder / "slow").unlink()
    browser.becomes("pw.value", SHOP[1])


def take_away(browser, folder, site):
    """The extension goes while plim asks, as it does for a newer one."""
    browser.open(f"{site}/ears")
    pick_slowly(browser, folder)
    browser.session = None
    other = browser.call("Target.createTarget", url=f"{site}/ears")["targetId"]
    browser.session = browser.call("Target.attachToTarget", targetId=other, flatten=True)["sessionId"]
    browser.becomes("document.readyState === 'complete' && !!window.pw", True)
    browser.js("pw.focus()")
    front, browser.session = browser.session, None
    browser.call("Extensions.uninstall", id=ID)
    browser.session = front
    time.sleep(1)
    browser.type("k")
    yield "without the extension the other pages have their keys", browser.js("pw.value"), "k"


def type_at_once(browser, folder, site):
    """The person writes in a page that has just opened, before the extension knows that nobody is asked anything."""
    front = browser.session
    browser.enter("service_worker")
    browser.js("setTimeout(() => { for (const end = Date.now() + 800; Date.now() < end;); }), 1")
    browser.session = front
    browser.open(f"{site}/ears")
    browser.js("pw.focus()")
    for _ in range(15):
        browser.type("k")
        time.sleep(0.1)
    yield "a new page gets what is written on in it", "k" in browser.js("pw.value"), True


def reach_what_lies_below(browser, folder, site):
    browser.open(f"{site}/ears")
    browser.click("#pw")
    browser.becomes(MARKS, 1)
    browser.click("#eye")
    yield "the mark leaves the page's own button free", browser.becomes("document.title", "shown"), "shown"
    browser.open(f"{site.replace('shop', 'other')}/one")
    browser.click("#e")
    browser.becomes(MARKS, 1)
    before = asked(folder, "logins")
    browser.press("ArrowDown", 40)
    settled(lambda: asked(folder, "logins"), before + 1)
    browser.click("#pw")
    browser.click("#pw")
    yield "a message goes with a click", browser.js("document.activeElement.id"), "pw"


def click_twice(browser, folder, site):
    browser.open(f"{site}/one")
    browser.click("#pw")
    browser.becomes(MARKS, 1)
    before = asked(folder, "logins")
    browser.click("#pw", from_right=17)
    settled(lambda: asked(folder, "logins"), before + 1)
    browser.click("#pw", from_right=17, count=2)
    browser.press("Enter", 13)
    text = json.dumps(SHOP, separators=(",", ":"))
    yield "a double click on the mark opens the list", browser.becomes(VALUES, text), text


def write_on(browser, folder, site):
    """The person opens the list, and then writes the password by hand."""
    for at, what in (site, "logins"), (site.replace("shop", "other"), "a message"):
        browser.open(f"{at}/sends")
        browser.click("#pw")
        browser.becomes(MARKS, 1)
        lists, passwords = asked(folder, "logins"), asked(folder, "password")
        browser.press("ArrowDown", 40)
        settled(lambda: asked(folder, "logins"), lists + 1)
        browser.type("k")
        browser.type("\r", "Enter")
        yield f"Return sends what was written under {what}", browser.becomes("document.title", "k"), "k"
        yield "and picks nothing", asked(folder, "password"), passwords


def keep_arrow_keys(browser, folder, site):
    """The browser's own suggestions open with a click, unless the field wants none just then, and take the arrow keys."""
    browser.open(f"{site}/one")
    browser.js("""e = document.querySelector('#e'); e.autocomplete = 'username'; heard = [];
        for (const kind of ['focusin', 'mousedown']) e.addEventListener(kind, () => heard.push(e.autocomplete))""")
    for _ in range(2):
        browser.click("#e")
        browser.becomes("e.autocomplete", "username")
    yield "the first click in an account's field opens no list of the browser, the second does", browser.js("heard"), [
        "username", "off", "username"]


def cover_list(browser, folder, site):
    browser.open(f"{site}/one")
    browser.click("#pw")
    browser.becomes(MARKS, 1)
    before = asked(folder, "logins")
    browser.click("#pw", from_right=17)
    yield "the page cannot change the look", browser.js("""(() => {
        const host = document.querySelector('div[popover=manual]');
        host.style.cssText = 'opacity: 0 !important; display: none !important; transform: scale(0) !important';
        const {opacity, display, transform} = getComputedStyle(host);
        return [opacity, display, transform].join(' ') })()"""), "1 block none"
    browser.js("""cover = document.createElement('div'); cover.popover = 'manual'; document.body.append(cover);
        cover.style.cssText = 'width: 100vw; height: 100vh; pointer-events: none'; cover.showPopover()""")
    while asked(folder, "logins") == before:
        time.sleep(0.05)
    secrets = asked(folder, "password")
    for _ in range(5):
        time.sleep(0.3)
        browser.press("Enter", 13)
    yield "a covered list takes no pick", settled(lambda: asked(folder, "password"), secrets), secrets


def pick_kept(browser, folder, site):
    (folder / "agents").touch()
    browser.open(f"{site}/two")
    text = '["kept@shop.test"]'
    yield "a login kept from agents", pick(browser, "input", VALUES, text), text
    browser.js("f.requestSubmit()")
    text = '["pw of own"]'
    yield "a login kept from agents, the next step", browser.becomes(VALUES, text), text
    (folder / "agents").unlink()


def offer_passkeys(browser, folder, site):
    """A page without a button for passkeys: they are offered in its fields."""
    browser.open(f"{site.replace('shop', 'other')}/two")
    browser.js("""stop = new AbortController(); get = (length) => navigator.credentials.get({mediation: 'conditional',
        signal: stop.signal, publicKey: {challenge: new Uint8Array(length)}}).then(
        ({id, response}) => document.title = id + response.clientDataJSON.byteLength, ({name}) => document.title = name);
        void get(3); void get(4)""")
    yield "the browser lets the first question stand", browser.becomes("document.title", "OperationError"), "OperationError"
    before = asked(folder, "get")
    yield "the vault hears nothing of it before the person opens the list", settled(lambda: asked(folder, "get"), before), before
    browser.click("input")
    browser.becomes(MARKS, 1)
    browser.press("ArrowDown", 40)
    yield "then it does", settled(lambda: asked(folder, "get"), before + 1), before + 1
    browser.js("stop.abort(); stop = new AbortController(); void get(5)")
    until = time.monotonic() + PATIENCE
    while not (now := browser.js("document.title")).startswith("a2V5") and time.monotonic() < until:
        browser.press("Enter", 13)
        time.sleep(0.2)
    yield "a passkey that is picked in a field, for what the page asks by then", now, "a2V55"
    browser.js("document.title = ''; void get(3); stop.abort()")
    yield "a page takes its offer back", browser.becomes("document.title", "AbortError"), "AbortError"


def ask_for_passkeys(browser, folder, site):
    before = asked(folder, "get")

    def come(wanted):
        return settled(lambda: asked(folder, "get") - before, wanted), wanted

    def get(wanted, stays=False):
        browser.js("""ending = new AbortController(); void navigator.credentials.get({publicKey: {
            challenge: new Uint8Array(4), rpId: 'shop.test'}, signal: ending.signal}).catch(() => {})""")
        came = come(wanted)
        if not stays:  # then the browser's own question goes too, which takes the keyboard
            browser.js("ending.abort()")
        return came
    browser.open(f"{site}/one")
    browser.click("#e")  # gives the page the keyboard
    yield "a page asks for passkeys", *get(1, stays=True)
    browser.open(f"{site}/one")
    browser.click("#e")
    yield "and again after it was loaded", *get(2)
    yield "but once only", *get(2)
    browser.click("#e")
    yield "and again after the person did something", *get(3)

    front, there = browser.session, browser.call("Target.getTargets")["targetInfos"]
    page = next(each["targetId"] for each in there if each["type"] == "page")
    browser.session = None
    behind = browser.call("Target.createTarget", url=f"{site}/one", background=True)["targetId"]
    browser.session = browser.call("Target.attachToTarget", targetId=behind, flatten=True)["sessionId"]
    browser.becomes("document.readyState + !!document.querySelector('#e')", "completetrue")
    yield "a page behind others waits", *get(3, stays=True)
    browser.call("Page.bringToFront")
    browser.click("#e")
    yield "until it is in front", *come(4)
    browser.session = None
    browser.call("Target.closeTarget", targetId=behind)
    browser.call("Target.activateTarget", targetId=page)
    browser.session = front


def check(what, got, wanted):
    print("ok  " if got == wanted else "BAD ", what, "" if got == wanted else f"{got} in place of {wanted}", flush=True)
    return got == wanted


class Agent:
    """Works in a tab that the person lends it."""
    def __init__(self, folder):
        self.folder, self.count = folder, 0

    def tell(self, message):
        with open(self.folder / "hands", "a") as lines:
            lines.write(json.dumps(message) + "\n")

    def step(self, site, patience=PATIENCE, **op):
        self.count += 1
        self.tell({"plimDo": {"id": str(self.count), "tab": "m1", "op": {**op, "site": site}}})
        until = time.monotonic() + patience
        while time.monotonic() < until:
            for line in (self.folder / "done").read_text().splitlines() if (self.folder / "done").exists() else []:
                done = json.loads(line)["plimDone"]
                if done["id"] == str(self.count):
                    return done["result"]
            time.sleep(0.05)
        return None


def lend(browser, folder, site):
    """The person lends an agent's tab; it is so for that page, and as long as it is open."""
    agent, short = Agent(folder), 1
    at = {"plimTab": {"tab": "m1", "url": site + "/press", "who": "Ann's agent"}}

    def opened():
        agent.tell(at)
        browser.enter("service_worker")
        browser.becomes("tabs.size", 1)
        browser.js("lend('m1'), 1")
        browser.enter("page", "/press")
        until = time.monotonic() + PATIENCE
        while not (page := agent.step(site, short, op="read")) and time.monotonic() < until:
            pass
        return check("the tab is lent", (page or {}).get("url"), site + "/press")

    good = opened()
    browser.becomes("document.readyState", "complete")
    other = {"error": "a frame of another site lies there, which the person has not lent"}
    for what, x, y, wanted in [("a closed component", 0.25, 0.25, {"clicked": "Part"}),
                               ("a frame of the site", 0.75, 0.25, {"clicked": "Frame"}),
                               ("a disabled button", 0.25, 0.75, {"error": "it cannot be pressed now: it is disabled"}),
                               ("a frame of another site", 0.75, 0.75, other)]:
        good &= check(f"the agent presses {what}", agent.step(site, op="click", x=x, y=y), wanted)
    good &= check("what was pressed", browser.js("document.title"), "12")
    good &= check("a step for another site", agent.step("https://other.test", short, op="read"), None)
    ends = {"moves": {"plimTab": {"tab": "m1", "url": "https://other.test/"}},
            "closes": {"plimTab": {"tab": "m1", "url": ""}}, "has another host": {"plimAnew": True}}
    for what, message in ends.items():
        agent.tell(message)
        agent.tell(at)
        good &= check(f"its tab {what}", agent.step(site, short, op="read"), None)
        browser.call("Page.close")
        good &= opened()
    return good


def run(folder, extension):
    subprocess.run(["openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-days", "2", "-subj", "/CN=shop.test",
                    "-keyout", folder / "key.pem", "-out", folder / "cert.pem"], check=True, capture_output=True)
    secure, plain = serve(folder), serve()
    browser = Browser(folder, extension)
    good = True
    for page, field, wanted, *then in PICKED:
        browser.open(f"https://shop.test:{secure}/{page}")
        text = json.dumps(wanted, separators=(",", ":"))
        good &= check(f"{page} {field}", pick(browser, field, VALUES, text), text)
        for step, wanted in zip(then[::2], then[1::2]):
            browser.js(step)
            text = json.dumps(wanted, separators=(",", ":"))
            good &= check(f"{page}, the next step", browser.becomes(VALUES, text), text)
        if page == "opens":
            good &= check("its button", browser.js("b.disabled"), False)
        if page == "late":
            good &= check("the page's framework saw it", browser.js("[u.title, pw.title]"), SHOP)
        browser.js("sessionStorage.clear()")
    for page, field in SILENT:
        browser.open(f"https://shop.test:{secure}/{page}")
        browser.js(f"document.querySelector('{field}').focus()")
        good &= check(f"{page} {field} offers nothing", browser.js(MARKS), 0)
    for work in (work_shadows, draw_anew, change_mind, write_another, go_elsewhere, type_early,
                 pick_twice, type_at_once, reach_what_lies_below, work_frame, click_twice, write_on, keep_arrow_keys,
                 cover_list, pick_kept, offer_passkeys, ask_for_passkeys):
        for each in work(browser, folder, f"https://shop.test:{secure}"):
            good &= check(*each)
    browser.open(f"http://shop.test:{plain}/one")
    browser.click("#pw")
    good &= check("plain http offers nothing", browser.js(MARKS), 0)
    browser.open(f"https://other.test:{secure}/frame")
    browser.enter("iframe")
    browser.becomes("!!document.querySelector('#pw')", True)
    browser.js("document.querySelector('#pw').focus()")
    good &= check("a frame in another site's page offers nothing", browser.js(MARKS), 0)
    good &= lend(browser, folder, f"https://shop.test:{secure}")
    browser.enter("page")
    browser.call("Page.bringToFront")
    for each in take_away(browser, folder, f"https://shop.test:{secure}"):
        good &= check(*each)
    browser.session = None
    browser.call("Browser.close")
    browser.process.wait()
    return good


if __name__ == "__main__":
    if "host" in sys.argv[1:2]:
        host()
    else:
        source = pathlib.Path(__file__).resolve().parents[2] / "Sources/plim-chrome/extension"
        with tempfile.TemporaryDirectory(ignore_cleanup_errors=True) as temporary:
            sys.exit(0 if run(pathlib.Path(temporary), pathlib.Path(*sys.argv[1:2] or [source])) else 1)
