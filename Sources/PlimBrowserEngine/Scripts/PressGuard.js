// Runs in each frame from its start, where the page's own scripts do not reach: an agent's press goes to the element
// that it is for, or to nothing, whatever the page has changed since it was aimed. `presses.await(element, sign, way)`
// names the element, `presses.end()` tells what became of it: "taken", "missed", "half" when the page changed it while
// the button was down, or "unseen" when nothing was pressed in its frame. The way is "press", "drag", of which only
// the beginning counts, or "hover".
//
// What the page changes in answer to the pointer is no reason to keep a press from it: a button may say something else
// as soon as the pointer is over it, and a list may be drawn anew for the row that was chosen.
function guardPresses() {
  if (globalThis.presses) return;
  let awaited = null, swallows = false;
  const isThere = ({element, sign, at}) => {
    if (!element.isConnected || !saysStill(element, sign)) return false;
    const hit = element.nodeType === 9 || element.getRootNode().elementFromPoint(at.x, at.y);
    return hit === true || (!!hit && reaches(elementOf(element), hit));
  };
  // Whether it is there, or went in answer to the event before this one.
  const isMeant = (its, time) => {
    const before = its.event, now = its.event = {time};
    // Where a page keeps the event from `heard`, this tells it: mostly before what the page does by itself.
    scheduler.postTask(() => { now.left ??= isThere(its) }, {priority: 'user-blocking'});
    return now.was = isThere(its) || (!!before && before.was && !before.left);
  };
  // Once all others have heard an event, those that come with it, and what they left for the end of this task.
  const heard = event => {
    const its = awaited, now = its && its.event;
    let rest = 5;
    const look = () => rest-- ? queueMicrotask(look) : now.left = isThere(its);
    if (now && event.isTrusted && (event.type === 'focusin' || now.time === event.timeStamp)) look();
  };
  const judge = (its, event) => {
    const moves = event.type === 'pointerover' || event.type === 'pointermove';
    if (its.end && (its.end !== 'taken' || its.way !== 'press')) return;
    if (moves || event.type === 'pointerdown') its.at = {x: event.clientX, y: event.clientY};
    const meant = isMeant(its, event.timeStamp);
    if (!moves) its.end = meant ? 'taken' : its.end ? 'half' : 'missed';
    if (its.way === 'hover' && meant) its.end = 'taken';
  };
  const see = event => {
    if (!event.isTrusted) return;
    if (event.type === 'keydown') awaited = null, swallows = false;
    if (event.type === 'pointerdown') {
      // The person's hands press with some force, as a mouse does; those of agents have none.
      if (event.pressure > 0) awaited = null;
      swallows = !awaited && event.pressure === 0;
    }
    if (awaited) judge(awaited, event);
    if (event.type === 'pointerover' || event.type === 'pointermove') return;
    if (!swallows && (!awaited || awaited.end === 'taken')) return;
    event.stopImmediatePropagation();
    if (event.type !== 'pointerdown') event.preventDefault();
    // A page that saw a press begin waits for its end.
    if (awaited && awaited.end === 'half' && event.type.endsWith('up')) {
      document.dispatchEvent(new event.constructor(event.type, event));
    }
  };
  const listen = () => {
    for (const kind of ['pointerover', 'pointermove', 'pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click',
                        'auxclick', 'contextmenu', 'dblclick', 'keydown']) addEventListener(kind, see, true);
    for (const kind of ['pointerover', 'mouseover', 'pointermove', 'mousemove', 'pointerdown', 'mousedown', 'pointerup',
                        'mouseup', 'click', 'auxclick', 'contextmenu', 'dblclick', 'focusin']) addEventListener(kind, heard);
  };
  listen();
  globalThis.presses = {
    await(element, sign, way) {
      listen();  // a page that is written anew has lost its listeners
      awaited = {element, sign, way};
      swallows = false;
    },
    end() {
      const its = awaited;
      awaited = null;
      swallows = !!its && its.way === 'drag' && its.end !== 'taken';  // the button is still down
      // Of a pointer that rested there already nothing is told.
      return !its ? 'missed' : its.end || (its.way !== 'hover' ? 'unseen' : its.event ? 'missed' : 'taken');
    }
  };
}

// Frames of other sites, and pages that were there before their tab, do not have the guard from their start.
function awaitPress(sign, way) {
  guardPresses();
  presses.await(this, sign, way);
}
