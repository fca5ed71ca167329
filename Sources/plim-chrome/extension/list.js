// The list of the vault that stands in a page. The page cannot look into it, and only the person's own hand works it.
const plimWords = navigator.language.startsWith("ko")
  ? {fill: "plim으로 채우기", none: "이 사이트의 로그인이 금고에 없어요", away: "plim에 닿지 못했어요",
     waits: "컴퓨터에서 본인 확인을 기다려요", passkey: "어느 패스키로 로그인할까요?"}
  : {fill: "Fill with plim", none: "The vault has no login for this site", away: "plim cannot be reached",
     waits: "Waiting for you to confirm on this computer", passkey: "Which passkey signs you in?"};

const plimLook = `
  :host { all: initial }
  * { box-sizing: border-box; font: 13px system-ui, sans-serif; color: #eceff4 }
  .mark, .list { position: fixed; z-index: 2147483647 }
  .mark { width: 22px; height: 22px; padding: 0; border: 0; border-radius: 6px; background: #2b3038; cursor: pointer }
  .mark::before { content: ""; position: absolute; inset: 6px; border: 2px solid #7be0b5; border-radius: 50% }
  .list { min-width: 220px; max-width: 360px; max-height: 260px; overflow: auto; padding: 4px; border-radius: 10px;
          background: #1b1f25; box-shadow: 0 6px 24px #0008; border: 1px solid #3b424d }
  .list button, .list p { display: block; width: 100%; margin: 0; padding: 8px 10px; border: 0; border-radius: 7px;
                          background: none; text-align: start; overflow-wrap: anywhere }
  .list button { cursor: pointer }
  .list button:hover, .list button.at { background: #343b46 }
  small { display: block; color: #a9b2c0 }`;

/// A place for the vault's own things above a page.
class PlimLayer {
  constructor() {
    this.host = document.createElement("div");
    this.root = this.host.attachShadow({mode: "closed"});
    const style = document.createElement("style");
    style.textContent = plimLook;
    this.root.append(style);
    document.documentElement.append(this.host);
  }

  add(kind, name) {
    const element = document.createElement(kind);
    element.className = name;
    this.root.append(element);
    return element;
  }

  remove() { this.host.remove(); }
}

/// Entries {title, about} to pick from, below a place in the window; `picked` gets the number of one.
class PlimList {
  constructor(layer, place, picked) {
    this.picked = picked;
    this.at = 0;
    this.box = layer.add("div", "list");
    this.box.setAttribute("role", "listbox");
    this.place = place;
  }

  show(entries) {
    this.box.replaceChildren(...entries.map(({title, about}, number) => {
      const button = document.createElement("button");
      const small = document.createElement("small");
      button.tabIndex = -1;
      button.setAttribute("role", "option");
      button.textContent = title;
      small.textContent = about ?? "";
      if (about) button.append(small);
      // The field keeps the keyboard.
      button.onmousedown = (event) => event.preventDefault();
      button.onclick = (event) => event.isTrusted && this.picked(number);
      return button;
    }));
    this.move(0);
    this.lay();
  }

  say(text) {
    const line = document.createElement("p");
    line.textContent = text;
    this.box.replaceChildren(line);
    this.lay();
  }

  move(by) {
    const buttons = [...this.box.querySelectorAll("button")];
    if (!buttons.length) return;
    this.at = (this.at + by + buttons.length) % buttons.length;
    buttons.forEach((each, number) => each.classList.toggle("at", number === this.at));
    buttons[this.at].scrollIntoView({block: "nearest"});
  }

  /// Whether the key was for the list; as long as it is there the form is not sent.
  key(name) {
    if (!["ArrowDown", "ArrowUp", "Enter"].includes(name)) return false;
    if (name !== "Enter") this.move(name === "ArrowDown" ? 1 : -1);
    else if (this.box.querySelector("button")) this.picked(this.at);
    return true;
  }

  /// Under its place, or over it where there is no room.
  lay() {
    const {left, bottom, top} = this.place();
    const {width, height} = this.box.getBoundingClientRect();
    this.box.style.left = `${Math.max(4, Math.min(left, innerWidth - width - 4))}px`;
    this.box.style.top = `${bottom + height + 8 < innerHeight ? bottom + 4 : Math.max(4, top - height - 4)}px`;
  }

  remove() { this.box.remove(); }
}
