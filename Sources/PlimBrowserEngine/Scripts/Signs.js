// What an element says now, in its page: the same as `PageSigns` takes from a snapshot.
function signOf(e, sign) {
  const wordsIn = text => (text || '')
    .split(/[\t-\r \u0085\u00a0\u1680\u2000-\u200a\u2028\u2029\u202f\u205f\u3000]+/).filter(word => word);
  const numberOf = word => {
    let number = 0x811c9dc5;
    for (let i = 0; i < word.length; i++) number = Math.imul(number ^ word.charCodeAt(i), 0x01000193);
    return number >>> 0;
  };
  const silents = ['SCRIPT', 'STYLE', 'TEMPLATE', 'NOSCRIPT', 'INPUT', 'TEXTAREA', 'SELECT'];
  const silent = x => silents.includes(kindOf(x)) || (x.getAttribute('contenteditable') ?? 'false') !== 'false';
  const inside = x => x.shadowRoot ? x.shadowRoot.childNodes :
    kindOf(x) === 'SLOT' && x.assignedNodes().length ? x.assignedNodes() : x.childNodes;
  const gather = (x, most, words = []) => {
    if (words.length >= most) return words;
    if (x.nodeType === 3) {
      words.push(...wordsIn(x.data));
    } else if (x.nodeType === 1) {
      for (const said of ['aria-label', 'alt']) words.push(...wordsIn(x.getAttribute(said)));
      for (const child of inside(x)) if (child.nodeType === 3 || (child.nodeType === 1 && !silent(child))) gather(child, most, words);
    }
    return words;
  };
  const called = () => {
    const most = 12;
    if (sign.by === 'text') return gather(e, most);
    if (e.nodeType !== 1) return [];
    const ids = wordsIn(e.getAttribute('aria-labelledby')).map(id => e.getRootNode().getElementById(id));
    const contents = () => sign.by === 'contents' && e.getAttribute('aria-haspopup') !== 'listbox' ? gather(e, most) : [];
    const label = () => e.labels && e.labels[0] ? gather(e.labels[0], most) : [];
    const said = key => () => wordsIn(e.getAttribute(key));
    let words = [];
    for (const id of ids) if (id) gather(id, most, words);
    for (const next of [said('aria-label'), label, contents, said('alt'), said('title'), said('placeholder')]) {
      if (!words.length) words = next();
    }
    return words;
  };
  let name = 0;
  for (const word of called().slice(0, 12)) {
    if (sign.counts || !/[0-9]/.test(word)) name = Math.imul(name, 31) + numberOf(word) >>> 0;
  }
  if (!sign.row.length) return {name, row: []};
  let row = e;
  for (let i = 0; row && i < sign.up; i++) {
    row = row.assignedSlot || row.parentNode;
    if (row && row.host && row.nodeType === 11) row = row.host;
  }
  const isCell = x => x.nodeType === 1 && (['TD', 'TH'].includes(kindOf(x)) ||
    ['cell', 'gridcell', 'rowheader', 'columnheader'].includes(x.getAttribute('role')));
  const all = new Set();
  const take = (x, column) => {
    let last = 0;
    for (const number of gather(x, 300).map(numberOf)) {
      for (const each of [number, Math.imul(last, 31) + number]) all.add((each ^ Math.imul(column, 0x9e3779b1)) >>> 0);
      last = number;
    }
  };
  if (row) take(row, 0);
  (row ? Array.from(inside(row)).filter(isCell) : []).forEach((cell, i) => take(cell, i + 1));
  return {name, row: sign.row.filter(word => all.has(word))};
}

// Whether it means the same as when it was found; without a sign it does.
function saysStill(e, sign) {
  if (!sign) return true;
  const now = signOf(e, sign);
  return now.name === sign.name && now.row.length === sign.row.length;
}

// The same for one that was found; nothing when its page has it no more.
function signNow(sign) {
  return this.isConnected ? signOf(this, sign) : null;
}
