// The list of the vault that stands in a page. The page can neither look into it nor change its look, and only the
// person's own hand works it.
const plimWords = navigator.language.startsWith("ko")
  ? {fill: "plim으로 채우기", none: "이 사이트의 로그인이 금고에 없어요", away: "plim에 닿지 못했어요",
     waits: "컴퓨터에서 본인 확인을 기다려요", passkey: "패스키", whichPasskey: "어느 패스키로 로그인할까요?",
     hidden: "에이전트에게 숨긴 로그인", hiddenAbout: "고르면 plim의 창에 이름이 나와요",
     left: {account: "아이디가 들어가지 않았어요", password: "암호가 들어가지 않았어요", code: "인증 코드가 들어가지 않았어요",
            passkey: "페이지가 더는 패스키를 묻지 않아요. 다시 골라 주세요"}}
  : {fill: "Fill with plim", none: "The vault has no login for this site", away: "plim cannot be reached",
     waits: "Waiting for you to confirm on this computer", passkey: "Passkey", whichPasskey: "Which passkey signs you in?",
     hidden: "A login kept from agents", hiddenAbout: "Once you pick it, plim's window names it",
     left: {account: "The account did not go in", password: "The password did not go in", code: "The code did not go in",
            passkey: "The page has taken its question for a passkey back. Pick again"}};

// What is important in here comes before all that the page says, also of the place itself.
const plimLook = `
  :host { all: initial !important; position: fixed !important; inset: 0 auto auto 0 !important }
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

/// What an element stands in, out of shadow trees too.
const plimAbove = (element) => element.assignedSlot ?? element.parentElement ?? element.getRootNode().host;

/// The shadow tree of an element, also a closed one.
const plimShadow = (element) => element.shadowRoot ?? (element.localName.includes("-") && element instanceof HTMLElement
  ? chrome.dom?.openOrClosedShadowRoot(element) : null);

/// The element with the keyboard, in shadow trees too.
function plimActive() {
  let active = document.activeElement;
  for (let within; (within = active && plimShadow(active)?.activeElement);) active = within;
  return active;
}

/// Resolves once the person has the page in front of them, with the keyboard in it.
const plimInFront = () => new Promise((resolve) => {
  const places = [[window, "focus"], [document, "visibilitychange"]];
  const look = () => {
    if (document.visibilityState !== "visible" || !document.hasFocus()) return;
    for (const [place, news] of places) place.removeEventListener(news, look, true);
    resolve();
  };
  for (const [place, news] of places) place.addEventListener(news, look, true);
  look();
});

// The questions of a page for a passkey that the person may pick in its fields, each with the page's end, which takes one.
// The browser lets only one stand, but it may be the first.
const plimOffers = new Set();

const plimHosts = new WeakSet();  // the places of the vault's own things

// From a pick until the owner has answered the person may be typing the password of their computer. No page gets any of
// it, whatever frame, window or next page takes the keyboard meanwhile: the worker tells all of them. A click into a page
// gives the keys back. This stands before all that the page's own scripts hear.
const plimKeys = (() => {
  // In milliseconds: without a key, after which the person has ended typing; and until the worker has surely told.
  const longestRest = 700, longestTelling = 1000;
  const never = -longestRest;
  let isHeld = true, isTold = false, last = never, isOwn = false;
  const hold = (is) => {
    if (!isTold && !is) last = never;  // nobody was asked anything: the person writes in this page
    isHeld = is;
    isTold = true;
  };
  const tell = (word, told = () => {}) => {
    if (!chrome.runtime?.id) return told(false);  // the extension was taken away meanwhile
    chrome.runtime.sendMessage({plimKeys: word}, (answer) => told(!chrome.runtime.lastError && answer === true));
  };
  let clicks = 0;  // that gave the keys back; an answer from before one says nothing any more
  const ask = () => {
    const before = clicks;
    tell("ask", (is) => before === clicks && hold(is));
  };
  // A page that was just opened has no field yet in which anybody could be writing.
  ask();
  setTimeout(() => isTold || hold(false), longestTelling);
  addEventListener("pageshow", ({persisted}) => persisted && ask());

  const free = () => {
    if (!isHeld && last === never) return;
    clicks++;
    isHeld = false;
    last = never;
    tell("free");
  };
  const take = (event) => {
    if (!event.isTrusted || isOwn) return;
    if (!chrome.runtime?.id) hold(false);  // the extension was taken away meanwhile
    if (event.key === "Escape") free();
    const isOver = !isHeld && performance.now() - last >= longestRest;
    if (isOver || event.ctrlKey || event.metaKey) return;
    if (event.type === "keydown") {
      last = performance.now();
      tell("taken");
    }
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  // Who picks with a double click is not back in the page with the second press.
  const click = (event) => event.isTrusted && event.detail < 2 && !plimHosts.has(event.target) && free();
  const listen = () => {
    for (const kind of ["keydown", "keypress", "keyup", "beforeinput"]) addEventListener(kind, take, true);
    addEventListener("mousedown", click, true);
  };
  listen();
  // Where a page writes itself anew (document.open) nothing listens any more.
  new MutationObserver(listen).observe(document, {childList: true});
  addEventListener("blur", () => document.hasFocus() || (last = never));
  chrome.runtime.onMessage.addListener(({plimKeys}) => void (plimKeys === undefined || hold(plimKeys)));
  return {
    hold, free,
    /// The vault's own writing gets in.
    pass(write) {
      isOwn = true;
      write();
      isOwn = false;
    },
  };
})();

/// A place for the vault's own things above a page. Where `near` stands in a dialog it is there too, right beside it: what
/// is outside of an open one takes no click, or closes it.
class PlimLayer {
  constructor(near) {
    this.host = document.createElement("div");
    this.host.popover = "manual";
    plimHosts.add(this.host);
    this.root = this.host.attachShadow({mode: "closed"});
    const style = document.createElement("style");
    style.textContent = plimLook;
    this.root.append(style);
    // A dialog may take a click here for one beside it.
    for (const kind of ["pointerdown", "mousedown", "pointerup", "mouseup", "click"]) {
      this.root.addEventListener(kind, (event) => event.stopPropagation());
    }
    this.stand(near);
  }

  /// Here, and above everything that the page shows now.
  stand(near) {
    let dialog = near, form = null;
    while (dialog && !dialog.matches("dialog, [popover], [role=dialog], [role=alertdialog], [aria-modal=true]")) {
      if (dialog.matches("form")) form = dialog;
      dialog = plimAbove(dialog);
    }
    const beside = dialog && dialog !== near ? form ?? (near.closest("label") ?? near).parentNode : dialog;
    (beside ?? [...document.querySelectorAll(":modal")].at(-1) ?? document.documentElement).append(this.host);
    this.host.showPopover();
  }

  add(kind, name) {
    const element = document.createElement(kind);
    element.className = name;
    this.root.append(element);
    return element;
  }

  remove() { this.host.remove(); }
}

/// Entries {name, account, hidden} to pick from, below a place in the window; `picked` gets the number of one. Nothing
/// is picked that the person cannot have seen.
class PlimList {
  static shortestLook = 250;  // milliseconds

  constructor(layer, place, picked) {
    this.at = 0;
    this.box = layer.add("div", "list");
    this.box.setAttribute("role", "listbox");
    this.place = place;
    this.picked = (number) => performance.now() - this.seen >= PlimList.shortestLook && picked(number);
    this.watch = new IntersectionObserver((news) => {
      this.seen = news.at(-1).isVisible ? this.seen ?? performance.now() : undefined;
    }, {trackVisibility: true, delay: 100, threshold: [0, 0.5, 1]});
    this.watch.observe(this.box);
  }

  show(entries) {
    this.box.replaceChildren(...entries.map(({name, account, hidden}, number) => {
      const button = document.createElement("button");
      const small = document.createElement("small");
      button.tabIndex = -1;
      button.setAttribute("role", "option");
      button.textContent = hidden ? plimWords.hidden : account || name;
      small.textContent = hidden ? plimWords.hiddenAbout : account ? name : "";
      if (small.textContent) button.append(small);
      // The field keeps the keyboard.
      button.onmousedown = (event) => event.preventDefault();
      button.onclick = (event) => event.isTrusted && this.picked(number);
      return button;
    }));
    this.box.style.pointerEvents = "auto";
    this.move(0);
    this.lay();
  }

  /// A click on what is said goes to what lies below, as the person may want to write there.
  say(text) {
    this.box.style.pointerEvents = "none";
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

  /// Over its place, as the browser's own suggestions stand under it; where there is no room beside it, and else under it.
  lay() {
    const {left, right, bottom, top} = this.place();
    const {width, height} = this.box.getBoundingClientRect();
    const isOver = top >= height + 8, isBeside = !isOver && right + width + 8 <= innerWidth;
    const within = (wanted, most) => `${Math.max(4, Math.min(wanted, most - 4))}px`;
    this.box.style.left = within(isBeside ? right + 4 : left, innerWidth - width);
    this.box.style.top = within(isOver ? top - height - 4 : isBeside ? top : bottom + 4, innerHeight - height);
  }

  remove() {
    this.watch.disconnect();
    this.box.remove();
  }
}
