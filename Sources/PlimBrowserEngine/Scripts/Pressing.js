// What people call it, in quotation marks.
function titled(x) {
  const ids = (x.getAttribute('aria-labelledby') || '').split(/\s+/).map(id => id && document.getElementById(id));
  const head = x.querySelector('h1,h2,h3,h4,[role=heading]');
  const text = x.getAttribute('aria-label') || ids.filter(Boolean).map(i => i.textContent).join(' ') ||
    (head || x).textContent;
  return text ? ' "' + text.replace(/\s+/g, ' ').trim().slice(0, 60) + '"' : '';
}

// What lies over it there.
function blocker(e, hit) {
  let top = hit;
  for (let up = hit; up && up !== document.body && !holds(up, e); up = around(up)) top = up;
  const dialog = top.matches('dialog,[role=dialog],[role=alertdialog]') ? top :
    top.querySelector('dialog[open],[role=dialog],[role=alertdialog]');
  if (dialog) return 'the dialog' + titled(dialog);
  const over = ['fixed', 'sticky'].includes(getComputedStyle(top).position);
  return (over ? 'the banner' : 'the ' + top.nodeName.toLowerCase() + (top.id ? '#' + top.id : '')) + titled(top);
}

// Why all of it takes no press now.
function asleep(e) {
  let up = e;
  while (up && !up.inert) up = around(up);
  const kinds = up ? 'dialog,[role=dialog],[role=alertdialog]' : 'dialog:modal';
  const dialog = Array.from(document.querySelectorAll(kinds)).filter(it => it.checkVisibility()).pop();
  if (dialog && !holds(dialog, e)) return 'behind the dialog' + titled(dialog);
  return up ? 'in a part of the page that takes no input now' : null;
}

// Whether it is, or lies in, a control that takes no press now.
function isDisabled() {
  const e = this.nodeType === 1 ? this : this.parentElement;
  const control = e && e.closest('button,input,select,textarea');
  return !!control && control.matches(':disabled');
}

// Brings it into sight, as `sight` says: to the middle ("center"), no further than it must ("nearest"), or not at all
// ("still"). Answers with its middle in its frame, what keeps a press from it, the width of the frame's view, whether
// the frame is the page itself, and whether it is out of sight.
async function aim(toPress, sign, sight) {
  if (!this.isConnected || !saysStill(this, sign)) return {gone: true};
  // Whoever took the pointer would get the press wherever it is aimed, until somebody presses Escape.
  const taker = page => {
    try {
      if (page.document.pointerLockElement) return page.document;
    } catch {}  // of another site
    return Array.from({length: page.length}, (_, number) => taker(page[number])).find(each => each);
  };
  const took = taker(top);
  if (took) await new Promise(done => {
    took.addEventListener('pointerlockchange', done, {once: true});
    took.exitPointerLock();
    setTimeout(done, 300);
  });
  const whole = {width: innerWidth, top: window === window.top};
  // Whether another page is shown there.
  const isFrame = hit => {
    while (hit && hit.shadowRoot) {
      const inner = hit.shadowRoot.elementFromPoint(found.at.x, found.at.y);
      if (!inner || inner === hit) break;
      hit = inner;
    }
    return !!hit && ['IFRAME', 'FRAME', 'OBJECT', 'EMBED'].includes(kindOf(hit));
  };
  let found = null;
  if (this.nodeType === 9) {
    found = {at: {x: innerWidth / 2, y: innerHeight / 2}};
    return {...found.at, isFrame: isFrame(this.elementFromPoint(found.at.x, found.at.y)), ...whole};
  }
  const e = elementOf(this);
  const own = () => {
    if (this.nodeType === 1) return Array.from(this.getClientRects());
    const range = document.createRange();
    range.selectNodeContents(this);
    return Array.from(range.getClientRects());
  };
  // A label stands in for the box that its page has hidden under it.
  const labels = () => Array.from(e.labels || []).flatMap(label => Array.from(label.getClientRects()));
  // An editor draws an empty line for a text that takes no place.
  const line = () => {
    const its = this.nodeType === 3 && e.closest('[contenteditable],pre');
    return its ? Array.from(its.getClientRects()) : [];
  };
  const boxes = () => {
    const all = own().concat(labels()).filter(b => b.width > 0 && b.height > 0);
    return (all.length ? all : line().filter(b => b.width > 0 && b.height > 0)).slice(0, 4);
  };
  // The middle of it, or else another place that nothing lies over.
  const place = () => {
    let over = null;
    for (const b of boxes()) {
      const left = Math.max(b.left, 0), up = Math.max(b.top, 0);
      const width = Math.min(b.right, innerWidth) - left, height = Math.min(b.bottom, innerHeight) - up;
      for (const [across, down] of [[.5, .5], [.2, .5], [.8, .5], [.5, .2], [.5, .8]]) {
        const at = {x: left + width * across, y: up + height * down};
        const hit = this.getRootNode().elementFromPoint(at.x, at.y);
        if (hit && reaches(e, hit)) return {at, hit};
        over = over || {at, hit, blocked: true};
      }
    }
    return over;
  };
  const box = boxes()[0];
  if (!box) return {hidden: true};
  const sleeps = toPress && asleep(e);
  if (sleeps) return {sleeps};
  const inside = box.top >= 0 && box.left >= 0 && box.bottom <= innerHeight && box.right <= innerWidth;
  if (inside || sight === 'still') found = place();
  for (const way of {still: [], nearest: ['nearest', 'center']}[sight] || ['center']) {
    if (found && !found.blocked) break;
    const from = e.getBoundingClientRect().top;
    e.scrollIntoView({block: way, inline: way, behavior: 'instant'});
    // Long lists use their rows again for what comes into sight.
    if (e.getBoundingClientRect().top !== from) await new Promise(done => {
      requestAnimationFrame(() => requestAnimationFrame(done));
      setTimeout(done, 300);
    });
    if (!this.isConnected || !saysStill(this, sign)) return {gone: true};
    found = place();
  }
  const cover = !toPress || !found.blocked ? null : !found.hit ? 'the edge of its page' :
    holds(found.hit, e) ? 'through' : blocker(e, found.hit);
  const isCut = up => {
    const box = up.getBoundingClientRect();
    return getComputedStyle(up).overflow !== 'visible' && up !== document.body &&
      (found.at.x < box.left || found.at.x > box.right || found.at.y < box.top || found.at.y > box.bottom);
  };
  let isAway = !found.hit;
  for (let up = around(e); up && !isAway; up = around(up)) isAway = isCut(up);
  return {...found.at, cover, isCovered: !!found.blocked, isAway, isFrame: isFrame(found.hit), ...whole};
}

// For the element that holds a frame: where on its own page a point of the frame lies, which it brings into sight.
// `width`: of the frame's view. The frame may be scaled or zoomed. Answers like `aim`.
async function outward(x, y, width, toPress) {
  const place = () => {
    const box = this.getBoundingClientRect(), style = getComputedStyle(this);
    const side = (...names) => names.reduce((all, name) => all + (parseFloat(style[name]) || 0), 0);
    const left = side('borderLeftWidth', 'paddingLeft'), up = side('borderTopWidth', 'paddingTop');
    const by = box.width / (width + left + side('borderRightWidth', 'paddingRight'));
    return {x: box.left + by * (left + x), y: box.top + by * (up + y)};
  };
  let at = place(), moved = false;
  for (let up = around(this); up; up = around(up)) {
    const box = up === document.scrollingElement ? {left: 0, top: 0, right: innerWidth, bottom: innerHeight} :
      up.getBoundingClientRect();
    const off = (at, from, to) => at < from || at >= to ? at - (from + to) / 2 : 0;
    const left = off(at.x, box.left, box.right), top = off(at.y, box.top, box.bottom);
    if (!left && !top) continue;
    up.scrollBy({left, top, behavior: 'instant'});
    moved = true;
    at = place();
  }
  // The browser finds frames by what it has drawn.
  if (moved) await new Promise(done => {
    requestAnimationFrame(() => requestAnimationFrame(() => requestAnimationFrame(done)));
    setTimeout(done, 300);
  });
  const hit = this.getRootNode().elementFromPoint(at.x, at.y), whole = {width: innerWidth, top: window === window.top};
  const sleeps = toPress && asleep(this);
  if (sleeps) return {sleeps};
  const cover = !toPress || hit === this ? null : !hit ? 'the edge of its page' : blocker(this, hit);
  return {...at, cover, ...whole};
}

// From now on the element's frame remembers whether the pointer moved over it; `heardPointer` tells.
function hearPointer() {
  window.plimHeard = false;
  for (const kind of ['pointermove', 'mousemove']) {
    addEventListener(kind, () => { window.plimHeard = true }, {capture: true, once: true});
  }
}

function heardPointer() {
  return window.plimHeard;
}

// The place for things right below the element, where it is the head of a column with nothing in it; else nothing.
// Answers like `aim`.
function emptyBelow() {
  const e = elementOf(this), own = e.getBoundingClientRect();
  for (let up = e; up && up !== document.body; up = around(up)) {
    const next = up.nextElementSibling, box = next && next.getBoundingClientRect();
    if (!next || box.top < own.bottom - 1) continue;
    if (box.left > own.left || box.right < own.right || next.firstElementChild || next.textContent.trim()) return null;
    return {x: box.left + box.width / 2, y: box.top + box.height / 2, width: innerWidth, top: window === window.top};
  }
  return null;
}

// Whether it has to be held for a moment before it follows the pointer, as a page may want. What the browser itself
// drags does not.
function isHeld() {
  const e = this.nodeType === 1 ? this : this.parentElement;
  return !!e && !e.closest('[draggable=true],[role=slider],input');
}
