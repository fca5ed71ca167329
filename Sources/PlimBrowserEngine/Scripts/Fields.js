// The dates, or patterns of dates, that a field for text shows, the best first; nothing for other fields.
function dates() {
  const e = fieldOf(this);
  if (!e || !['text', 'tel', 'search'].includes(e.type)) return null;
  const pattern = e.placeholder.match(/[\p{L}\d]+([^\p{L}\d]+)[\p{L}\d]+\1[\p{L}\d]+/u);
  // Some show each part in an element of its own, and keep this field out of sight.
  const group = e.closest('[role=group]'), parts = group ? group.querySelectorAll('[role=spinbutton]') : [];
  let whole = parts.length === 3 ? parts[0] : null;
  while (whole && !whole.contains(parts[2])) whole = whole.parentElement;
  return [pattern ? pattern[0] : e.placeholder, whole ? whole.textContent : '', e.value];
}

// Sets a value. Answers with why it cannot be, or else with what the element is to hold now, as `holding` tells it;
// `passed`: its page takes the text in another field, which has come up in its place.
async function setValue(value, sign) {
  if (!this.isConnected || !saysStill(this, sign)) return {gone: true};
  const e = fieldOf(this), sleeps = asleep(e);
  if (sleeps) return {sleeps};
  const tell = () => {
    notify(e, 'input');
    notify(e, 'change');
  };
  const plain = text => text.replace(/\s+/g, ' ').trim();
  if (e.disabled) return {no: 'it cannot be changed now'};
  if (e.readOnly) return {no: 'it takes no text: click it, and choose where that opens a list'};
  if (kindOf(e) === 'SELECT') {
    const wanted = plain(value), all = Array.from(e.options);
    const same = test => all.filter(o => !o.disabled && test(plain(o.text), o));
    const found = [same(t => t === wanted), same((t, o) => o.value === value),
                   same(t => t.toLowerCase() === wanted.toLowerCase())].find(list => list.length);
    if (!found) return {choices: all.slice(0, 60).map(o => plain(o.text)), more: all.length - 60};
    if (!found[0].selected || e.multiple) {
      found[0].selected = true;
      tell();
    }
    return e.multiple ? {} : {holds: plain(found[0].text)};
  }
  if (e.type === 'checkbox' || e.type === 'radio') {
    const on = ['on', '1', 'true', 'yes'].includes(value.toLowerCase());
    if (!on && !['off', '0', 'false', 'no'].includes(value.toLowerCase())) return {no: 'it takes on or off'};
    if (e.checked !== on) e.click();
    return e.checked === on ? {} : {no: 'it stayed as it was'};
  }
  if (e.type === 'file') return {no: 'attach_file gives it a file'};
  const elsewhere = {no: 'the keyboard does not go to it, as it is not shown or its page keeps the keyboard ' +
                         'elsewhere; nothing was typed'};
  const isLeft = !isIn(e) && document.activeElement !== document.body;
  e.focus();
  if (isLeft) {  // the page may draw all fields anew for what was in the one before
    await pause(30);
    if (!this.isConnected || !saysStill(this, sign)) return {gone: true};
  }
  if (['date', 'time', 'month', 'week', 'datetime-local', 'color', 'range'].includes(e.type)) {
    const set = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set;
    const before = e.value;
    set.call(e, value);
    const taken = e.type === 'range' ? Number(e.value) === Number(value) : e.value !== '' || value === '';
    if (!taken) {
      set.call(e, before);
      const forms = {date: '2027-01-31', time: '09:30', month: '2027-01', week: '2027-W04',
                     'datetime-local': '2027-01-31T09:30', color: '#ff8800', range: `${e.min || 0} to ${e.max || 100}`};
      return {no: 'it takes ' + forms[e.type]};
    }
    const holds = e.value;
    tell();
    return {holds};
  }
  if (e.editContext) {  // an editor that draws its text by itself; see `paste`
    const told = {bubbles: true, cancelable: true, composed: true};
    const select = new KeyboardEvent('keydown', {key: 'a', code: 'KeyA', keyCode: 65, which: 65, ctrlKey: true, ...told});
    const isTaken = isIn(e) && value && !e.dispatchEvent(select) && takesPaste(e, value);
    return isTaken ? {} : {no: 'its page draws the text by itself; select it and type'};
  }
  if (!e.select && !e.isContentEditable) {
    const opens = e.closest('[role=combobox],[aria-haspopup]:not([aria-haspopup=false])');
    return {no: opens ? 'it opens by a press: click it, then what it shows' : 'it takes no value'};
  }
  const select = () => {
    if (!isIn(e)) e.focus();
    if (!isIn(e)) return false;
    if (e.select) e.select(); else getSelection().selectAllChildren(e);
    return true;
  };
  if (!select()) {
    await pause(30);
    const next = document.activeElement;
    return next.select && next.parentElement === e.parentElement && !e.checkVisibility() ? {passed: true} : elsewhere;
  }
  if (e.maxLength === 1 && value.length > 1) return await putEach(e, value) ? {} : elsewhere;
  if (e.isContentEditable) {
    await pause(50);  // editors learn of a selection late
    if (!isIn(e) && !select()) return elsewhere;
  }
  if (isLined(e) && value && takesPaste(e, value)) return {holds: value};
  const isEmpty = (e.select ? e.value : e.textContent) === '';
  const was = e.select ? e.value : '';
  if ((value || !isEmpty) && !put(e, value)) return elsewhere;
  const lines = e.isContentEditable ? value.split('\n') : [];
  if (lines.length > 1) {
    await pause(50);
    // Some editors make one paragraph of all lines, and several when they are told of each.
    const all = e.firstElementChild;
    const isOne = e.children.length === 1 && all.innerText.trim().includes('\n') && !all.querySelector('p,div,li');
    const told = {bubbles: true, cancelable: true, composed: true, inputType: 'insertParagraph'};
    for (let i = 0; isOne && i < lines.length; i++) {
      if (i === 0 ? !select() : !isIn(e)) return elsewhere;
      if (i > 0 && e.dispatchEvent(new InputEvent('beforeinput', told))) document.execCommand('insertParagraph');
      await pause(i === 0 ? 50 : 5);
      if ((lines[i] || i === 0) && !put(e, lines[i])) return elsewhere;
    }
  }
  const taken = e.select && e.value !== '';
  if (e.select) {
    press(e, 'keyup', 'Unidentified', 229);  // as phones tell of a text, for pages that wait for keys
    notify(e, 'change');  // as leaving the field would
    // When it is left the browser tells of the same change again.
    const said = e.value;
    const hush = event => {
      if (!event.isTrusted) return;
      e.removeEventListener('change', hush, true);
      if (e.value === said) event.stopImmediatePropagation();
    };
    e.addEventListener('change', hush, true);
  }
  return {holds: value, taken, was};
}

// What the element holds; nothing when it is gone.
function holding() {
  const e = fieldOf(this);
  if (!e || !e.isConnected) return null;
  if (kindOf(e) === 'SELECT') return e.selectedOptions[0] ? e.selectedOptions[0].text : '';
  return e.value === undefined ? e.innerText : String(e.value);
}

// Selects all that a field for text holds.
function selectAll() {
  const e = fieldOf(this);
  if (!e || !e.select) return false;
  e.focus();
  e.select();
  return e.getRootNode().activeElement === e;
}

// Whether the page has opened something for the field that was filled: a list, or a panel for a date or time. Many
// take only what is chosen there.
async function hasOpened() {
  const e = fieldOf(this);
  if (!e || !e.isConnected) return false;
  const list = e.closest('[role=combobox]');
  if (list) return list.getAttribute('aria-expanded') === 'true';
  if (e.type !== 'text' || !/^\d+[-:.\/]\d/.test(e.value)) return false;
  const liesOver = y => {
    const box = e.getBoundingClientRect();
    let at = document.elementFromPoint(box.left + Math.min(20, box.width / 2), y(box));
    for (; at && !at.contains(e); at = at.parentElement) {
      const style = getComputedStyle(at);
      if (['absolute', 'fixed'].includes(style.position) && Number(style.zIndex) > 0) return true;
    }
    return false;
  };
  for (let i = 0; i < 10; i++) {  // it may come up slowly
    if (liesOver(box => box.bottom + 20) || liesOver(box => box.top - 20)) return true;
    await new Promise(done => setTimeout(done, 30));
  }
  return false;
}

// Looks what a field for text holds when it is left, for `left`: many pages change it then. False when it holds
// nothing, or is watched already.
function watchLeaving() {
  const e = fieldOf(this);
  if (!e || !e.select || e.type === 'password' || !e.value || e.plimWatched) return false;
  e.plimWatched = true;
  delete e.plimLeft;
  const root = e.getRootNode(), leaving = ['change', 'blur'], ends = ['pointerup', 'keyup'];
  let held = null, last = e.value, follows = 0;
  // What comes without keys or a press is the page's own, as what a slow server sends for a form that is filled already.
  const follow = () => {
    follows++;
    setTimeout(() => {
      follows--;
      last = e.value;
    });
  };
  for (const each of ['input', ...ends]) addEventListener(each, follow, true);
  const hold = event => {  // before its page hears of it
    if (event.target !== e || held !== null) return;
    held = e.value;
    setTimeout(() => held = null);  // a change alone does not leave it
  };
  for (const each of leaving) root.addEventListener(each, hold, true);
  e.addEventListener('focusout', () => {
    const written = !follows ? last : held === null ? e.value : held;
    for (const each of leaving) root.removeEventListener(each, hold, true);
    for (const each of ['input', ...ends]) removeEventListener(each, follow, true);
    delete e.plimWatched;
    let isSeen = false;
    const look = () => {
      for (const end of ends) removeEventListener(end, look, true);
      if (!isSeen) e.plimLeft = {held: written, now: e.value};
      isSeen = true;
    };
    // Before a press does more than to leave it.
    for (const end of ends) addEventListener(end, look, true);
    setTimeout(look, 100);
  }, {once: true});
  return true;
}

// What such a field held, and what it held when it had been left; nothing before that.
function left() {
  const e = fieldOf(this), it = e && e.plimLeft;
  if (it) delete e.plimLeft;
  return !e || !e.isConnected ? {} : it || null;
}

// The choices of a closed list; nothing for any other element.
function choices() {
  if (kindOf(this) !== 'SELECT' || this.multiple || this.size > 1) return null;
  this.focus();
  return Array.from(this.options).slice(0, 60).map(o => o.text.replace(/\s+/g, ' ').trim());
}

// Whether a text can be typed into it: "no" or "field", or "account" where that is to sign somebody in.
function fieldKind() {
  if (!this.isConnected || !(this.isContentEditable || (this.nodeType === 1 && this.matches('input,textarea')))) return 'no';
  const asks = this.type === 'password' || /username|password|webauthn/.test(this.autocomplete || '');
  return asks || (this.form && this.form.querySelector('input[type=password]')) ? 'account' : 'field';
}

// How many files it takes: "none", "one", where it drops all others, or "all".
function takesFiles() {
  return this.type !== 'file' ? 'none' : this.multiple || this.webkitdirectory ? 'all' : 'one';
}

// What it asks for, when it holds a file of another kind.
function missedKind() {
  const kinds = this.accept.toLowerCase().split(',').map(kind => kind.trim()).filter(kind => kind);
  const fits = file => kinds.some(kind => kind.startsWith('.') ? file.name.toLowerCase().endsWith(kind) :
    kind.endsWith('/*') ? file.type.startsWith(kind.slice(0, -1)) : file.type === kind);
  return kinds.length && !Array.from(this.files).every(fits) ? this.accept : null;
}
