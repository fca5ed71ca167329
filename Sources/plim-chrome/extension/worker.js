// Speaks with plim on this machine: once for each page that wants a passkey, and all the time for what agents do.
const host = "app.plim.chrome";

// Whoever asks the owner. As long as one does, no page gets any keys: they may be the password of the computer. A click
// into a page gives them back, or who comes back to the browser, until it loses the keyboard again.
const asking = new Set();
let areKeysFree = false;
// In milliseconds: so long after the person did something in a page it may bring up a window by itself.
const longestDeed = 7000;
let lastDeed = 0;
const longestTyping = 1500;  // milliseconds, for a question whose page has gone

const areKeysHeld = () => asking.size > 0 && !areKeysFree;
async function tellKeys() {
  for (const {id} of await chrome.tabs.query({})) chrome.tabs.sendMessage(id, {plimKeys: areKeysHeld()}).catch(() => {});
}
function beginAsking(page, holdsKeys) {
  areKeysFree = !holdsKeys && !areKeysHeld();
  lastDeed = Date.now();
  asking.add(page);
  page.onDisconnect.addListener(() => setTimeout(endAsking, longestTyping, page));
  tellKeys();
}
const endAsking = (page) => asking.delete(page) && tellKeys();
function freeKeys(are) {
  if (areKeysFree === are || !asking.size) return;
  areKeysFree = are;
  tellKeys();
}
chrome.windows.onFocusChanged.addListener((window) => {
  if (window === chrome.windows.WINDOW_ID_NONE) freeKeys(false);
  else if (Date.now() - lastDeed > longestDeed) freeKeys(true);
});

/// Asks the host once. Whoever asks hears its answer, or that there was none.
function askHost(page, question, told = () => {}) {
  const vault = chrome.runtime.connectNative(host);
  let isAnswered = false;
  vault.onMessage.addListener((answer) => {
    isAnswered = true;
    endAsking(page);
    told(answer);
    page.postMessage(answer);
  });
  vault.onDisconnect.addListener(() => {
    void chrome.runtime.lastError;
    if (isAnswered) return;
    endAsking(page);
    page.postMessage({none: true, away: true});
  });
  page.onDisconnect.addListener(() => vault.disconnect());
  vault.postMessage(question);
}

// The page tells what it wants, but not who it is; nothing else of what it says goes on to the host.
chrome.runtime.onConnect.addListener((page) => {
  const {origin, frameId, url, tab} = page.sender;
  const isSafe = url.startsWith("https://") && origin.startsWith("https://");
  page.onMessage.addListener((question) => {
    if (isSafe && page.name === "fill") return fillField(page, tab.id, origin, question);
    if (!isSafe || page.name !== "passkey" || frameId !== 0) return page.postMessage({none: true});
    const {kind, rpId, challenge, allow, chosen, lists, holdsKeys} = question;
    if (!lists) beginAsking(page, holdsKeys);
    askHost(page, {kind, rpId, challenge, allow, chosen, lists, origin});
  });
});

// Sign-ins in several steps: the login that the person picked in a tab goes on with the next field.
const longestSignIn = 5 * 60000;
const signIns = new Map();

/// The names of the logins that the host has for a page.
const namesFor = (fill, origin) => new Promise((resolve) => {
  const vault = chrome.runtime.connectNative(host);
  vault.onMessage.addListener(({logins}) => resolve((logins ?? []).map(({name}) => name)));
  vault.onDisconnect.addListener(() => resolve([]));
  vault.postMessage({fill, origin});
});

/// `above` has the other pages in whose frame the field is: they have to be of the login's site too.
async function fillField(page, tab, origin, {fill, name, codes, picked, next, above}) {
  const goOn = (steps) => signIns.set(tab, {name: name ?? picked, steps, origin, until: Date.now() + longestSignIn});
  if (picked === null) return signIns.delete(tab);  // the person wrote another account
  if (picked) return goOn(codes ? ["password", "code"] : ["password"]);
  if (next) {
    const its = signIns.get(tab);
    const isNext = its && Date.now() < its.until && its.steps[0] === next;
    if (isNext) its.steps.shift();
    // The person may have gone to another site, and write there.
    const isHere = isNext && (its.origin === origin || (await namesFor("logins", origin)).includes(its.name));
    return page.postMessage(isHere ? {name: its.name, codes: its.steps.length > 0} : {});
  }
  if (name) beginAsking(page, true);
  let isGone = false;
  page.onDisconnect.addListener(() => (isGone = true));
  const kind = fill.startsWith("code") ? "codes" : "logins", shared = [];
  for (const each of above) shared.push(await namesFor(kind, each));
  const isShared = (name) => shared.every((names) => names.includes(name));
  if (isGone) return;
  if (name && !isShared(name)) {
    endAsking(page);
    return page.postMessage({none: true});
  }
  askHost(page, {fill, name, origin}, (answer) => {
    answer.logins = answer.logins?.filter((each) => isShared(each.name));
    if (fill === "account" && answer.account != null) goOn(codes ? ["password", "code"] : ["password"]);
    if (fill === "password" && answer.password != null) goOn(codes ? ["code"] : []);
  });
}
chrome.tabs.onRemoved.addListener((tab) => signIns.delete(tab));

const mostTabs = 20;
const tabs = new Map();  // the agents' tabs by their ids, the last one used at the end
let relay;

const siteOf = (url) => (URL.canParse(url ?? "") ? new URL(url).origin : null);

/// In the person's copy of an agent's tab; fails when there is none. The page looks at its site too, as the person may
/// be leaving it just then. `at` is the site that the host names for a step.
async function inCopy(tab, message, at) {
  const {copy, site} = tabs.get(tab) ?? {};
  const {url} = await chrome.tabs.get(copy ?? -1);
  if (siteOf(url) !== site || (at !== undefined && at !== site)) throw new Error("the person or the agent is elsewhere");
  return chrome.tabs.sendMessage(copy, {...message, site}, {frameId: 0});
}

/// A tab that left the site of its agent's is the person's own from then on, also when it comes back.
chrome.tabs.onUpdated.addListener((id, {url}) => {
  for (const tab of tabs.values()) {
    if (url && tab.copy === id && siteOf(url) !== tab.site) delete tab.copy;
  }
});

/// Where an agent's tab is now; without an address it has closed. What the person lent ends with the site that they
/// lent.
function tabIs({tab, url, who}) {
  const known = tabs.get(tab);
  if (known?.copy && siteOf(url) !== known.site) delete known.copy;
  tabs.delete(tab);
  if (url) tabs.set(tab, {...known, url, who: who ?? known?.who});
  if (tabs.size > mostTabs) tabs.delete(tabs.keys().next().value);
  showCount();
}

const showCount = () => chrome.action.setBadgeText({text: tabs.size ? String(tabs.size) : ""});

/// Another host has come, or none: it knows nothing of these tabs.
function startAnew() {
  tabs.clear();
  showCount();
}

async function carryOut({id, tab, op}) {
  const result = await inCopy(tab, {op}, op.site ?? null).catch(() => null);
  // Without an answer the agent learns that the tab is not open here.
  if (result) relay?.postMessage({plimDone: {id, result}});
}

function follow() {
  relay = chrome.runtime.connectNative(host);
  relay.onMessage.addListener(({plimAnew, plimTab, plimDo, plimPointer}) => {
    if (plimAnew) startAnew();
    if (plimTab) tabIs(plimTab);
    if (plimDo) carryOut(plimDo);
    if (plimPointer) inCopy(plimPointer.tab, {hand: plimPointer}).catch(() => {});
  });
  relay.onDisconnect.addListener(() => {
    void chrome.runtime.lastError;
    relay = null;
    startAnew();
    setTimeout(follow, 20000);
  });
  relay.postMessage({hands: true});
}
follow();
chrome.runtime.onStartup.addListener(() => {});  // so that this runs from the browser's start on

/// Opens an agent's tab here, where it is loaded as the person.
async function lend(name) {
  const {url} = tabs.get(name) ?? {};
  if (!/^https?:/.test(url)) return;
  const {id} = await chrome.tabs.create({url}), tab = tabs.get(name);
  if (siteOf(tab?.url) === siteOf(url)) Object.assign(tab, {copy: id, site: siteOf(url)});
}

// The list that the person opens. Only they lend a tab.
chrome.runtime.onMessage.addListener((message, sender, answer) => {
  if (message.plimKeys === "free") freeKeys(true);
  if (message.plimKeys === "taken") lastDeed = Date.now();
  if (message.plimKeys) return answer(areKeysHeld());
  if (sender.tab) return;
  if (message.open) {
    lend(message.open);
  } else {
    answer([...tabs].reverse().map(([id, {url, who}]) => ({id, url, who})));
  }
});
