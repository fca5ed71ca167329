// Offers the vault's logins in the fields of sign-in forms. The page learns nothing before the person has picked one.
(() => {
  // Only https pages, and frames that are the page's own all the way up.
  if (location.protocol !== "https:" || [...location.ancestorOrigins].some((each) => each !== location.origin)) return;

  let field, kind, layer, list, entries;  // where the person is, and what is offered there

  const newWords = /new|confirm|repeat|again|retype|verif|새|확인|다시/i;
  const oldWords = /current|old|present|현재|기존/i;
  const codeWords = /\b(otp|totp|2fa|mfa)\b|one.?time|verification.?code|authenticat|security.?code|인증 ?(번호|코드)/i;
  const accountWords = /user|e-?mail|login|account|identifier|아이디|이메일|계정/i;
  const textTypes = ["text", "email", "tel", "number", "search", ""];

  const hints = (field) => [field.autocomplete, field.name, field.id, field.placeholder, field.ariaLabel,
    ...[...(field.labels ?? [])].map((each) => each.textContent)].join(" ");
  const says = (field, token) => (field.getAttribute("autocomplete") ?? "").toLowerCase().split(/\s+/).includes(token);
  const isTyped = (field) => field instanceof HTMLInputElement && !field.disabled && !field.readOnly;

  /// The person sees it: it has a size, is not transparent, and nothing lies over it.
  function isSeen(field) {
    const {left, top, width, height} = field.getBoundingClientRect();
    if (width < 8 || height < 8) return false;
    if (!field.checkVisibility({checkOpacity: true, checkVisibilityCSS: true})) return false;
    const x = left + width / 2, y = top + height / 2;
    if (x + scrollX < 0 || y + scrollY < 0) return false;  // nobody can scroll there
    if (x < 0 || y < 0 || x > innerWidth || y > innerHeight) return true;
    const above = field.getRootNode().elementFromPoint(x, y);
    return !above || above === field || above === layer?.host || above.contains(field) || field.contains(above) ||
      [...(field.labels ?? [])].some((each) => each.contains(above));
  }

  /// Those of the field's form, or of all that stands beside it where there is none.
  const fieldsBeside = (field) =>
    [...(field.form?.elements ?? field.getRootNode().querySelectorAll("input"))].filter((each) => isTyped(each));
  const passwordsBeside = (field) => fieldsBeside(field).filter((each) => each.type === "password");

  /// Of a new password nothing is known yet.
  function isOldPassword(field) {
    if (says(field, "current-password")) return true;
    if (says(field, "new-password")) return false;
    const all = passwordsBeside(field).filter(isSeen);
    if (all.length < 2) return true;
    return oldWords.test(hints(field)) || (all.length > 2 && all[0] === field && !newWords.test(hints(field)));
  }

  /// "account", "password", "code", or nothing.
  function kindOf(field) {
    if (!isTyped(field)) return null;
    if (says(field, "one-time-code")) return "code";
    if (field.type === "password") {
      return codeWords.test(hints(field)) ? "code" : isOldPassword(field) ? "password" : null;
    }
    if (!textTypes.includes(field.type)) return null;
    if (codeWords.test(hints(field))) return "code";
    if (says(field, "username") || says(field, "webauthn")) return "account";
    const passwords = passwordsBeside(field);
    if (passwords.length) return passwords.some(isOldPassword) && accountOf(passwords[0]) === field ? "account" : null;
    // The first of two steps.
    const texts = fieldsBeside(field).filter((each) => textTypes.includes(each.type) && isSeen(each));
    return texts.length === 1 && field.type !== "search" && (says(field, "email") || accountWords.test(hints(field))) &&
      /sign.?in|log.?in|signin|auth|account|로그인/i.test(location.href + " " + document.title + " " +
        (field.form?.innerText ?? field.getRootNode().body?.innerText ?? "").slice(0, 2000)) ? "account" : null;
  }

  /// The field for the account that goes with a password.
  function accountOf(password) {
    const all = fieldsBeside(password);
    const named = all.find((each) => says(each, "username"));
    if (named) return named;
    const before = all.slice(0, all.indexOf(password)).filter((each) => textTypes.includes(each.type) && isSeen(each));
    return before.findLast((each) => accountWords.test(hints(each)) || each.type === "email") ?? before.at(-1);
  }

  /// As if the person had typed it in place of what is there.
  function put(field, text) {
    if (field.value === text) return;
    field.focus();
    field.select();
    document.execCommand("insertText", false, text);
    if (field.value === text) return;
    field.value = text;
    for (const kind of ["input", "change"]) field.dispatchEvent(new Event(kind, {bubbles: true, composed: true}));
  }

  /// A code goes into one field, or into a row of fields for a sign each.
  function putCode(field, code) {
    const all = fieldsBeside(field).filter((each) => each.maxLength === 1 && isSeen(each));
    if (all.length < code.length || !all.includes(field)) return put(field, code);
    [...code].forEach((sign, place) => put(all[place], sign));
  }

  const ask = (question) => new Promise((resolve) => {
    if (!chrome.runtime?.id) return resolve({away: true});  // the extension was taken away meanwhile
    const vault = chrome.runtime.connect({name: "fill"});
    vault.onMessage.addListener(resolve);
    vault.onDisconnect.addListener(() => resolve({away: true}));
    vault.postMessage(question);
  });

  function close() {
    list?.remove();
    list = null;
  }
  function leave() {
    close();
    layer?.remove();
    layer = field = null;
  }

  function follow() {
    if (!field) return;
    if (!field.isConnected || !isSeen(field)) return leave();
    const {right, top, height} = field.getBoundingClientRect();
    layer.mark.style.left = `${right - 28}px`;
    layer.mark.style.top = `${top + height / 2 - 11}px`;
    list?.lay();
  }

  function enter(next) {
    if (next === field) return;
    leave();
    kind = kindOf(next);
    if (!kind || !isSeen(next)) return;
    field = next;
    layer = new PlimLayer();
    layer.mark = layer.add("button", "mark");
    layer.mark.tabIndex = -1;
    layer.mark.title = plimWords.fill;
    layer.mark.setAttribute("aria-label", plimWords.fill);
    layer.mark.onmousedown = (event) => event.preventDefault();
    layer.mark.onclick = (event) => event.isTrusted && (list ? close() : open());
    follow();
    if (kind !== "account") goOn();
  }

  async function open() {
    const own = list = new PlimList(layer, () => field.getBoundingClientRect(), pick);
    const answer = await ask({fill: kind === "code" ? "codes" : "logins"});
    if (own !== list) return;
    entries = answer.logins ?? [];
    const typed = accountField()?.value.toLowerCase();
    if (typed) entries.sort((a, b) => (b.account.toLowerCase() === typed) - (a.account.toLowerCase() === typed));
    if (!entries.length) return list.say(answer.refused ?? (answer.away ? plimWords.away : plimWords.none));
    list.show(entries.map(({name, account}) => ({title: account || name, about: account ? name : ""})));
  }

  const accountField = () => kind === "account" ? field : kind === "password" ? accountOf(field) : null;

  async function pick(number) {
    const {name, account, codes} = entries[number];
    const password = kind === "password" ? field : passwordsBeside(field).find((each) => isOldPassword(each) && isSeen(each));
    if (kind === "account" && !password) {
      // The password is asked for on the next step.
      put(field, account);
      ask({picked: name, codes});
      return close();
    }
    await fill(name, codes, kind === "code" ? field : password);
  }

  /// The owner agrees at the computer; what they gave goes in only where it was asked for.
  async function fill(name, codes, into) {
    const isCode = kind === "code";
    list ??= new PlimList(layer, () => field.getBoundingClientRect(), () => {});
    list.say(plimWords.waits);
    const answer = await ask({fill: isCode ? "code" : "password", name, codes});
    if (!into.isConnected || !isSeen(into)) return leave();
    if (answer.code) putCode(into, answer.code);
    if (answer.password != null) {
      const account = accountOf(into);
      if (answer.account && account && isSeen(account) && account.value !== answer.account) put(account, answer.account);
      put(into, answer.password);
    }
    if (answer.refused || answer.away) return list?.say(answer.refused ?? plimWords.away);
    close();
  }

  /// The login that was picked on the step before goes on here.
  async function goOn() {
    const here = field;
    const {name, codes} = await ask({next: kind});
    if (name && here === field && !field.value) fill(name, codes, field);
  }

  const innermost = (event) => event.composedPath()[0];
  addEventListener("focusin", (event) => event.isTrusted !== false && enter(innermost(event)), true);
  addEventListener("focusout", () => setTimeout(() => document.hasFocus() && !document.activeElement?.matches?.("input") &&
    !list && leave()), true);
  addEventListener("keydown", (event) => {
    if (!event.isTrusted || !field || innermost(event) !== field) return;
    const isForUs = list ? event.key === "Escape" ? (close(), true) : list.key(event.key)
      : event.key === "ArrowDown" && (open(), true);
    if (!isForUs) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  }, true);
  addEventListener("mousedown", (event) => list && innermost(event) !== field && event.target !== layer?.host && close(), true);
  for (const each of ["scroll", "resize"]) addEventListener(each, follow, {capture: true, passive: true});

  /// A field may have the keyboard already, and forms are drawn late.
  const look = () => {
    let active = document.activeElement;
    while (active?.shadowRoot?.activeElement) active = active.shadowRoot.activeElement;
    if (active instanceof HTMLInputElement) enter(active);
  };
  look();
  addEventListener("load", look);
})();
