#pragma once

#include <string_view>

#include "PlimBrowserEngine/Looking/SignScript.h"

/// For scripts in pages: whether a press on what lies at a point, `hit`, is one on the element `e`.
#define PLIM_REACHES \
  R"(
  const around = x => x.parentElement || (x.getRootNode().host || null);
  const holds = (x, inner) => { for (; inner; inner = around(inner)) if (inner === x) return true; return false; };
  const elementOf = it => it.nodeType === 1 ? it : around(it) || it.getRootNode().host;
  // Whether people see through all of it within that box.
  const isClear = (e, box) => {
    for (; e && e !== box; e = around(e)) {
      const style = getComputedStyle(e);
      const isPainted = !/, 0\)$/.test(style.backgroundColor) || style.backgroundImage !== 'none';
      if (isPainted || Array.from(e.childNodes).some(it => it.nodeType === 3 && it.data.trim())) return false;
    }
    return !!e;
  };
  const reaches = (e, hit) => {
    const pressed = 'a[href],area,button,summary,label,option,[onclick],[role=button],[role=link],[role=checkbox],' +
      '[role=switch],[role=radio],[role=tab],[role=option],[role^=menuitem],[role=treeitem]';
    if (holds(e, hit)) return true;
    const label = hit.closest('label'), its = e.closest('label');
    if (label && label.control && (label.control === e || holds(label, e))) return true;
    if (its && its.control === hit) return true;
    const through = getComputedStyle(e).pointerEvents === 'none';
    if (!holds(hit, e)) {  // the cells of a sheet lie over the canvas that draws them
      if (through && hit.nodeName === 'CANVAS') return holds(around(hit), e);
      return e.nodeName === 'CANVAS' && !hit.closest(pressed) && isClear(hit, around(e));
    }
    if (through && e.matches('input[role=combobox]')) return true;  // the box around it opens its list
    // What lies around it counts within the same control, and in an editor that draws its lines by itself.
    return !e.matches(pressed) && (!!hit.closest(pressed) || ['pointer', 'text'].includes(getComputedStyle(hit).cursor));
  };
)"

namespace PlimBrowserEngine::Scripts {

/// Runs in each frame from its start, where the page's own scripts do not reach: an agent's press goes to the element
/// that it is for, or to nothing, whatever the page has changed since it was aimed. `presses.await(element, sign, way)`
/// names the element, `presses.end()` tells what became of it: "taken", "missed", "half" when the page changed it while
/// the button was down, or "unseen" when nothing was pressed in its frame. The way is "press", "drag", of which only
/// the beginning counts, or "hover".
///
/// What the page changes in answer to the pointer is no reason to keep a press from it: a button may say something else
/// as soon as the pointer is over it, and a list may be drawn anew for the row that was chosen.
inline constexpr std::string_view guardPresses = R"((() => {
  if (globalThis.presses) return;
)" PLIM_REACHES PLIM_SIGN R"(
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
})())";

}  // namespace PlimBrowserEngine::Scripts
