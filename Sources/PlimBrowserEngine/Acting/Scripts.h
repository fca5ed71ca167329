#pragma once

#include <string_view>

/// What runs in pages to act on an element. Each is a function that has the element as `this`.
namespace PlimBrowserEngine::Scripts {

/// Brings it into sight. Answers with its middle in its frame, what covers it, and whether the frame is the page
/// itself.
inline constexpr std::string_view aim = R"(function(toPress) {
  if (!this.isConnected) return {gone: true};
  if (this.nodeType === 9) return {x: innerWidth / 2, y: innerHeight / 2, top: window === window.top, left: 0, up: 0};
  const e = this.nodeType === 1 ? this : this.parentElement || this.getRootNode().host;
  const boxes = () => {
    if (this.nodeType === 1) return Array.from(this.getClientRects());
    const range = document.createRange();
    range.selectNodeContents(this);
    return Array.from(range.getClientRects());
  };
  const first = () => boxes().find(b => b.width > 0 && b.height > 0);
  const middle = b => ({
    x: (Math.max(b.left, 0) + Math.min(b.right, innerWidth)) / 2,
    y: (Math.max(b.top, 0) + Math.min(b.bottom, innerHeight)) / 2});
  const cover = at => {
    const hit = this.getRootNode().elementFromPoint(at.x, at.y);
    if (!hit) return 'the edge of its page';
    if (e.contains(hit) || hit.contains(e) || (hit.shadowRoot && hit.shadowRoot.contains(e))) return null;
    const label = hit.closest('label');
    if (label && (label.control === e || label.contains(e))) return null;
    return hit.nodeName.toLowerCase() + (hit.id ? '#' + hit.id : '');
  };
  let box = first();
  if (!box) return {hidden: true};
  let at = middle(box);
  const inside = box.top >= 0 && box.left >= 0 && box.bottom <= innerHeight && box.right <= innerWidth;
  let over = inside ? cover(at) : 'more';
  if (over) {
    e.scrollIntoView({block: 'center', inline: 'center', behavior: 'instant'});
    box = first() || box;
    at = middle(box);
    over = cover(at);
  }
  const bounds = this.nodeType === 1 ? this.getClientRects()[0] : box;
  return {x: at.x, y: at.y, cover: toPress ? over : null, top: window === window.top, left: bounds.left,
          up: bounds.top};
})";

/// Whether it takes a text only as keys, as fields of a date do.
inline constexpr std::string_view takesKeys = R"(function() {
  return ['date', 'month', 'week', 'time', 'datetime-local'].includes(this.type);
})";

/// Makes ready for a new value. Answers with what is left to do: "type" it, nothing ("done"), or why it cannot be.
inline constexpr std::string_view setValue = R"(function(value) {
  if (!this.isConnected) return {gone: true};
  const e = this.nodeType === 1 ? this : this.parentElement;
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
    return {done: true};
  }
  if (e.type === 'checkbox' || e.type === 'radio') {
    const on = ['on', '1', 'true', 'yes'].includes(value.toLowerCase());
    if (!on && !['off', '0', 'false', 'no'].includes(value.toLowerCase())) return {no: 'it takes on or off'};
    if (e.checked !== on) e.click();
    return e.checked === on ? {done: true} : {no: 'it stayed as it was'};
  }
  if (e.type === 'file') return {no: 'attach_file gives it a file'};
  e.focus();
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
    tell();
    return {done: true};
  }
  if (e.select) {
    e.select();
    return {type: true, empty: e.value === ''};
  }
  if (!e.isContentEditable) return {no: 'it takes no value'};
  getSelection().selectAllChildren(e);
  return {type: true, empty: e.textContent === ''};
})";

/// Tells the page that the value is complete, as leaving the field would.
inline constexpr std::string_view changed = R"(function() {
  if (this.value !== undefined) this.dispatchEvent(new Event('change', {bubbles: true}));
})";

/// The choices of a closed list; nothing for any other element.
inline constexpr std::string_view choices = R"(function() {
  if (this.tagName !== 'SELECT' || this.multiple || this.size > 1) return null;
  this.focus();
  return Array.from(this.options).slice(0, 60).map(o => o.text.replace(/\s+/g, ' ').trim());
})";

}  // namespace PlimBrowserEngine::Scripts
