function isIn(e) {
  const at = e.getRootNode().activeElement;
  return !!at && (at === e || (e.isContentEditable && at.isContentEditable && at.contains(e)));
}

function pause(milliseconds) {
  return new Promise(done => setTimeout(done, milliseconds));
}

function press(e, type, key, code) {
  return e.dispatchEvent(new KeyboardEvent(type, {key, keyCode: code, which: code, bubbles: true, cancelable: true,
                                                  composed: true}));
}

// Tells the page that an element changed. Some pages have an `Event` of their own.
function notify(e, type) {
  const Event = Object.getPrototypeOf(UIEvent);
  e.dispatchEvent(new Event(type, {bubbles: true, composed: type === 'input'}));
}

// Puts a text into an element. Nothing comes between the look at what has the focus and the text, and the text goes to
// the element's own document alone. Editors are told as the browser tells them, and a page that cancels takes the text
// itself.
function put(e, text) {
  if (!isIn(e)) return false;
  const at = e.isContentEditable && e.getRootNode().getSelection();
  const targetRanges = at && at.rangeCount ? [new StaticRange(at.getRangeAt(0))] : [];
  const told = {bubbles: true, cancelable: true, composed: true, data: text || null, targetRanges,
                inputType: text ? 'insertText' : 'deleteContentBackward'};
  if (!text && e.isContentEditable && !press(e, 'keydown', 'Backspace', 8)) return true;
  if (!e.dispatchEvent(new InputEvent('beforeinput', told))) return true;
  if (text && window.TextEvent) {
    const old = document.createEvent('TextEvent');
    old.initTextEvent('textInput', true, true, window, text);
    if (!e.dispatchEvent(old)) return true;
  }
  if (!isIn(e)) return false;
  document.execCommand(text ? 'insertText' : 'delete', false, text);
  return true;
}

// One box for each sign of a code: the page goes from one to the next.
async function putEach(e, text) {
  let now = e;
  const follow = event => { if (event.target.matches('input')) now = event.target };
  const root = e.getRootNode();
  root.addEventListener('focusin', follow, true);
  try {
    for (const sign of text) {
      const box = now;
      if (!isIn(box)) box.focus();
      press(box, 'keydown', sign, sign.toUpperCase().charCodeAt(0));
      if (!put(box, sign)) return false;
      press(box, 'keyup', sign, sign.toUpperCase().charCodeAt(0));
      for (let i = 0; i < 10 && now === box; i++) await pause(3);
    }
  } finally {
    root.removeEventListener('focusin', follow, true);
  }
  return true;
}

// Whether it is an editor of plain lines that reads late what was put into its page, and drops it with the next key.
function isLined(e) {
  const isLine = it => kindOf(it) === 'PRE' || !!it.querySelector(':scope > pre');
  return e.isContentEditable && !!e.firstElementChild && Array.from(e.children).every(isLine);
}

// Whether the page took a paste, which it hears of as from the browser.
function takesPaste(e, text) {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  return !e.dispatchEvent(new ClipboardEvent('paste', {clipboardData, bubbles: true, cancelable: true, composed: true}));
}

// How what has the keyboard takes a text: as a whole ("text"), the same by a paste ("lines"), one sign for each box
// ("boxes"), by the browser's own hands ("drawn"), as single keys ("keys"), so for the parts of a date ("parts") unless
// the browser's own field takes all of it ("date"), key by key between the signs that it shows already ("mask"), no more
// ("away"), or not at all: then the answer says why.
function takes() {
  if (!this.isContentEditable && this.getRootNode().activeElement !== this) return 'away';
  if (['date', 'month', 'week', 'time', 'datetime-local'].includes(this.type)) return 'date';
  if (this.isContentEditable && (this.matches('[role=spinbutton]') || this.querySelector('[role=spinbutton]'))) return 'parts';
  if (this.maxLength === 1) return 'boxes';
  // Sheets leave the keyboard in the field of a cell that is done, unseen, and hear of keys for the next one there.
  if (this.closest('[role=grid],[role=treegrid]') &&
      !this.checkVisibility({opacityProperty: true, visibilityProperty: true})) return 'keys';
  const fields = ['text', 'search', 'email', 'tel', 'url', 'number', 'password', 'textarea'];
  if (kindOf(this) === 'INPUT' && fields.includes(this.type)) {
    // Some tell scripts only what was filled in.
    const shown = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').get.call(this);
    if (shown !== this.value || /_[^\p{L}\d]*_/u.test(shown)) return 'mask';
  }
  if (isLined(this)) return 'lines';
  if (this.isContentEditable || fields.includes(this.type)) return 'text';
  if (this.editContext) return 'drawn';
  if (kindOf(this) === 'SELECT') return 'a list has the keyboard; set_value takes one of its choices';
  const controls = ['button', 'link', 'checkbox', 'switch', 'radio', 'tab', 'slider', 'combobox', 'menuitem',
                    'menuitemcheckbox', 'menuitemradio'];
  const control = this.matches('a[href],area,button,summary,input,audio,video') ||
    controls.includes((this.getAttribute('role') || '').trim().split(/\s+/)[0]);
  if (control) return 'a button or another control has the keyboard, which a text would press; click the field first';
  return 'keys';
}

// Whether keys still go to the page that the element is in. Only its frames may have taken them.
function hasKeys() {
  const at = document.activeElement;
  return document.hasFocus() && !(at && ['IFRAME', 'FRAME', 'OBJECT', 'EMBED'].includes(kindOf(at)));
}

// Whether people do not see it: a page that draws its text by itself may show the field once it hears of a key.
function isUnseen() {
  const box = this.getBoundingClientRect();
  if (box.width <= 1 || box.height <= 1) return true;
  const hit = this.getRootNode().elementFromPoint(box.left + box.width / 2, box.top + box.height / 2);
  const label = hit && hit.closest('label');
  return !!hit && !hit.contains(this) && !this.contains(hit) && !(label && label.control === this);
}

// Puts a text in where the caret of the element stands. False when it has lost the focus: then nothing was put in. Some
// editors draw what they hold a moment later, and would take what comes next for another place.
async function insert(text) {
  const isPut = put(this, text);
  if (this.isContentEditable) await drawn();
  return isPut;
}

async function insertEach(text) {
  return putEach(this, text);
}

// Gives a field several lines at once, as a paste does: to each Return many editors add something of their own, as blanks
// or the mark of a list. Answers how often Return is still to be pressed at the end, as that may send the text. Nothing for
// a field of one line, one that the lines would leave, and one with blocks of its own.
function paste(text) {
  const isCode = isLined(this) || (/mono|courier|consolas|menlo/i.test(getComputedStyle(this).fontFamily) &&
    (this.isContentEditable || this.editContext || kindOf(this) === 'TEXTAREA'));
  const isPlain = kindOf(this) === 'TEXTAREA' && !text.includes('\t');
  const runsEach = this.getAttribute('aria-multiline') === 'false';  // as a terminal does
  const lines = isCode && /\n[ \t]/.test(text) ? text : text.replace(/\n+$/, '');
  const takes = (isCode || isPlain) && !runsEach && (lines.includes('\n') || (isLined(this) && lines));
  if (!takes || this.getRootNode().activeElement !== this) return null;
  // What the page leaves to the browser, that does for no script.
  const isDone = takesPaste(this, lines) || (!this.editContext && put(this, lines));
  return isDone ? text.length - lines.length : null;
}

// Puts a whole date or time into the browser's own field for one, as its outline writes it. False for any other text.
function putDate(text) {
  if (this.disabled || this.readOnly) return false;
  const probe = document.createElement('input');
  probe.type = this.type;
  probe.value = text.trim().replace(/^(\d+-\d+-\d+) /, '$1T').replace(/(?<!\d)\d:\d/, '0$&');
  if (!probe.value) return false;
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(this, probe.value);
  notify(this, 'input');
  notify(this, 'change');
  return true;
}

// A rest as a hand makes between keys, as long as the page is not busy by itself.
function rest(milliseconds) {
  return pause(milliseconds);
}

// After a Return or Tab in a text. Pages put off what they do for the next field, block or cell: the keyboard gets to
// it late, or the page does not hear of the keys there.
function settled(isSheet) {
  if (isSheet || this.closest('[role=grid],[role=treegrid]')) return new Promise(done => setTimeout(done, 100));
  if (this.getRootNode().activeElement === this) return this.isContentEditable ? drawn() : null;
  return new Promise(done => requestIdleCallback(done, {timeout: 1000}));
}

// Before a Return chooses from the list of a field: ends once the list shows what the field holds. Pages look for that
// a moment after the last key, and ask their server. `typed`: just now, so that a list may still open.
async function offers(typed) {
  if (this.nodeType !== 1 || !this.matches('input[role=combobox],input[aria-autocomplete=list]')) return;
  const named = key => {
    const id = (this.getAttribute(key) || '').trim().split(/\s+/)[0];
    return id ? this.getRootNode().getElementById(id) : null;
  };
  const plain = text => text.toLowerCase().replace(/\s+/g, ' ').trim();
  const first = () => {
    const list = named('aria-controls') || named('aria-owns');
    const it = named('aria-activedescendant') || (list && list.querySelector('[role=option]'));
    return it ? plain((it.getAttribute('aria-label') || '') + ' ' + it.textContent) : '';
  };
  const isOpen = () => {
    const said = this.getAttribute('aria-expanded');  // a field within its list does not say so
    return said ? said === 'true' : !!(named('aria-controls') || named('aria-owns'));
  };
  const longest = 1500, opening = typed ? 400 : 0, begin = performance.now();
  for (let past = 0; past < longest; past = performance.now() - begin) {
    if (first().includes(plain(this.value))) return;
    if (!isOpen() && past >= opening) return;
    await new Promise(done => setTimeout(done, 30));
  }
}
