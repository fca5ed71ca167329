// Runs in each page from its start, where the page's own scripts do not reach. Many pages tell of a failure only in a
// message that goes away by itself, often before an agent looks again. `messages.passed()` gives those that came since
// and are gone; `messages.forget()` leaves out what was said until now.
function hearMessages() {
  if (globalThis.messages || window !== top) return;
  const places = '[role=alert],[role=alertdialog],[role=status],[aria-live=polite],[aria-live=assertive],output,' +
    '[class*=toast i],[class*=snackbar i],[id*=toast i],[id*=snackbar i]';
  const longest = 300, most = 100, told = 5;
  const heard = new Map();  // numbers count down, or up: each line goes by its words
  const isShown = place => {
    const box = place.getBoundingClientRect();
    return box.width > 1 && box.height > 1 && box.right > 0 && box.bottom > 0 &&
      place.checkVisibility({visibilityProperty: true});
  };
  const look = () => {
    const now = new Map();
    for (const place of document.querySelectorAll(places)) {
      if (now.size >= most) break;
      if (!place.textContent || place.parentElement?.closest(places) || !isShown(place)) continue;
      for (const line of place.innerText.split('\n').map(each => each.trim())) {
        // What goes on is followed by what came of it.
        const says = line.length > 2 && line.length <= longest && !/(…|\.\.\.)$/.test(line);
        if (says) now.set(line.replace(/\d+/g, '0'), line);
      }
    }
    for (const [key, its] of heard) if (!now.has(key)) its.gone = true;
    for (const [key, line] of now) {
      const its = heard.get(key);
      if (!its || its.gone) heard.set(key, {line, told: false, gone: false});
      else its.line = line;
    }
    while (heard.size > most) heard.delete(heard.keys().next().value);
  };
  let waits = false;
  new MutationObserver(() => {
    if (waits) return;
    waits = true;
    setTimeout(() => { waits = false; look(); }, 150);
  }).observe(document, {subtree: true, childList: true, characterData: true,
                        attributes: true, attributeFilter: ['class', 'style', 'hidden']});
  globalThis.messages = {
    passed() {
      look();
      const all = [];
      for (const [key, its] of heard) {
        if (its.gone && !its.told) all.push(its.line);
        if (its.gone) heard.delete(key);
        its.told = true;  // whoever asks sees the page as it is now
      }
      return all.slice(-told);
    },
    forget() {
      look();
      heard.forEach(its => { its.told = true; });
    }
  };
}
