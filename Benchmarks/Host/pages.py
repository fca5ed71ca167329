"""The pages on which browsers are compared, and what they tell their server."""
import http.server, socket, threading, urllib.parse

FILE = b"report " * 20_000
TELL = "<script>const tell = what => fetch('/told/' + encodeURIComponent(what))</script>"


def article():
    words = "Agents read this page as a person would, from its first line to its last, and want no more than its words."
    parts = "".join(f"<h2>Part {i}</h2><p>{words}</p>" for i in range(1, 13))
    menu = "".join(f"<li><a href=/article?{i}>Section {i}</a></li>" for i in range(12))
    return f"<title>Article</title><nav><ul>{menu}</ul></nav><main><h1>News</h1>{parts}<p>The last sentence.</p></main>"


def form(number, said):
    fields = ["".join(f"<label>{name} <input name={name}></label>" for name in ("Name", "Street", "City")),
              "<label>Color <select name=Color><option>Red<option>Green</select></label>"
              "<label>Size <select name=Size><option>S<option>L</select></label>",
              "<label>Notes <textarea name=Notes></textarea></label>"][number - 1]
    kept = "".join(f"<input type=hidden name={name} value='{value}'>" for name, value in said)
    after = f"form{number + 1}" if number < 3 else "sent"
    return f"<title>Order</title><form action=/{after}>{kept}{fields}<button>{'Next' if number < 3 else 'Send'}</button></form>"


PAGES = {
    "rows": TELL + """<title>Rows</title><ul id=list></ul><script>
      list.innerHTML = Array.from({length: 5000}, (_, i) =>
        `<li><button onclick="tell(this.textContent)">Row ${i + 1}</button></li>`).join('')</script>""",
    "framed": "<title>Framed</title><p>Around</p><iframe src='http://127.0.0.1:PORT/inside'></iframe>",
    "inside": TELL + "<button onclick=\"tell('inside')\">Inside</button>",
    "shadow": TELL + """<title>Shadow</title><div id=host></div><script>
      host.attachShadow({mode: 'closed'}).innerHTML = `<button onclick="tell('shadowed')">Shadowed</button>`</script>""",
    "redrawn": TELL + """<title>Shop</title><div id=box></div><script>
      const draw = () => { box.innerHTML = `<p>${Date.now()}</p><button onclick="tell('paid')">Pay</button>` }
      draw()
      setInterval(draw, 50)</script>""",
    "endless": TELL + "<title>Slow</title><button onclick=\"tell('gone')\">Go</button><img src=/never>",
    "dialog": """<title>Files</title><p id=state>Report</p>
      <button onclick="if (confirm('Delete it?')) state.textContent = 'It is deleted'">Delete</button>""",
    "account": """<title>Account</title><p id=who>Nobody</p>
      <button onclick="window.open('http://127.0.0.1:PORT/allow', 'sign', 'width=400,height=400')">Sign in</button>
      <script>addEventListener('message', event => who.textContent = 'Signed in as ' + event.data)</script>""",
    "allow": "<title>Allow</title><button onclick=\"opener.postMessage('Ann', '*'); window.close()\">Allow</button>",
    "drag": TELL + """<title>Board</title><div draggable=true role=button aria-label=Card
        style="width:100px;height:40px;background:#ccc" ondragstart="event.dataTransfer.setData('text', 'card')">Card</div>
      <div role=button aria-label=Done style="width:200px;height:200px;margin:50px;background:#eee"
        ondragover="event.preventDefault()" ondrop="event.preventDefault(); tell('dropped')">Done</div>""",
    "files": "<title>Files</title><a href=/report.bin download>Report</a>",
    "upload": TELL + "<title>Upload</title><label>Photo <input type=file onchange=\"tell(this.files[0].name)\"></label>",
    "password": "<title>Sign in</title><label>PIN <input type=password value=hunter2></label>",
}


class Pages:
    """A server of the pages on two sites, localhost and 127.0.0.1. `told`: what pages have told it."""

    def __enter__(self):
        self.told, self.ended = [], threading.Event()
        pages = self

        class Answer(http.server.BaseHTTPRequestHandler):
            protocol_version = "HTTP/1.1"

            def do_GET(self):
                at = urllib.parse.urlsplit(self.path)
                name, said = at.path[1:], urllib.parse.parse_qsl(at.query)
                if name == "never":
                    return pages.ended.wait()
                if name.startswith("told/"):
                    pages.told.append(urllib.parse.unquote(name[5:]))
                body, kind = pages.body(name, said), "text/html; charset=utf-8"
                if name == "report.bin":
                    body, kind = FILE, "application/octet-stream"
                self.send_response(200 if body else 404)
                self.send_header("Content-Type", kind)
                self.send_header("Content-Length", str(len(body)))
                self.end_headers()
                self.wfile.write(body)

            def log_message(self, *_):
                pass

        self.server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Answer)
        self.server.daemon_threads = True
        threading.Thread(target=self.server.serve_forever, daemon=True).start()
        return self

    def body(self, name, said):
        if name == "article":
            page = article()
        elif name == "sent":
            page = "<title>Sent</title><p>" + ", ".join(value for _, value in said) + "</p>"
        elif name.startswith("form"):
            page = form(int(name[4:]), said)
        else:
            page = PAGES.get(name, "").replace("PORT", str(self.server.server_port))
        return page.encode()

    def at(self, name):
        return f"http://localhost:{self.server.server_port}/{name}"

    def __exit__(self, *_):
        self.ended.set()
        self.server.shutdown()
