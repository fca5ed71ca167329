// Speaks with plim on this machine: once for each page that wants a passkey, and all the time for what agents do.
const host = "app.plim.chrome";

chrome.runtime.onConnect.addListener((page) => {
  const {origin, frameId, url} = page.sender;
  const nothing = () => page.postMessage({none: true});
  page.onMessage.addListener((question) => {
    if (page.name !== "passkey" || frameId !== 0 || !url.startsWith("https://")) return nothing();
    const vault = chrome.runtime.connectNative(host);
    vault.onMessage.addListener((answer) => page.postMessage(answer));
    vault.onDisconnect.addListener(() => {
      void chrome.runtime.lastError;
      nothing();
    });
    page.onDisconnect.addListener(() => vault.disconnect());
    // The page tells what it wants, and neither who it is nor anything else.
    const {kind, rpId, challenge, allow} = question ?? {};
    vault.postMessage({kind, rpId, challenge, allow, origin});
  });
});

const mostTabs = 20;
const tabs = new Map();  // the agents' tabs by their ids, the last one used at the end
let relay;

const siteOf = (url) => (URL.canParse(url ?? "") ? new URL(url).origin : null);

/// In the person's copy of an agent's tab; fails when there is none. The page looks at its site too, as the person may
/// be leaving it just then.
async function inCopy(tab, message) {
  const {copy, site} = tabs.get(tab) ?? {};
  const {url} = await chrome.tabs.get(copy ?? -1);
  if (siteOf(url) !== site) throw new Error("the person is elsewhere");
  return chrome.tabs.sendMessage(copy, {...message, site});
}

/// A tab that left the site of its agent's is the person's own from then on, also when it comes back.
chrome.tabs.onUpdated.addListener((id, {url}) => {
  for (const tab of tabs.values()) {
    if (url && tab.copy === id && siteOf(url) !== tab.site) delete tab.copy;
  }
});

function tabIs({tab, url, who}) {
  const known = tabs.get(tab);
  if (known?.copy && siteOf(url) !== known.site) delete known.copy;
  tabs.delete(tab);
  tabs.set(tab, {...known, url, who: who ?? known?.who});
  if (tabs.size > mostTabs) tabs.delete(tabs.keys().next().value);
  chrome.action.setBadgeText({text: String(tabs.size)});
}

async function carryOut({id, tab, op}) {
  const result = await inCopy(tab, {op}).catch(() => null);
  // Without an answer the agent learns that the tab is not open here.
  if (result) relay?.postMessage({plimDone: {id, result}});
}

function follow() {
  relay = chrome.runtime.connectNative(host);
  relay.onMessage.addListener(({plimTab, plimDo, plimPointer}) => {
    if (plimTab) tabIs(plimTab);
    if (plimDo) carryOut(plimDo);
    if (plimPointer) inCopy(plimPointer.tab, {hand: plimPointer}).catch(() => {});
  });
  relay.onDisconnect.addListener(() => {
    void chrome.runtime.lastError;
    relay = null;
    setTimeout(follow, 20000);
  });
  relay.postMessage({hands: true});
}
follow();
chrome.runtime.onStartup.addListener(() => {});  // so that this runs from the browser's start on

// The list that the person opens. Only they open an agent's tab here: it is loaded as them.
chrome.runtime.onMessage.addListener((message, sender, answer) => {
  if (sender.tab) return;
  if (message.open) {
    const tab = tabs.get(message.open);
    if (tab && /^https?:/.test(tab.url)) {
      const site = siteOf(tab.url);
      chrome.tabs.create({url: tab.url}).then(({id}) => Object.assign(tab, {copy: id, site}));
    }
  } else {
    answer([...tabs].reverse().map(([id, {url, who}]) => ({id, url, who})));
  }
});
