// Ends once the page has drawn what came last; one that draws nothing is not waited for.
function drawn() {
  return new Promise(done => {
    requestAnimationFrame(() => setTimeout(done));
    setTimeout(done, 100);
  });
}

// Whether anything that people could press fades in or out just now. What shows while it does is neither old nor new.
function fades() {
  return document.getAnimations().some(each => {
    const effect = each.effect, e = effect && effect.target;
    return e && each.playState === 'running' && effect.getComputedTiming().endTime < Infinity &&
      effect.getKeyframes().some(frame => 'opacity' in frame) && getComputedStyle(e).pointerEvents !== 'none';
  });
}

// Resolves when the page has not changed for a moment, with whether its window is closing.
function quiet() {
  return new Promise(resolve => {
    const done = () => resolve(window.closed);
    const look = () => { if (fades()) timer = setTimeout(look, 40); else done(); };
    let timer = setTimeout(look, 40);
    const most = setTimeout(done, 400);
    const watch = new MutationObserver(() => { clearTimeout(timer); timer = setTimeout(look, 40); });
    watch.observe(document, {subtree: true, childList: true, attributes: true, characterData: true});
    setTimeout(() => { watch.disconnect(); clearTimeout(most); clearTimeout(timer); }, 450);
  });
}

// Waits for what the scripts of a new page draw. Whether it shows anything by then; nothing when no more is to come.
async function waitForWords(isShown) {
  const most = 4000, until = Math.min(performance.now() + 200, most), shows = () => isShown || !!document.body &&
    (document.body.innerText.trim() !== '' || !!document.querySelector('input,button,img,svg,canvas,video,iframe'))
  const mayDraw = () => document.readyState === 'loading' || document.scripts.length > 0
  while (!shows() && mayDraw() && performance.now() < until) await new Promise(done => setTimeout(done, 50))
  return shows() || (mayDraw() && performance.now() < most ? false : null)
}
