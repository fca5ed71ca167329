function captchaAnswers(names) {
  return {title: document.title,
          answers: names.flatMap(name => Array.from(document.getElementsByName(name), e => e.value || ''))};
}

// Numbers the fields and pictures that are named as a captcha's, and tells of them.
function captchaCandidates(words, marks) {
  const label = 'data-plim-n', shown = e => e.checkVisibility({checkOpacity: true, checkVisibilityCSS: true});
  for (const mark of [...marks, label]) document.querySelectorAll(`[${mark}]`).forEach(e => e.removeAttribute(mark));
  const seen = (letter, selector, textsOf) => {
    const all = [];
    for (const e of document.querySelectorAll(selector)) {
      const said = textsOf(e).map(text => String(text || '').slice(0, 200)).join(' ');
      const plain = said.normalize('NFC').toLowerCase();
      if (!words.some(word => plain.includes(word)) || !shown(e)) continue;
      const box = e.getBoundingClientRect();
      e.setAttribute(label, letter + all.length);
      all.push({words: said, box: [box.x, box.y, box.width, box.height], filled: !!e.value});
    }
    return all;
  };
  return {
    fields: seen('f', 'input:not([type]),input[type=text],input[type=tel],input[type=number],input[type=search]',
      e => [e.name, e.id, e.placeholder, e.getAttribute('aria-label'), e.title,
            ...Array.from(e.labels || [], l => l.textContent)]),
    pictures: seen('p', 'img,canvas', e => [e.currentSrc || e.src, e.alt, e.id, e.className, e.title])};
}

function markCaptcha(pairs) {
  const found = pairs.map(([label, mark]) => [document.querySelector(`[data-plim-n=${label}]`), mark]);
  if (found.some(([e]) => !e)) return false;
  found.forEach(([e, mark]) => e.setAttribute(mark, ''));
  return true;
}

function captchaBoxes(selectors) {
  return selectors.flatMap(selector => Array.from(document.querySelectorAll(selector)))
    .filter(e => e.checkVisibility({checkOpacity: true, checkVisibilityCSS: true}))
    .map(e => e.getBoundingClientRect())
    .filter(b => b.width > 0 && b.height > 0 && b.right > 0 && b.bottom > 0 && b.left < innerWidth && b.top < innerHeight)
    .map(b => [b.x, b.y, b.width, b.height]);
}

function focusCaptcha(mark) {
  const field = document.querySelector(`[${mark}]`);
  if (!field) return false;
  field.focus();
  field.select();
  return true;
}
