// Has the lists of a page open within it, where pictures of the page show them.
function openLists() {
  const sheet = new CSSStyleSheet(), lists = 'select:not([multiple],[size],#plim-turn)';
  sheet.replaceSync(`${lists}, ${lists}::picker(select) { appearance: base-select !important }`);
  document.adoptedStyleSheets.push(sheet);
}

function closeLists() {
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter(
    sheet => !sheet.cssRules.length || !sheet.cssRules[0].cssText.includes('#plim-turn'));
}

// What the field holds, when it takes a password: also one that shows it now.
function heldPassword(was) {
  const says = [this.autocomplete, this.name, this.id].join(' ');
  return was || this.type === 'password' || /passw/i.test(says) ? String(this.value ?? '') : null;
}
