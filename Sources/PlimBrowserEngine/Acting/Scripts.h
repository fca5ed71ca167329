#pragma once

#include <string_view>

#include "PlimBrowserEngine/Acting/PressScript.h"
#include "PlimBrowserEngine/Looking/SignScript.h"

/// What runs in pages to act on an element. Each is a function that has the element as `this`.
namespace PlimBrowserEngine::Scripts {

/// What stands in the way of a press at a point, for the scripts below: `e` is the element, `hit` what lies there.
/// Gives nothing when the press reaches the element.
#define PLIM_COVER \
  PLIM_REACHES     \
  R"(
  const quoted = text => text ? ' "' + text.replace(/\s+/g, ' ').trim().slice(0, 60) + '"' : '';
  const named = x => {
    const ids = (x.getAttribute('aria-labelledby') || '').split(/\s+/).map(id => id && document.getElementById(id));
    const head = x.querySelector('h1,h2,h3,h4,[role=heading]');
    return quoted(x.getAttribute('aria-label') || ids.filter(Boolean).map(i => i.textContent).join(' ') ||
                  (head || x).textContent);
  };
  const blocker = (e, hit) => {
    let top = hit;
    for (let up = hit; up && up !== document.body && !holds(up, e); up = around(up)) top = up;
    const dialog = top.matches('dialog,[role=dialog],[role=alertdialog]') ? top :
      top.querySelector('dialog[open],[role=dialog],[role=alertdialog]');
    if (dialog) return 'the dialog' + named(dialog);
    const over = ['fixed', 'sticky'].includes(getComputedStyle(top).position);
    return (over ? 'the banner' : 'the ' + top.nodeName.toLowerCase() + (top.id ? '#' + top.id : '')) + named(top);
  };
  const asleep = e => {
    const modal = Array.from(document.querySelectorAll('dialog:modal')).pop();
    if (modal && !holds(modal, e)) return 'behind the dialog' + named(modal);
    for (let up = e; up; up = around(up)) if (up.inert) return 'in a part of the page that takes no input now';
    return null;
  };
)"

/// Whether it is, or lies in, a control that takes no press now.
inline constexpr std::string_view isDisabled = R"(function() {
  const e = this.nodeType === 1 ? this : this.parentElement;
  const control = e && e.closest('button,input,select,textarea');
  return !!control && control.matches(':disabled');
})";

/// Brings it into sight, as `sight` says: to the middle ("center"), no further than it must ("nearest"), or not at all
/// ("still"). Answers with its middle in its frame, what keeps a press from it, the width of the frame's view, whether
/// the frame is the page itself, and whether it is out of sight.
inline constexpr std::string_view aim = R"(async function(toPress, sign, sight) {)" PLIM_COVER PLIM_SIGN R"(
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
    return !!hit && ['IFRAME', 'FRAME', 'OBJECT', 'EMBED'].includes(hit.nodeName);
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
  const boxes = () => own().concat(labels()).filter(b => b.width > 0 && b.height > 0).slice(0, 4);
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
})";

/// From now on the element's frame remembers whether the pointer moved over it; `hasHeard` tells.
inline constexpr std::string_view listen = R"(function() {
  window.plimHeard = false;
  for (const kind of ['pointermove', 'mousemove']) {
    addEventListener(kind, () => { window.plimHeard = true }, {capture: true, once: true});
  }
})";
inline constexpr std::string_view hasHeard = "function() { return window.plimHeard }";

/// For the element that holds a frame: where on its own page a point of the frame lies, which it brings into sight.
/// `width`: of the frame's view. The frame may be scaled or zoomed. Answers like `aim`.
inline constexpr std::string_view outward = R"(async function(x, y, width, toPress) {)" PLIM_COVER R"(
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
})";

#undef PLIM_COVER

/// The nearest box around an element that can scroll that way, for the scripts below.
#define PLIM_SCROLLER \
  R"(
  const around = x => x.parentElement || (x.getRootNode().host || null);
  const page = document.scrollingElement || document.documentElement;
  const can = x => {
    const style = getComputedStyle(x), down = ['auto', 'scroll'].includes(style.overflowY),
          across = ['auto', 'scroll'].includes(style.overflowX);
    return (dy && down && x.scrollHeight > x.clientHeight + 1) || (dx && across && x.scrollWidth > x.clientWidth + 1);
  };
  const e = this.nodeType === 9 ? page : this.nodeType === 1 ? this : around(this) || page;
  let box = e;
  while (box !== page && !can(box)) box = around(box) || page;
  const now = () => Math.round(Math.abs(dy ? box.scrollTop : box.scrollLeft));
)"

/// Scrolls nothing: tells where the pointer has to be for the wheel to move that box, and how far it is scrolled.
inline constexpr std::string_view scroller = R"(function(dx, dy) {)" PLIM_SCROLLER R"(
  if (!this.isConnected) return {gone: true};
  const cut = (a, b) => ({left: Math.max(a.left, b.left), top: Math.max(a.top, b.top),
                          right: Math.min(a.right, b.right), bottom: Math.min(a.bottom, b.bottom)});
  const view = {left: 0, top: 0, right: innerWidth, bottom: innerHeight};
  const shown = box === page ? view : cut(view, box.getBoundingClientRect());
  let part = e === page ? view : cut(shown, e.getBoundingClientRect());
  if (part.right - part.left < 1 || part.bottom - part.top < 1) part = shown;
  if (part.right - part.left < 1 || part.bottom - part.top < 1) return {away: true, at: now()};
  return {x: (part.left + part.right) / 2, y: (part.top + part.bottom) / 2, at: now(), width: innerWidth,
          top: window === window.top};
})";

/// After the wheel turned: where that box stands, in words. `before`: how far it was scrolled.
inline constexpr std::string_view scrolled = R"(async function(dx, dy, before) {)" PLIM_SCROLLER R"(
  const most = Math.round(dy ? box.scrollHeight - box.clientHeight : box.scrollWidth - box.clientWidth);
  const ahead = (dy || dx) > 0 ? before < most - 1 : before > 0;
  const until = performance.now() + 200;
  while (ahead && now() === before && performance.now() < until) await new Promise(done => setTimeout(done, 10));
  const at = now(), end = at >= most - 1 ? ', its end' : at <= 0 ? ', its beginning' : '';
  return most <= 0 ? null :
    `${box === page ? 'the page' : 'the box around it'} is scrolled to ${Math.min(at, most)} of ${most} points${end}`;
})";

#undef PLIM_SCROLLER

/// How what has the keyboard takes a text: as a whole ("text"), one sign for each box ("boxes"), by the browser's own
/// hands ("drawn"), as single keys ("keys"), so for the parts of a date ("parts") unless the browser's own field takes
/// all of it ("date"), key by key between the signs that it shows already ("mask"), no more ("away"), or not at all:
/// then the answer says why.
inline constexpr std::string_view takes = R"(function() {
  if (!this.isContentEditable && this.getRootNode().activeElement !== this) return 'away';
  if (['date', 'month', 'week', 'time', 'datetime-local'].includes(this.type)) return 'date';
  if (this.isContentEditable && (this.matches('[role=spinbutton]') || this.querySelector('[role=spinbutton]'))) return 'parts';
  if (this.maxLength === 1) return 'boxes';
  // Sheets leave the keyboard in the field of a cell that is done, unseen, and hear of keys for the next one there.
  if (this.closest('[role=grid],[role=treegrid]') &&
      !this.checkVisibility({opacityProperty: true, visibilityProperty: true})) return 'keys';
  const fields = ['text', 'search', 'email', 'tel', 'url', 'number', 'password', 'textarea'];
  if (this.nodeName === 'INPUT' && fields.includes(this.type)) {
    // Some tell scripts only what was filled in.
    const shown = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').get.call(this);
    if (shown !== this.value || /_[^\p{L}\d]*_/u.test(shown)) return 'mask';
  }
  if (this.isContentEditable || fields.includes(this.type)) return 'text';
  if (this.editContext) return 'drawn';
  if (this.nodeName === 'SELECT') return 'a list has the keyboard; set_value takes one of its choices';
  const controls = ['button', 'link', 'checkbox', 'switch', 'radio', 'tab', 'slider', 'combobox', 'menuitem',
                    'menuitemcheckbox', 'menuitemradio'];
  const control = this.matches('a[href],area,button,summary,input,audio,video') ||
    controls.includes((this.getAttribute('role') || '').trim().split(/\s+/)[0]);
  if (control) return 'a button or another control has the keyboard, which a text would press; click the field first';
  return 'keys';
})";

/// A rest as a hand makes between keys, as long as the page is not busy by itself.
inline constexpr std::string_view rest = R"(function(milliseconds) {
  return new Promise(done => setTimeout(done, milliseconds));
})";

/// After a Return or Tab in a text. Pages put off what they do for the next field, block or cell: the keyboard gets to
/// it late, or the page does not hear of the keys there.
inline constexpr std::string_view settled = R"(function(isSheet) {
  if (isSheet || this.closest('[role=grid],[role=treegrid]')) return new Promise(done => setTimeout(done, 100));
  if (this.getRootNode().activeElement === this) return;
  return new Promise(done => requestIdleCallback(done, {timeout: 1000}));
})";

/// Whether people do not see it: a page that draws its text by itself may show the field once it hears of a key.
inline constexpr std::string_view isUnseen = R"(function() {
  const box = this.getBoundingClientRect();
  if (box.width <= 1 || box.height <= 1) return true;
  const hit = this.getRootNode().elementFromPoint(box.left + box.width / 2, box.top + box.height / 2);
  const label = hit && hit.closest('label');
  return !!hit && !hit.contains(this) && !this.contains(hit) && !(label && label.control === this);
})";

/// Puts a whole date or time into the browser's own field for one, as its outline writes it. False for any other text.
inline constexpr std::string_view putDate = R"(function(text) {
  if (this.disabled || this.readOnly) return false;
  const probe = document.createElement('input');
  probe.type = this.type;
  probe.value = text.trim().replace(/^(\d+-\d+-\d+) /, '$1T').replace(/(?<!\d)\d:\d/, '0$&');
  if (!probe.value) return false;
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(this, probe.value);
  this.dispatchEvent(new Event('input', {bubbles: true, composed: true}));
  this.dispatchEvent(new Event('change', {bubbles: true}));
  return true;
})";

/// Whether keys still go to the page that the element is in. Only its frames may have taken them.
inline constexpr std::string_view hasKeys = R"(function() {
  const at = document.activeElement;
  return document.hasFocus() && !(at && ['IFRAME', 'FRAME', 'OBJECT', 'EMBED'].includes(at.nodeName));
})";

/// Puts a text into an element, for the scripts below. Nothing comes between the look at what has the focus and the
/// text, and the text goes to the element's own document alone. Editors are told as the browser tells them, and a page
/// that cancels takes the text itself.
#define PLIM_PUT \
  R"(
  const isIn = e => {
    const at = e.getRootNode().activeElement;
    return !!at && (at === e || (e.isContentEditable && at.isContentEditable && at.contains(e)));
  };
  const pause = ms => new Promise(done => setTimeout(done, ms));
  const press = (e, type, key, code) =>
    e.dispatchEvent(new KeyboardEvent(type, {key, keyCode: code, which: code, bubbles: true, cancelable: true,
                                             composed: true}));
  const put = (e, text) => {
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
  };
  // One box for each sign of a code: the page goes from one to the next.
  const putEach = async (e, text) => {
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
  };
)"

/// Puts a text in where the caret of the element stands. False when it has lost the focus: then nothing was put in.
inline constexpr std::string_view insert = "function(text) {" PLIM_PUT "return put(this, text) }";
inline constexpr std::string_view insertEach = "async function(text) {" PLIM_PUT "return putEach(this, text) }";

/// Gives an editor of code several lines at once, as a paste does: to each Return it adds blanks of its own. False when
/// the page did not take them so.
inline constexpr std::string_view paste = R"(function(text) {
  const isCode = /mono|courier|consolas|menlo/i.test(getComputedStyle(this).fontFamily) &&
    (this.isContentEditable || this.editContext || this.nodeName === 'TEXTAREA') &&
    this.getAttribute('aria-multiline') !== 'false';  // a terminal runs them one by one
  if (!isCode || this.getRootNode().activeElement !== this) return false;
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  return !this.dispatchEvent(new ClipboardEvent('paste', {clipboardData, bubbles: true, cancelable: true, composed: true}));
})";

/// The element that takes a value for another one, for the scripts below: a label stands for its field, and a group
/// that shows a date in parts for the one it keeps out of sight.
#define PLIM_FIELD \
  R"(
  const fieldOf = it => {
    const e = it.nodeType === 1 ? it : it.parentElement;
    if (!e || e.select || e.isContentEditable || e.tagName === 'SELECT') return e;
    const label = e.closest('label');
    if (label && label.control) return label.control;
    const inner = e.matches('[role=group]') && e.querySelector('[role=spinbutton]') ? e.querySelectorAll('input') : [];
    return inner.length === 1 ? inner[0] : e;
  };
)"

/// The dates, or patterns of dates, that a field for text shows, the best first; nothing for other fields.
inline constexpr std::string_view dates = R"(function() {)" PLIM_FIELD R"(
  const e = fieldOf(this);
  if (!e || !['text', 'tel', 'search'].includes(e.type)) return null;
  const pattern = e.placeholder.match(/[\p{L}\d]+([^\p{L}\d]+)[\p{L}\d]+\1[\p{L}\d]+/u);
  // Some show each part in an element of its own, and keep this field out of sight.
  const group = e.closest('[role=group]'), parts = group ? group.querySelectorAll('[role=spinbutton]') : [];
  let whole = parts.length === 3 ? parts[0] : null;
  while (whole && !whole.contains(parts[2])) whole = whole.parentElement;
  return [pattern ? pattern[0] : e.placeholder, whole ? whole.textContent : '', e.value];
})";

/// Sets a value. Answers with why it cannot be, or else with what the element is to hold now, as `holding` tells it.
inline constexpr std::string_view setValue = R"(async function(value, sign) {)" PLIM_SIGN PLIM_PUT PLIM_FIELD R"(
  if (!this.isConnected || !saysStill(this, sign)) return {gone: true};
  const e = fieldOf(this);
  const tell = () => {
    e.dispatchEvent(new Event('input', {bubbles: true, composed: true}));
    e.dispatchEvent(new Event('change', {bubbles: true}));
  };
  const plain = text => text.replace(/\s+/g, ' ').trim();
  if (e.disabled || e.readOnly) return {no: 'it cannot be changed now'};
  if (e.tagName === 'SELECT') {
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
    const told = {bubbles: true, cancelable: true, composed: true}, clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', value);
    const select = new KeyboardEvent('keydown', {key: 'a', code: 'KeyA', keyCode: 65, which: 65, ctrlKey: true, ...told});
    const isTaken = isIn(e) && value && !e.dispatchEvent(select) &&
      !e.dispatchEvent(new ClipboardEvent('paste', {clipboardData, ...told}));
    return isTaken ? {} : {no: 'its page draws the text by itself; select it and type'};
  }
  if (!e.select && !e.isContentEditable) return {no: 'it takes no value'};
  const select = () => {
    if (!isIn(e)) e.focus();
    if (!isIn(e)) return false;
    if (e.select) e.select(); else getSelection().selectAllChildren(e);
    return true;
  };
  if (!select()) return elsewhere;
  if (e.maxLength === 1 && value.length > 1) return await putEach(e, value) ? {} : elsewhere;
  if (e.isContentEditable) {
    await pause(50);  // editors learn of a selection late
    if (!isIn(e) && !select()) return elsewhere;
  }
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
    e.dispatchEvent(new Event('change', {bubbles: true}));  // as leaving the field would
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
})";

/// What the element holds; nothing when it is gone.
inline constexpr std::string_view holding = R"(function() {)" PLIM_FIELD R"(
  const e = fieldOf(this);
  if (!e || !e.isConnected) return null;
  if (e.tagName === 'SELECT') return e.selectedOptions[0] ? e.selectedOptions[0].text : '';
  return e.value === undefined ? e.innerText : String(e.value);
})";

/// Looks what a field for text holds when it is left, for `left`: many pages change it then. False when it holds
/// nothing, or is watched already.
inline constexpr std::string_view watchLeaving = R"(function() {)" PLIM_FIELD R"(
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
})";

/// What such a field held, and what it held when it had been left; nothing before that.
inline constexpr std::string_view left = R"(function() {)" PLIM_FIELD R"(
  const e = fieldOf(this), it = e && e.plimLeft;
  if (it) delete e.plimLeft;
  return !e || !e.isConnected ? {} : it || null;
})";

/// Selects all that a field for text holds.
inline constexpr std::string_view selectAll = R"(function() {)" PLIM_FIELD R"(
  const e = fieldOf(this);
  if (!e || !e.select) return false;
  e.focus();
  e.select();
  return e.getRootNode().activeElement === e;
})";

/// Whether the page has opened something for the field that was filled: a list, or a panel for a date or time. Many
/// take only what is chosen there.
inline constexpr std::string_view isOpen = R"(async function() {)" PLIM_FIELD R"(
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
})";

#undef PLIM_PUT
#undef PLIM_FIELD

/// How many files it takes: "none", "one", where it drops all others, or "all".
inline constexpr std::string_view takesFiles =
    "function() { return this.type !== 'file' ? 'none' : this.multiple || this.webkitdirectory ? 'all' : 'one' }";

/// What it asks for, when it holds a file of another kind.
inline constexpr std::string_view missedKind = R"(function() {
  const kinds = this.accept.toLowerCase().split(',').map(kind => kind.trim()).filter(kind => kind);
  const fits = file => kinds.some(kind => kind.startsWith('.') ? file.name.toLowerCase().endsWith(kind) :
    kind.endsWith('/*') ? file.type.startsWith(kind.slice(0, -1)) : file.type === kind);
  return kinds.length && !Array.from(this.files).every(fits) ? this.accept : null;
})";

/// Whether a text can be typed into it: "no" or "field", or "account" where that is to sign somebody in.
inline constexpr std::string_view fieldKind = R"(function() {
  if (!this.isConnected || !(this.isContentEditable || (this.nodeType === 1 && this.matches('input,textarea')))) return 'no';
  const asks = this.type === 'password' || /username|password|webauthn/.test(this.autocomplete || '');
  return asks || (this.form && this.form.querySelector('input[type=password]')) ? 'account' : 'field';
})";

/// Before a Return chooses from the list of a field: ends once the list shows what the field holds. Pages look for that
/// a moment after the last key, and ask their server. `typed`: just now, so that a list may still open.
inline constexpr std::string_view offers = R"(async function(typed) {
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
})";

/// Whether it has to be held for a moment before it follows the pointer, as a page may want. What the browser itself
/// drags does not.
inline constexpr std::string_view isHeld = R"(function() {
  const e = this.nodeType === 1 ? this : this.parentElement;
  return !!e && !e.closest('[draggable=true],[role=slider],input');
})";

/// Ends once the page has drawn what came last; one that draws nothing is not waited for.
inline constexpr std::string_view drawn = R"(function() {
  return new Promise(done => {
    requestAnimationFrame(() => setTimeout(done));
    setTimeout(done, 100);
  });
})";

/// The choices of a closed list; nothing for any other element.
inline constexpr std::string_view choices = R"(function() {
  if (this.tagName !== 'SELECT' || this.multiple || this.size > 1) return null;
  this.focus();
  return Array.from(this.options).slice(0, 60).map(o => o.text.replace(/\s+/g, ' ').trim());
})";

}  // namespace PlimBrowserEngine::Scripts
