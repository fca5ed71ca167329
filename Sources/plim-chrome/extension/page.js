// Beside each page: hands its question for a passkey on, and in the person's copy of an agent's tab shows the agent's
// hands and does what the agent asks there.

// One question of a load reaches the vault, and one more whenever the person has done something here: so a page does not
// find out what the vault has. All other questions are the browser's.
let mayAsk = true;
for (const deed of ["pointerdown", "keydown"]) {
  addEventListener(deed, (event) => (mayAsk ||= event.isTrusted), true);
}

window.addEventListener("message", async (event) => {
  const question = event.data?.plimPasskey;
  if (event.source !== window || !question || !event.ports[0]) return;
  const page = event.ports[0], {kind, rpId, challenge, allow, inFields} = question;
  if (inFields) {
    const offer = {question: {kind, rpId, challenge, allow}, page};
    plimOffers.add(offer);
    page.onmessage = () => plimOffers.delete(offer);
    return;
  }
  let vault, choice, isOver = false;
  /// Why there is no passkey is not for the page to know.
  const end = (answer) => {
    if (isOver) return;
    isOver = true;
    choice?.remove();
    vault?.disconnect();
    page.postMessage(answer?.credential ? answer : {none: true});
  };
  page.onmessage = () => end();
  if (mayAsk) await plimInFront();
  if (isOver || !mayAsk || !chrome.runtime?.id) return end();  // without an id the extension was taken away meanwhile
  mayAsk = false;
  vault = chrome.runtime.connect({name: "passkey"});
  vault.onMessage.addListener((answer) => {
    if (!answer.choose) return end(answer);
    plimKeys.hold(false);
    choice = choosePasskey(answer.choose, (chosen) => {
      choice.remove();
      chosen ? ask({chosen, holdsKeys: true}) : end();
    });
  });
  vault.onDisconnect.addListener(() => end());
  addEventListener("pageshow", ({persisted}) => persisted && end());  // nothing told a page that was left
  const ask = (more) => {
    if (more.holdsKeys) plimKeys.hold(true);
    vault.postMessage({kind, rpId, challenge, allow, ...more});
  };
  ask({holdsKeys: navigator.userActivation.isActive});  // else the person may be writing something else
});

/// The person says which of several passkeys signs in; nothing when they want none.
function choosePasskey(passkeys, chosen) {
  const layer = new PlimLayer(plimActive());
  const middle = () => ({left: innerWidth / 2 - 150, top: 0, bottom: innerHeight / 3});
  const list = new PlimList(layer, middle, (number) => chosen(passkeys[number]?.credential));
  list.say(plimWords.whichPasskey);
  const heading = list.box.firstChild;
  list.show(passkeys);
  list.box.prepend(heading);
  const press = (event) => {
    if (!event.isTrusted) return;
    if (event.key === "Escape") chosen(null);
    else if (!list.key(event.key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("keydown", press, true);
  return {remove: () => (removeEventListener("keydown", press, true), list.remove(), layer.remove())};
}

const longestText = 200000;
let hand;

/// Where the agent's hand is, in parts of the page's width and height.
function show({kind, x, y, toX, toY}) {
  if (x == null || y == null) return;
  if (!hand?.isConnected) {
    hand = document.createElement("div");
    hand.style.cssText =
      "all:initial;position:fixed;z-index:2147483647;width:22px;height:22px;margin:-11px;border-radius:50%;" +
      "background:#4a7dff88;border:2px solid #fff;pointer-events:none;transition:left .3s,top .3s,opacity 1s";
    document.documentElement.append(hand);
  }
  hand.style.left = `${(toX ?? x) * 100}vw`;
  hand.style.top = `${(toY ?? y) * 100}vh`;
  hand.style.opacity = 1;
  if (kind !== "hover") hand.animate([{scale: 1}, {scale: 1.8}, {scale: 1}], 350);
  clearTimeout(hand.rest);
  hand.rest = setTimeout(() => (hand.style.opacity = 0), 4000);
}

/// What lies under a point of the window: the element itself, also in web components and in frames of this site.
function elementAt(x, y) {
  let element = document.elementFromPoint(x, y);
  while (element) {
    const shadow = element.click && chrome.dom.openOrClosedShadowRoot(element), within = shadow?.elementFromPoint(x, y);
    if (within && within !== element && shadow.contains(within)) {
      element = within;
      continue;
    }
    if (!["IFRAME", "FRAME"].includes(element.tagName)) break;
    const inside = element.contentDocument;
    if (!inside || inside.defaultView.origin !== origin) {
      return {error: "a frame of another site lies there, which the person has not lent"};
    }
    const box = element.getBoundingClientRect(), style = getComputedStyle(element);
    const scale = box.width / element.offsetWidth || 1;
    x = (x - box.left) / scale - element.clientLeft - parseFloat(style.paddingLeft);
    y = (y - box.top) / scale - element.clientTop - parseFloat(style.paddingTop);
    element = inside.elementFromPoint(x, y);
  }
  return element ? {element, x, y} : {error: "nothing is there"};
}

/// The elements around one as they are drawn, itself first.
function* around(element) {
  for (; element; element = element.assignedSlot ?? element.parentElement ?? element.getRootNode().host) yield element;
}

function click({x, y}) {
  const found = elementAt(x * innerWidth, y * innerHeight);
  if (found.error) return found;
  const {element} = found, view = element.ownerDocument.defaultView;
  const controls = "button,input,select,textarea";
  for (const each of around(element)) {
    if ((each.matches("label") ? each.control : each)?.matches(`:is(${controls}):disabled`)) {
      return {error: "it cannot be pressed now: it is disabled"};
    }
  }
  const press = (kind) => {
    const Kind = kind.startsWith("pointer") ? view.PointerEvent : view.MouseEvent;
    const at = {clientX: found.x, clientY: found.y, bubbles: true, cancelable: true, composed: true, view};
    element.dispatchEvent(new Kind(kind, at));
  };
  for (const kind of ["pointerdown", "mousedown", "pointerup", "mouseup"]) press(kind);
  element.focus?.();
  element.click ? element.click() : press("click");  // drawings have none
  return {clicked: (element.innerText || element.getAttribute("aria-label") || element.tagName).slice(0, 200)};
}

chrome.runtime.onMessage.addListener((message, sender, answer) => {
  if (message.site !== location.origin) return;
  if (message.hand) show(message.hand);
  if (message.op?.op === "read") {
    answer({url: location.href, title: document.title, text: (document.body?.innerText ?? "").slice(0, longestText)});
  } else if (message.op?.op === "click") {
    answer(click(message.op));
  }
});
