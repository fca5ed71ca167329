// What the fields of a page are for, told by what the page says of them and by what a person sees.
const PlimForms = (() => {
  const newWord = /\bnew\b|새/i;
  const newWords = /new|confirm|repeat|again|retype|verif|새|확인|다시/i;
  const oldWords = /current|old|present|현재|기존/i;
  const passwordWords = /pass ?(word|phrase|code)|암호|비밀번호/i;
  const pinWords = /\bpin\b/i;
  const codeWords = new RegExp(["\\b(otp|totp|otc|2fa|mfa)\\b", "one.?time", "verification.?code", "authenticat",
    "two.?(factor|step).{0,16}code", "\\b(6|six).?digit.{0,16}code", "\\bdigit \\d of 6", "인증 ?(번호|코드)"].join("|"), "i");
  const securityWords = /security.?code|보안 ?코드/i;  // a card has one too
  const cardCodeWords = /\b(cvc|cvv|csc|cvn)|security.?code|\b(cc|card) ?(code|verif)|보안 ?코드/i;
  const cardWords = /\b(cc|card) ?(n|code|exp|hold)|\bon card|\bexpir|\b(cvc|cvv|csc)|카드 ?번호|유효 ?기간/i;
  const accountWords = /user|e.?mail|login|account|identifier|아이디|이메일|계정/i;
  const deeds = {
    signIn: /\b(log|sign).?(in|on)\b|로그인/i,
    signUp: /sign.?up|regist|creat|join|subscri|가입|만들|구독/i,
    change: /reset|chang|\bsav|updat|재설정|변경|저장/i,
  };
  const signInPage = /sign.?in|log.?in|signin|auth|account|로그인/i;
  const textTypes = ["text", "email", "tel", "number", "search", ""];
  const fewestDigits = 6;  // of a code

  /// "userOTP_code" reads as "user OTP code".
  const inWords = (name) => (name ?? "").replace(/([a-z])([A-Z])/g, "$1 $2").replace(/[^\p{L}\p{N}]+/gu, " ");
  const labels = (field) => [field.name, field.id, field.placeholder, field.ariaLabel,
    ...[...(field.labels ?? [])].map((each) => each.textContent)].map(inWords).join(" ");
  const tokens = (field) => (field.getAttribute("autocomplete") ?? "").toLowerCase().split(/\s+/);
  const says = (field, token) => tokens(field).includes(token);
  /// So that browsers do not fill them by themselves, some fields can be written in only once they have the keyboard.
  const opensLater = (field) => !field.value && (field.type === "password" || accountWords.test(labels(field)));
  const isTyped = (field) => field instanceof HTMLInputElement && !field.disabled && (!field.readOnly || opensLater(field));
  const isText = (field) => textTypes.includes(field.type);
  const isButton = (each) => !(each instanceof HTMLInputElement) || ["submit", "image", "button"].includes(each.type);

  /// Fields, buttons and what a page has made itself, which may have a shadow tree. Of a large page that is little.
  function candidatesIn(scope) {
    if (scope instanceof ShadowRoot) return [...scope.querySelectorAll("*")];
    const wanted = ".//*[self::input or self::button or @role='button' or contains(local-name(), '-')]";
    const found = document.evaluate(wanted, scope, null, XPathResult.ORDERED_NODE_SNAPSHOT_TYPE);
    return Array.from({length: found.snapshotLength}, (_, number) => found.snapshotItem(number));
  }

  /// The fields and buttons in there, in shadow trees too.
  function partsIn(scope) {
    const found = [];
    for (const each of candidatesIn(scope)) {
      if (each.matches("input, button, [role=button]")) found.push(each);
      const shadow = plimShadow(each);
      if (shadow) found.push(...partsIn(shadow));
    }
    return found;
  }

  /// What pressing the button does, one of `deeds` by the first words that tell; nothing where none does.
  function deed(button) {
    const text = [button.textContent, button.value, button.ariaLabel, button.getRootNode().host?.textContent]
      .find((each) => each?.trim()) ?? "";
    return Object.entries(deeds).map(([name, words]) => ({name, at: text.search(words)})).filter(({at}) => at >= 0)
      .sort((a, b) => a.at - b.at)[0]?.name;
  }

  /// What the page's text has the element in, whatever shows it.
  const holderOf = (element) => element.parentElement ?? element.getRootNode().host;

  /// What is filled and sent together with the field: its form, or what stands around it with a button of its own.
  function partsBeside(field) {
    for (let each = field; each; each = holderOf(each)) {
      if (!(each instanceof HTMLFormElement)) continue;
      const parts = partsIn(each);
      return [...parts, ...[...each.elements].filter((other) => other.matches("input, button") && !parts.includes(other))];
    }
    const all = partsIn(document), withButton = new Set();
    for (const button of all.filter((each) => isButton(each) && deed(each))) {
      for (let each = button; each; each = holderOf(each)) withButton.add(each);
    }
    let around = field;
    while (around && !withButton.has(around)) around = holderOf(around);
    return around ? partsIn(around) : all.includes(field) ? all : partsIn(field.getRootNode());
  }

  /// What the form's own button does.
  function deedOf(all) {
    const shown = all.filter((each) => each.checkVisibility()), parts = shown.some(isButton) ? shown : all;
    const last = parts.findLastIndex((each) => isTyped(each) && !isButton(each));
    const isSending = (each) => each.type === "submit" && each.form;
    const buttons = parts.filter(isButton), sending = buttons.filter(isSending);
    const after = buttons.filter((each) => parts.indexOf(each) > last);
    return (sending.length ? sending : [...after, ...buttons]).map(deed).find(Boolean);
  }

  /// The person sees it: it has a size, shows through whatever it stands in, and nothing lies over it. What lets clicks
  /// through, as a label that moves away, hides nothing.
  function isSeen(field) {
    const {left, top, width, height} = field.getBoundingClientRect();
    if (width < 8 || height < 8 || !field.checkVisibility({checkOpacity: true, checkVisibilityCSS: true})) return false;
    const x = left + width / 2, y = top + height / 2;
    if (x + scrollX < 0 || y + scrollY < 0) return false;  // nobody can scroll there
    const isHit = x >= 0 && y >= 0 && x <= innerWidth && y <= innerHeight && getComputedStyle(field).pointerEvents !== "none";
    let shows = 1;
    for (let each = field; each; each = plimAbove(each)) {
      const look = getComputedStyle(each);
      shows *= look.opacity * (/\bopacity\(([\d.]+)\)/.exec(look.filter)?.[1] ?? 1);
      if (shows < 0.2 || look.maskImage !== "none" || /url\(|blur\(/.test(look.filter)) return false;
      if (!isHit && isCut(each, look)) return false;
    }
    if (!isHit) return true;
    const here = field.getRootNode().elementsFromPoint(x, y).filter((each) => !plimHosts.has(each));
    return here.includes(field) && (here[0] === field || isIn(field, here[0]) ||
      [...(field.labels ?? [])].some((each) => each.contains(here[0])));
  }

  /// It may show nothing of what is in it.
  function isCut(element, look) {
    if (look.clipPath !== "none" || look.clip !== "auto") return true;
    if (look.overflow === "visible" || [document.body, document.documentElement].includes(element)) return false;
    const {width, height} = element.getBoundingClientRect();
    return width < 8 || height < 8;
  }

  function isIn(inner, outer) {
    for (let each = inner; each; each = plimAbove(each)) if (each === outer) return true;
    return false;
  }

  /// The person sees where it is: some components show their only field once it has the keyboard or a text.
  function isOffered(field) {
    const within = field.getRootNode();
    return isSeen(field) || (!!within.host && field.offsetWidth >= 8 && within.querySelectorAll("input").length === 1 &&
      isSeen(within.host));
  }

  const isCard = (field) => tokens(field).some((each) => each.startsWith("cc-"));

  /// Fields for a sign of a code each; none where the code goes into one.
  function boxes(field, parts = partsBeside(field)) {
    const {width, height} = field.getBoundingClientRect();
    const isBox = (each) => each.maxLength === 1 || width <= 2 * height;
    const row = parts.filter((each) => isTyped(each) && each.type === field.type && isBox(each) && isSeen(each) &&
      Math.abs(each.getBoundingClientRect().width - width) < 2);
    return row.length >= fewestDigits && row.includes(field) ? row : [];
  }

  function isCode(field, parts) {
    const words = labels(field);
    if (!says(field, "one-time-code")) {
      if (!codeWords.test(words) && !securityWords.test(words)) return false;
      if (field.type === "password" && passwordWords.test(words)) return false;
      if (parts.some((each) => isTyped(each) && (isCard(each) || cardWords.test(labels(each))))) return false;
    }
    return field.maxLength < 0 || field.maxLength >= fewestDigits || boxes(field, parts).length > 0;
  }

  /// The field for the password that a login has. Of a new one nothing is known yet.
  function passwordAmong(parts) {
    // One for a single sign takes a letter of the password that the page asks for, which only the person knows.
    const all = parts.filter((each) => isTyped(each) && each.type === "password" && each.maxLength !== 1 &&
      !isCard(each) && !isCode(each, parts) && !cardCodeWords.test(labels(each)));
    const named = all.find((each) => says(each, "current-password"));
    if (named) return named;
    const seen = all.filter(isSeen), some = seen.length ? seen : all;
    const open = some.filter((each) => !says(each, "new-password"));
    const old = open.find((each) => oldWords.test(labels(each)));
    if (old) return old;
    if (open.length > 2 && !newWords.test(labels(open[0]))) return open[0];
    // What the page says of the fields leaves it open: its button tells.
    const does = deedOf(parts);
    if (some.length === 1 && open.length === 1) {
      return does === "signUp" || newWord.test(labels(open[0])) ? null : open[0];
    }
    if (does !== "signIn") return null;
    const passwords = some.filter((each) => !newWords.test(labels(each)));
    return passwords.find((each) => !pinWords.test(labels(each))) ?? passwords[0];
  }

  /// The field for the account that goes with a password; none for an account that the person is changing.
  function accountAmong(parts, password) {
    const isChange = deedOf(parts) === "change";
    const isAnother = (each) => newWord.test(labels(each)) || (isChange && each.value);
    const all = parts.filter((each) => isTyped(each) && (each === password || !isAnother(each)));
    const named = all.find((each) => says(each, "username"));
    if (named) return named;
    const before = all.slice(0, all.indexOf(password)).filter((each) => isText(each) && isOffered(each));
    return before.findLast((each) => accountWords.test(labels(each)) || each.type === "email") ?? before.at(-1);
  }

  /// The first of two steps asks for the account alone.
  function isFirstStep(field, parts) {
    const does = deedOf(parts);
    if (says(field, "username") || says(field, "webauthn")) return does !== "signUp";
    const texts = parts.filter((each) => isTyped(each) && isText(each) && isSeen(each));
    if (texts.length !== 1 || field.type === "search") return false;
    if (!says(field, "email") && !accountWords.test(labels(field))) return false;
    if (passwordWords.test(labels(field))) return false;  // the person has the page show it
    if (does || deeds.signIn.test(document.querySelector("h1")?.textContent)) return !does || does === "signIn";
    return signInPage.test([location.href, document.title,
      (field.form?.innerText ?? document.body?.innerText ?? "").slice(0, 2000)].join(" "));
  }

  /// "account", "password", "code", or nothing.
  function kindOf(field) {
    if (!isTyped(field) || isCard(field) || (field.type !== "password" && !isText(field))) return null;
    const parts = partsBeside(field);
    if (isCode(field, parts)) return "code";
    const password = passwordAmong(parts);
    if (field.type === "password") return field === password ? "password" : null;
    if (password) return accountAmong(parts, password) === field ? "account" : null;
    return !parts.some((each) => isTyped(each) && each.type === "password") && isFirstStep(field, parts) ? "account" : null;
  }

  return {
    kindOf, isSeen, boxes,
    /// It is for a one-time code and nothing else.
    isSurelyCode: (field) => says(field, "one-time-code") || codeWords.test(labels(field)),
    /// The password's field that the person sees beside this one.
    passwordOf: (field) => [passwordAmong(partsBeside(field))].find((each) => each && isSeen(each)),
    accountOf: (password) => [accountAmong(partsBeside(password), password)].find((each) => each && isOffered(each)),
    /// The field, or the one that the page has drawn in its place. It may be for something else by now.
    present(field, kind) {
      if (kind === "password" && field.type !== "password") return null;
      if (field.isConnected) return isSeen(field) ? field : null;
      const all = partsIn(document).filter((each) => isTyped(each) && each.type === field.type && isSeen(each) &&
        kindOf(each) === kind);
      return all.find((each) => each.id === field.id && each.name === field.name) ?? (all.length === 1 ? all[0] : null);
    },
  };
})();
