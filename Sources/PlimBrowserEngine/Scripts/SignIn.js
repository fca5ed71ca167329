// Whether a password can be typed, whether the field or its form says that what it holds is wrong, and what the page
// warns of.
function signInForms() {
  const shown = e => {
    const box = e.getBoundingClientRect(), style = getComputedStyle(e);
    return box.width > 0 && box.height > 0 && style.visibility !== 'hidden' && style.display !== 'none';
  };
  const fields = Array.from(document.querySelectorAll('input[type=password]')).filter(shown);
  const bad = e => e.getAttribute('aria-invalid') === 'true';
  return {password: fields.length > 0,
          invalid: fields.some(f => bad(f) || (f.form && Array.from(f.form.querySelectorAll('input')).some(bad))),
          alerts: Array.from(document.querySelectorAll('[role=alert],[aria-live=assertive]')).filter(shown)
            .map(e => (e.innerText || '').trim().slice(0, 200)).filter(Boolean).slice(0, 10)};
}

// The field for the account that a password belongs to.
function accountBefore(password) {
  const fields = [...(password.form ? password.form.elements : password.getRootNode().querySelectorAll('input'))];
  return fields.slice(0, fields.indexOf(password)).reverse().find(
    it => ['text', 'email', 'tel'].includes(it.type) && it.checkVisibility());
}

// Focuses the password field it is called on. While the account before it is still empty, nothing is asked for the
// password alone: then the account has the focus, unless another field has it.
function passwordOrAccount() {
  const page = this.getRootNode(), account = accountBefore(this);
  const open = account && !account.value && !account.readOnly && !account.disabled;
  if (!open) this.focus();
  else if (!page.activeElement || page.activeElement == document.body) account.focus();
  return !open;
}

// For the password field that has the focus: whether that account stands beside it. One that can be replaced gets the
// focus.
function accountBeside(wanted) {
  if (this.type !== 'password') return 'fits';
  const account = accountBefore(this);
  const plain = text => text.trim().toLowerCase();
  if (!account || plain(account.value) === plain(wanted)) return 'fits';
  if (account.readOnly || account.disabled) return account.value ? 'fixed' : 'fits';
  account.focus();
  return 'other';
}

// The boxes of a code that has one for each digit; else the field itself. The browser does not fill them again when
// the page is loaded anew.
function boxesOfCode(at) {
  const isCode = this.maxLength === 1;
  const all = isCode ? [...(this.form || this.getRootNode()).querySelectorAll('input')] : [this];
  const field = all.filter(it => !isCode || it.maxLength === 1)[at];
  if (field && 'autocomplete' in field && field.type !== 'password') field.autocomplete = 'off';
  return field || null;
}
