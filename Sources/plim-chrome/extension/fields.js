// Offers the vault's logins in the fields of sign-in forms. The page learns nothing before the person has picked one.
(() => {
  // Only https pages, and frames whose pages may be of the same site all the way up: the host knows which logins they
  // share.
  const above = [...new Set(location.ancestorOrigins)].filter((each) => each !== location.origin);
  const endOf = (origin) => new URL(origin).hostname.split(".").slice(-2).join(".");
  const isNear = (each) => each.startsWith("https:") && endOf(each) === endOf(location.origin);
  if (location.protocol !== "https:" || !above.every(isNear)) return;

  const {kindOf, isSeen, present} = PlimForms;
  // In milliseconds: until the page has the keyboard again, or is filled without; and a list that nobody works.
  const longestReturn = 2000, longestList = 60000;
  const longestShowing = 300;
  const redraws = [200, 400];  // when a page may have drawn its form anew without what was put in

  let field, kind, layer, list, entries;  // where the person is, and what is offered there
  let place;                              // of the field, when it was last there
  let picked;                             // {field, account} of the step before a password's
  let isFilling = false, isAsked = false;  // isAsked: the owner, for what is filled
  let isUnseen = false;                    // a field has the keyboard that the page may be about to show

  const turns = new MutationObserver(lookAnew);  // of the field with the keyboard, into one for something else

  const pause = (time) => new Promise((resolve) => setTimeout(resolve, time));

  /// As if the person had typed it in place of what is there. Pages may write it in another way, as a phone's number.
  function put(field, text) {
    if (field.value === text) return true;
    if (field.maxLength >= 0 && field.maxLength < text.length) return false;
    const {type} = field;
    field.focus();
    if (field.readOnly) return false;
    field.select();
    press(field, "keydown");
    // The page has heard of it by now: the field may be for something else, or another one may have the keyboard.
    if (field.type !== type) return false;
    if (field.getRootNode().activeElement === field) {
      plimKeys.pass(() => document.execCommand("insertText", false, text));
    }
    if (field.value !== text) {
      field.value = text;
      for (const kind of ["input", "change"]) field.dispatchEvent(new Event(kind, {bubbles: true, composed: true}));
    }
    press(field, "keyup");
    return hasIn(field, text);
  }
  /// Some pages look at what is in a field when a key was pressed there.
  const press = (field, kind) => field.dispatchEvent(new KeyboardEvent(kind, {bubbles: true, composed: true}));
  const plain = (text) => text.replace(/[\s()+.-]/g, "").toLowerCase();
  const hasIn = (field, text) => field.value === text || (field.type !== "password" && plain(field.value) === plain(text));

  /// A code goes into one field, or into a row of fields for a sign each.
  function putCode(field, code) {
    const row = PlimForms.boxes(field);
    if (row.length < code.length) return put(field, code);
    return [...code].map((sign, place) => put(row[place], sign)).every(Boolean);
  }

  const asked = new Set();  // what ends the questions that stand
  const ask = (question, name = "fill") => new Promise((resolve) => {
    if (!chrome.runtime?.id) return resolve({away: true});  // the extension was taken away meanwhile
    const vault = chrome.runtime.connect({name});
    const end = (answer) => {
      if (!asked.delete(end)) return;
      resolve(answer);
      vault.disconnect();  // the owner is asked no more
    };
    asked.add(end);
    vault.onMessage.addListener(end);
    vault.onDisconnect.addListener(() => end({away: true}));
    vault.postMessage({...question, above});
  });
  // Who leaves the page takes the questions back. It hears nothing of that before it is shown again.
  const takeBack = (answer = {}) => [...asked].forEach((end) => end(answer));
  addEventListener("pageshow", ({persisted}) => {
    if (!persisted) return;
    close();
    takeBack();
  });

  function close() {
    list?.remove();
    list = null;
  }
  /// It only says something, and nothing is awaited.
  const isMessage = () => !isFilling && !!list?.box.querySelector("p");
  function leave() {
    close();
    layer?.remove();
    layer = field = null;
  }

  /// What the browser itself suggests for an account opens with a click, and takes the arrow keys. The first click in the
  /// field leaves them to the vault's list; who clicks there again, or writes, gets the browser's.
  let clicked;  // where the last click was
  function silenceBrowser() {
    const its = field, said = its.getAttribute("autocomplete");
    its.setAttribute("autocomplete", "off");
    // It looks while the click is on its way.
    setTimeout(() => (said === null ? its.removeAttribute("autocomplete") : its.setAttribute("autocomplete", said)));
  }
  addEventListener("pointerdown", (event) => {
    const [target] = event.composedPath(), isFirst = target !== clicked;
    clicked = target;
    if (isFirst && target === field && kind === "account") silenceBrowser();
  }, true);

  const placeOf = () => (place = field?.isConnected ? field.getBoundingClientRect() : place);
  const newList = (picked) => new PlimList(layer, placeOf, picked);

  /// What the page has lying in the field at that point, as a button that shows the password.
  function boxAt(x, y) {
    const there = field.getRootNode().elementsFromPoint(x, y).find((each) => !plimHosts.has(each));
    const button = there?.closest("button, a, [role=button]") ?? there;
    const box = button && !button.contains(field) && button.getBoundingClientRect();
    return box && box.width <= place.width / 2 ? box : null;
  }

  /// The mark stands left of such buttons.
  function besideButtons(left, middle) {
    for (let rest = field.isConnected ? 3 : 0; rest > 0; rest--) {
      const box = [20, 11, 2].map((x) => boxAt(left + x, middle)).find(Boolean);
      if (!box || box.left - 26 < place.left) break;
      left = box.left - 26;
    }
    return left;
  }

  function follow() {
    if (!field) return;
    // While the owner is asked a page may draw its form anew.
    if (!isFilling && (!field.isConnected || !isSeen(field))) return leave();
    if (!layer.host.isConnected) layer.stand(field.isConnected ? field : null);
    const {right, top, height} = placeOf(), middle = top + height / 2;
    layer.mark.style.left = `${besideButtons(right - 28, middle)}px`;
    layer.mark.style.top = `${middle - 11}px`;
    list?.lay();
  }

  function enter(next) {
    if (next === field || plimHosts.has(next) || isFilling) return;
    turns.disconnect();
    turns.observe(next, {attributeFilter: ["type", "name", "id", "placeholder"]});
    if (list && !field.isConnected && present(field, kind) === next) {
      field = next;  // the page has drawn its form anew
      return follow();
    }
    leave();
    kind = kindOf(next);
    isUnseen = !!kind && !isSeen(next);
    if (!kind || isUnseen) return;
    field = next;
    layer = new PlimLayer(field);
    layer.mark = layer.add("button", "mark");
    layer.mark.tabIndex = -1;
    layer.mark.title = plimWords.fill;
    layer.mark.setAttribute("aria-label", plimWords.fill);
    layer.mark.onmousedown = (event) => event.preventDefault();
    layer.mark.onclick = (event) => {
      if (!event.isTrusted) return;
      // The browser's own suggestions go, which would get the arrow keys; and pressed by other means than a pointer, the
      // mark has taken the keyboard.
      field.blur();
      field.focus();
      if (isFilling) changeMind();
      else if (!list) open();
      else if (event.detail < 2) close();  // a double click opens it too
    };
    follow();
    if (kind === "account" && field === clicked) silenceBrowser();
    if (kind === "password" || (kind === "code" && PlimForms.isSurelyCode(field))) goOn();
  }

  /// Who goes back to the mark while the owner is asked wants another login, or has lost sight of plim's question.
  function changeMind() {
    if (!isAsked) return;
    plimKeys.free();
    takeBack({again: true});
  }

  async function open() {
    const own = list = newList(pick);
    const offer = kind === "code" ? null : passkeyOffer();
    const [answer, passkeys] = await Promise.all([
      ask({fill: kind === "code" ? "codes" : "logins"}),
      offer ? ask({...offer.question, lists: true}, "passkey") : {},
    ]);
    if (own !== list || isFilling) return;  // the login of the step before goes on meanwhile
    const ofPasskey = (each) => ({...each, name: `${plimWords.passkey}, ${each.name}`});
    entries = [...(answer.logins ?? []), ...(passkeys.choose ?? []).map(ofPasskey)];
    // Nothing of a password alone goes into a step that asks for the account.
    if (kind === "account" && !PlimForms.passwordOf(field)) entries = entries.filter(({account, hidden}) => account || hidden);
    const typed = (kind === "account" ? field : kind === "password" && PlimForms.accountOf(field))?.value?.toLowerCase();
    if (typed) entries.sort((a, b) => (b.account.toLowerCase() === typed) - (a.account.toLowerCase() === typed));
    if (!entries.length) return list.say(answer.refused ?? (answer.away ? plimWords.away : plimWords.none));
    list.show(entries);
    // An agent that comes later is not to find it.
    setTimeout(() => own === list && !isFilling && close(), longestList);
  }

  function pick(number) {
    const {name, account, codes, hidden, credential} = entries[number];
    if (credential) return passkeyOffer() ? fill("passkey", signIn(credential), field) : list.say(plimWords.left.passkey);
    if (kind === "code") return fill("code", ask({fill: "code", name, codes}), field);
    const password = kind === "password" ? field : PlimForms.passwordOf(field);
    if (password) return fill("password", ask({fill: "password", name, codes}), password);
    // The password is asked for on the next step.
    if (hidden) return fill("account", ask({fill: "account", name, codes}), field);
    if (!put(field, account)) return list.say(plimWords.left.account);
    picked = {field, account};
    ask({picked: name, codes});
    close();
  }

  /// What the page asks for now: it may have asked anew since the list was opened.
  const passkeyOffer = () => [...plimOffers].at(-1);
  async function signIn(chosen) {
    const offer = passkeyOffer();
    const answer = await ask({...offer.question, chosen, holdsKeys: true}, "passkey");
    if (answer.credential && !plimOffers.has(offer)) return {refused: plimWords.left.passkey};
    if (answer.credential) offer.page.postMessage(answer);
    return answer;
  }

  /// The owner agrees at the computer; what they gave goes in only where it was asked for.
  async function fill(what, answered, into) {
    isFilling = isAsked = true;
    list ??= newList(() => {});
    list.say(plimWords.waits);
    plimKeys.hold(true);
    const answer = await answered;
    isAsked = false;
    if (answer.away) plimKeys.hold(false);
    // Pages draw their forms anew when the window loses the keyboard, and when it has it again.
    await Promise.race([plimInFront(), pause(longestReturn)]);
    let left = putAll(what, answer, into);
    // While a page asks its server about the account, its field for the password may be closed.
    const isOpen = () => present(into, what)?.readOnly === false;
    for (let rest = left ? longestReturn : 0; rest > 0 && !isOpen(); rest -= 100) await pause(100);
    await pause(100);
    if (present(into, what)) left = putAll(what, answer, into);  // else the page has gone on with it
    isFilling = false;
    const problem = answer.refused ?? (answer.away ? plimWords.away : left && plimWords.left[left]);
    if (!problem) close();
    follow();
    if (answer.again && field) return open();
    if (problem && list) return list.say(problem);
    lookAnew();
    for (const time of what === "code" ? [] : redraws) {
      await pause(time);
      if (!into.isConnected && present(into, what)?.value === "") putAll(what, answer, into);
    }
  }

  /// Names what did not go in.
  function putAll(what, answer, into) {
    if (answer[what] == null) return null;
    const now = present(into, what);
    if (!now) return what;
    if (what === "code") return putCode(now, answer.code) ? null : what;
    if (what === "account") {
      picked = {field: now, account: answer.account};
      return put(now, answer.account) ? null : what;
    }
    const account = answer.account ? PlimForms.accountOf(now) : null;
    const isIn = !account || put(account, answer.account);
    const field = present(now, what);  // many pages do something about an account that was written
    return !field || !put(field, answer.password) ? what : isIn ? null : "account";
  }

  /// The login that was picked on the step before goes on here, once the person looks at it.
  async function goOn() {
    const here = field;
    await plimInFront();
    if (here !== field) return;
    const {name, codes} = await ask({next: kind});
    if (name && here === field && !field.value) fill(kind, ask({fill: kind, name, codes}), field);
  }

  addEventListener("focusin", (event) => {
    if (!event.isTrusted) return;
    look();
    // What a web component shows by and by is not heard of out here.
    setTimeout(look, longestShowing);
  }, true);
  addEventListener("focusout", () => setTimeout(() => {
    const active = plimActive();
    if (document.hasFocus() && !list && !plimHosts.has(active) && !active?.matches("input")) leave();
  }), true);
  addEventListener("keydown", (event) => {
    if (!event.isTrusted || !field || plimActive() !== field) return;
    // Whoever writes goes on without the list, and what it only says takes no keys.
    if (isMessage() ? event.key !== "Escape" : !isFilling && event.key.length === 1) close();
    const isForUs = list ? event.key === "Escape" ? (close(), true) : list.key(event.key)
      : event.key === "ArrowDown" && (open(), true);
    if (!isForUs) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }, true);
  // Whoever writes another account than the one they picked goes on without its login.
  addEventListener("input", (event) => {
    if (!event.isTrusted || !picked || plimActive() !== picked.field || hasIn(picked.field, picked.account)) return;
    picked = null;
    ask({picked});
  }, true);
  addEventListener("mousedown", (event) => {
    const target = event.composedPath()[0];
    if (list && ((target === layer.host && isMessage()) || ![layer.host, field, field.getRootNode().host].includes(target))) close();
  }, true);
  for (const each of ["scroll", "resize", "transitionend", "animationend"]) {
    addEventListener(each, () => (isUnseen ? look() : follow()), {capture: true, passive: true});
  }

  /// A field may have the keyboard already, and forms are drawn late.
  function look() {
    const active = plimActive();
    if (active instanceof HTMLInputElement) enter(active);
  }
  /// Many pages take the same field for the next step.
  function lookAnew() {
    if (field && !isFilling && plimActive() === field && kindOf(field) !== kind) {
      picked = null;
      leave();
    }
    look();
  }
  look();
  addEventListener("load", look);
})();
