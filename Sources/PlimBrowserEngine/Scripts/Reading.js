// An element with its attributes, as a snapshot of it alone would have it.
function portrait() {
  const e = this, label = e.labels && e.labels[0], most = 4000;
  const caption = label => {
    const copy = label.cloneNode(true);
    copy.querySelectorAll('select,input,textarea,style,script').forEach(it => it.remove());
    return copy.textContent.slice(0, 400);
  };
  // Of a long text what stands around the caret.
  const near = editor => {
    const text = editor.innerText, at = getSelection();
    if (text.length <= most || !at.rangeCount) return text.slice(0, most);
    const before = document.createRange();
    before.setStart(editor, 0);
    before.setEnd(at.focusNode, at.focusOffset);
    const from = Math.max(0, before.toString().length - most * 3 / 4);
    return text.slice(from, from + most);
  };
  const all = Array.from(e.attributes || [], a => [a.name, a.value]);
  if (label && !e.getAttribute('aria-label')) all.push(['aria-label', caption(label)]);
  const secret = e.type === 'password' || getComputedStyle(e.nodeType === 1 ? e : e.parentElement || document.body).webkitTextSecurity !== 'none';
  const value = e.value === undefined ? null : String(e.value);
  // As the outline has it for a box that a page keeps out of sight.
  const said = e.getClientRects && !e.offsetWidth && !e.offsetHeight && e.getAttribute('aria-checked');
  return {name: kindOf(e), attributes: all, checked: said ? said === 'true' : !!e.checked, secret,
          value: secret && value ? '\u2022'.repeat(value.length) : value,
          text: e.isContentEditable ? near(e) : (kindOf(e) === 'SELECT' && e.selectedOptions[0] || e).textContent.slice(0, most)};
}

// What a field holds that agents can write in; nothing for others.
function wholeText() {
  if (this.readOnly || this.type === 'password') return null;
  if (this.isContentEditable) return this.innerText;
  return ['INPUT', 'TEXTAREA'].includes(kindOf(this)) ? String(this.value) : null;
}

// What is selected, between the text before and behind it.
function selected() {
  const near = 400, from = this.selectionStart, to = this.selectionEnd;
  if (typeof from === 'number') {
    return [this.value.slice(0, from).slice(-near), this.value.slice(from, to), this.value.slice(to).slice(0, near)];
  }
  const all = getSelection();
  if (!all.rangeCount || all.isCollapsed) return null;
  const its = all.getRangeAt(0), text = node => node.nodeType === 3 ? node.data : '';
  return [text(its.startContainer).slice(0, its.startOffset).slice(-near), all.toString(),
          text(its.endContainer).slice(its.endOffset).slice(0, near)];
}

// How many lines a text in it can have, two for any number; none where it takes no text.
function linesTaken() {
  if (this.isContentEditable || kindOf(this) === 'TEXTAREA') return 2;
  const buttons = ['button', 'submit', 'checkbox', 'radio', 'image', 'reset', 'file'];
  return kindOf(this) === 'INPUT' && 'selectionStart' in this && !buttons.includes(this.type) ? 1 : 0;
}

// What has the keyboard, as `FocusedInput` reads it.
function focusedInput() {
  if (this.type === 'password') return 'password ' + this.value.length;
  if (this.isContentEditable || this.type === 'textarea') return 'text';
  const types = ['text', 'search', 'email', 'tel', 'url', 'number'];
  return types.includes(this.type) ? 'text ' + this.value.length : 'other';
}

// Whether a text that is typed now would be all that the field holds; nothing for what takes no text.
function isEmptyText() {
  if (this.isContentEditable) {
    const held = this.innerText.trim();
    return !held || this.ownerDocument.getSelection().toString().trim() === held;
  }
  const types = ['text', 'search', 'email', 'tel', 'url', 'number', 'password', 'textarea'];
  if (!types.includes(this.type)) return null;
  // Fields for numbers and addresses tell no selection.
  return this.value.length <= (this.selectionEnd || 0) - (this.selectionStart || 0);
}
