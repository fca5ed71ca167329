// The nearest box around an element that can scroll that way, and how far it is scrolled.
function scrollBox(element, dx, dy) {
  const page = document.scrollingElement || document.documentElement;
  const can = x => {
    const style = getComputedStyle(x), down = ['auto', 'scroll'].includes(style.overflowY),
          across = ['auto', 'scroll'].includes(style.overflowX);
    return (dy && down && x.scrollHeight > x.clientHeight + 1) || (dx && across && x.scrollWidth > x.clientWidth + 1);
  };
  const e = element.nodeType === 9 ? page : element.nodeType === 1 ? element : around(element) || page;
  let box = e;
  while (box !== page && !can(box)) box = around(box) || page;
  return {page, e, box, now: () => Math.round(Math.abs(dy ? box.scrollTop : box.scrollLeft))};
}

// Scrolls nothing: tells where the pointer has to be for the wheel to move that box, and how far it is scrolled.
function scroller(dx, dy) {
  if (!this.isConnected) return {gone: true};
  const {page, e, box, now} = scrollBox(this, dx, dy);
  const cut = (a, b) => ({left: Math.max(a.left, b.left), top: Math.max(a.top, b.top),
                          right: Math.min(a.right, b.right), bottom: Math.min(a.bottom, b.bottom)});
  const view = {left: 0, top: 0, right: innerWidth, bottom: innerHeight};
  const shown = box === page ? view : cut(view, box.getBoundingClientRect());
  let part = e === page ? view : cut(shown, e.getBoundingClientRect());
  if (part.right - part.left < 1 || part.bottom - part.top < 1) part = shown;
  if (part.right - part.left < 1 || part.bottom - part.top < 1) return {away: true, at: now()};
  return {x: (part.left + part.right) / 2, y: (part.top + part.bottom) / 2, at: now(), width: innerWidth,
          top: window === window.top};
}

// After the wheel turned: where that box stands, in words. `before`: how far it was scrolled.
async function scrolled(dx, dy, before) {
  const {page, box, now} = scrollBox(this, dx, dy);
  const most = Math.round(dy ? box.scrollHeight - box.clientHeight : box.scrollWidth - box.clientWidth);
  const ahead = (dy || dx) > 0 ? before < most - 1 : before > 0;
  const until = performance.now() + 200;
  while (ahead && now() === before && performance.now() < until) await new Promise(done => setTimeout(done, 10));
  const at = now(), end = at >= most - 1 ? ', its end' : at <= 0 ? ', its beginning' : '';
  return most <= 0 ? null :
    `${box === page ? 'the page' : 'the box around it'} is scrolled to ${Math.min(at, most)} of ${most} points${end}`;
}
