// Its name in capitals, however the page is written.
function kindOf(x) {
  return x.nodeName.toUpperCase();
}

function around(x) {
  return x.parentElement || (x.getRootNode().host || null);
}

function holds(x, inner) {
  for (; inner; inner = around(inner)) if (inner === x) return true;
  return false;
}

function elementOf(it) {
  return it.nodeType === 1 ? it : around(it) || it.getRootNode().host;
}

// Whether people see through all of it within that box.
function isClear(e, box) {
  for (; e && e !== box; e = around(e)) {
    const style = getComputedStyle(e);
    const isPainted = !/, 0\)$/.test(style.backgroundColor) || style.backgroundImage !== 'none';
    if (isPainted || Array.from(e.childNodes).some(it => it.nodeType === 3 && it.data.trim())) return false;
  }
  return !!e;
}

// Whether a press on what lies at a point, `hit`, is one on the element `e`.
function reaches(e, hit) {
  const pressed = 'a[href],area,button,summary,label,option,[onclick],[role=button],[role=link],[role=checkbox],' +
    '[role=switch],[role=radio],[role=tab],[role=option],[role^=menuitem],[role=treeitem]';
  if (holds(e, hit)) return true;
  const label = hit.closest('label'), its = e.closest('label');
  if (label && label.control && (label.control === e || holds(label, e))) return true;
  if (its && its.control === hit) return true;
  const code = e.closest('[role=code]');  // its lines lie over the field that takes the keys
  if (code && holds(code, hit)) return true;
  const through = getComputedStyle(e).pointerEvents === 'none';
  if (through && e.ownerSVGElement) {  // words of a drawing, which leave a press to the shape that they stand on
    let shape = around(e);
    while (shape && getComputedStyle(shape).pointerEvents === 'none') shape = around(shape);
    if (shape === around(hit)) return true;
  }
  if (!holds(hit, e)) {  // the cells of a sheet lie over the canvas that draws them
    if (through && kindOf(hit) === 'CANVAS') return holds(around(hit), e);
    return kindOf(e) === 'CANVAS' && !hit.closest(pressed) && isClear(hit, around(e));
  }
  if (through && e.matches('input[role=combobox]')) return true;  // the box around it opens its list
  // What lies around it counts within the same control, and in an editor that draws its lines by itself.
  return !e.matches(pressed) && (!!hit.closest(pressed) || ['pointer', 'text'].includes(getComputedStyle(hit).cursor));
}

// The element that takes a value for another one: a label stands for its field, and a group that shows a date in parts
// for the one that it keeps out of sight.
function fieldOf(it) {
  const e = it.nodeType === 1 ? it : it.parentElement;
  if (!e || e.select || e.isContentEditable || kindOf(e) === 'SELECT') return e;
  const label = e.closest('label');
  if (label && label.control) return label.control;
  const inner = e.matches('[role=group]') && e.querySelector('[role=spinbutton]') ? e.querySelectorAll('input') : [];
  return inner.length === 1 ? inner[0] : e;
}
