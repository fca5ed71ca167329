#include "PlimBrowserEngine/Tabs/Tabs.h"

#include <algorithm>
#include <utility>

#include "Base/Files/JSONFile.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Base/UnlessEmpty.h"
#include "PlimBrowserEngine/Scripts/Scripts.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using Base::JSON;
using PlimCore::BrowserTabLost;
using PlimCore::BrowserUnavailable;
namespace PlimBrowser = PlimCore::PlimBrowser;

namespace {

constexpr double arriveWait = 8;   // seconds for a new page to begin
constexpr double readyWait = 2;    // then for all of its text
constexpr double loadWait = 1;     // and then for the rest of it
constexpr double effectWait = 1;   // for the page to take an action
constexpr double answerWait = 2;   // for what the person's settings answer, such as a new window
constexpr size_t lostKept = 1000;  // tabs whose end is remembered

constexpr std::string_view authenticates = "net::ERR_INVALID_AUTH_CREDENTIALS";
const std::string wantsName =
    "the page asks the browser for a name and a password before it shows anything, and plim.browser has none to "
    "give; open_url without bundle_id opens it in the person's own browser, where they can sign in";

/// To hear of what is asked of servers; what they answer is not kept.
const JSON::Object hearsOnly = {{"maxTotalBufferSize", 0}, {"maxResourceBufferSize", 0}};

/// The browser draws one tab of a window.
const JSON::Object newWindow = {{"url", "about:blank"}, {"newWindow", true}};

bool isMainFrame(const JSON& params, const Tab& tab) { return params.textAt("frameId") == tab.target; }

/// What the agent hears of a page that goes elsewhere by itself, or wants to leave the browser.
std::string noteOf(const JSON& navigation) {
  const std::string why = navigation.textAt("reason").value_or("");
  if (why == "reload" || why == "metaTagRefresh" || why == "httpHeaderRefresh") {
    return "the page loaded itself again: what was typed in it may be gone";
  }
  const std::string address = navigation.textAt("url").value_or("");
  const std::string scheme = Base::lower(address.substr(0, address.find(':')));
  constexpr std::string_view own[] = {"http", "https", "about", "data", "blob", "javascript", "file"};
  if (scheme.size() == address.size() || std::ranges::find(own, scheme) != std::end(own)) return {};
  return "the page has a " + scheme + " address for another program, which this browser does not open";
}

}  // namespace

std::string called(std::string_view script, const JSON::Array& arguments) {
  std::vector<std::string> all;
  for (const JSON& each : arguments) all.push_back(each.encoded());
  return "(" + std::string(script) + ")(" + Base::joined(all, ",") + ")";
}

std::string Tab::shown(const std::string& address) const {
  constexpr size_t longest = 200;  // characters of a page that is its own address
  if (local && address.starts_with(local->origin)) {
    return "file://" + local->folder + address.substr(local->origin.size());
  }
  return address.starts_with("data:") ? Base::shortened(address, longest) : address;
}

Tabs::Tabs(Chrome& chrome, const PlimCore::BrowserPolicy& policy, const Base::Path& folder,
           std::function<void(const std::string&)> log)
    : chrome_(chrome), policy_(policy), file_(folder / PlimCore::KeptTabs::file), log_(std::move(log)) {
  try {
    const std::optional<std::string> text = Base::readFile(file_);
    if (!text) return;
    auto kept = Base::fromJSON<std::vector<PlimCore::KeptTab>>(JSON::parse(*text));
    for (PlimCore::KeptTab& each : kept) {
      lost_[each.tab] = {BrowserTabLost::Why::restarted, each.page};
      each.used = 0;
    }
    if (lost_.empty()) return;
    log_("plim restarted; " + std::to_string(lost_.size()) + " tabs are gone");
    Base::writeFile(file_, Base::toJSON(kept).encoded(), 0600, Base::Flush::later);
  } catch (const std::exception& error) {
    log_("the tabs of before are not known: " + std::string(error.what()));
  }
}

void Tabs::keep() {
  std::vector<PlimCore::KeptTab> kept;
  std::string pages;
  const double now = Base::monotonicClock().now(), since1970 = Base::systemWallClock().since1970() - now;
  for (const auto& [id, tab] : tabs_) {
    kept.push_back({id, toldAddress(tab.url), since1970 + tab.usedAt, tab.typed});
    pages += id + " " + tab.url + (tab.typed ? " typed\n" : "\n");
  }
  if (pages == keptPages_ && now - kept_ < policy_.browserIdleLook) return;
  kept_ = now;
  keptPages_ = std::move(pages);
  try {
    Base::writeFile(file_, Base::toJSON(kept).encoded());
  } catch (const Base::FileError& error) {
    log_(error.what());
  }
}

void Tabs::forget(const std::string& tab, BrowserTabLost::Why why) {
  auto found = tabs_.find(tab);
  if (found == tabs_.end()) return;
  if (lost_.size() >= lostKept) lost_.erase(lost_.begin());
  lost_[tab] = {why, Base::unlessEmpty(toldAddress(found->second.url)), found->second.opener};
  told_(tab, "", "");
  tabs_.erase(found);
}

void Tabs::restarted() {
  Base::Monitor::Hold hold(monitor_);
  while (!tabs_.empty()) forget(std::string(tabs_.begin()->first), BrowserTabLost::Why::restarted);
  hold.changed();
}

void Tabs::noticeEnd() {
  if (!chrome_.running()) restarted();
}

void Tabs::throwLost(const std::string& tab) {
  Base::Monitor::Hold hold(monitor_);
  if (auto lost = lost_.find(tab); lost != lost_.end()) throw BrowserTabLost(tab, lost->second.why, lost->second.page);
  throw BrowserUnavailable("tab " + tab + " is gone or never was; open_url with app " + PlimBrowser::app(tab) +
                           " opens it");
}

void Tabs::checkOurs() {
  if (handedOver_)
    throw PlimCore::BrowserBlocked(handedOver_->block, {PlimCore::BrowserBlocked::End::Plain::withPerson});
}

std::vector<Tab> Tabs::handOver(const PlimCore::Block& block) {
  Base::Monitor::Hold hold(monitor_);
  checkOurs();
  handedOver_ = {block, {}};
  std::vector<Tab> all;
  for (const auto& [id, tab] : tabs_) {
    all.push_back(tab);
    handedOver_->tabs.push_back({PlimBrowser::app(id), toldAddress(tab.url), false, block.word(), tab.title});
  }
  for (const Tab& each : all) forget(each.id, BrowserTabLost::Why::restarted);
  hold.changed();
  return all;
}

void Tabs::comeBack() {
  Base::Monitor::Hold hold(monitor_);
  handedOver_.reset();
}

void Tabs::openAgain(const Tab& before) {
  try {
    open(before.url, before.id);
  } catch (const PlimCore::AgentError& error) {
    log_("tab " + before.id + ": not opened again at " + plainAddress(before.url) + ": " + error.what());
  }
  with(before.id, [&](Tab& it) {
    if (it.url.empty()) it.url = before.url;  // until it has come
    it.owner = before.owner;
    it.who = before.who;
    it.asked = before.asked;
    it.notes.insert(it.notes.begin(), before.notes.begin(), before.notes.end());
    it.opener = before.opener;
    it.typed = before.typed;
    it.captcha.declined = before.captcha.declined;
    told_(it.id, it.url, it.who);
  });
}

std::string Tabs::pick(const std::optional<std::string>& tab) {
  noticeEnd();
  {
    Base::Monitor::Hold hold(monitor_);
    checkOurs();
    if (!tab && tabs_.size() > 1) throw PlimCore::BrowserTabUnnamed(tabs_.size());
    if (!tab && tabs_.empty()) {
      throw BrowserUnavailable("the plim browser has no tab open; open_url with bundle_id " +
                               std::string(PlimBrowser::bundleID) + " opens one");
    }
    auto found = tab ? tabs_.find(*tab) : tabs_.begin();
    if (found != tabs_.end()) {
      found->second.used = ++uses_;
      found->second.usedAt = Base::monotonicClock().now();
      return found->first;
    }
  }
  throwLost(*tab);
}

std::optional<std::string> Tabs::openerOfClosed(const std::string& tab) {
  Base::Monitor::Hold hold(monitor_);
  auto lost = lost_.find(tab);
  const bool closed = lost != lost_.end() && lost->second.why == BrowserTabLost::Why::closed;
  return closed && lost->second.opener && tabs_.contains(*lost->second.opener) ? lost->second.opener : std::nullopt;
}

bool Tabs::with(const std::string& tab, const std::function<void(Tab&)>& work) {
  Base::Monitor::Hold hold(monitor_);
  auto found = tabs_.find(tab);
  if (found == tabs_.end()) return false;
  work(found->second);
  hold.changed();
  return true;
}

Tab Tabs::at(const std::string& tab) {
  std::optional<Tab> copy;
  with(tab, [&](Tab& it) { copy = it; });
  if (!copy) throwLost(tab);
  return *std::move(copy);
}

void Tabs::note(const std::string& tab, std::string text) {
  // A page can bring about as many as it likes while no agent reads them.
  constexpr size_t most = 20;
  static const std::string before = "more happened before than is told here";
  const auto addTo = [&](std::vector<std::string>& notes) {
    std::erase(notes, text);
    notes.push_back(std::move(text));
    if (notes.size() <= most) return;
    notes.erase(notes.begin(), notes.end() - most);
    notes.front() = before;
  };
  if (with(tab, [&](Tab& it) { addTo(it.notes); })) return;
  Base::Monitor::Hold hold(monitor_);
  if (const auto lost = lost_.find(tab); lost != lost_.end()) addTo(lost->second.notes);
}

bool Tabs::until(const std::string& tab, double seconds, const std::function<bool(const Tab&)>& holds) {
  const Base::Clock& clock = Base::bootClock();
  Base::Monitor::Hold hold(monitor_);
  auto found = tabs_.end();
  const bool ended = hold.wait(clock, clock.now() + seconds, [&]() HOLDING(monitor_) {
    found = tabs_.find(tab);
    return found == tabs_.end() || holds(found->second);
  });
  return ended && found != tabs_.end();
}

std::optional<std::string> Tabs::find(const std::function<bool(const Tab&)>& fits) {
  Base::Monitor::Hold hold(monitor_);
  for (const auto& [id, tab] : tabs_) {
    if (fits(tab)) return id;
  }
  return std::nullopt;
}

std::vector<PlimCore::BrowserTabInfo> Tabs::list() {
  noticeEnd();
  JSON now;
  try {
    if (const auto browser = chrome_.running()) now = browser->call("Target.getTargets", {}, "", effectWait);
  } catch (const PlimCore::AgentError&) {
    // The titles of before do.
  }
  Base::Monitor::Hold hold(monitor_);
  const JSON* targets = now["targetInfos"];
  for (const JSON& each : targets && targets->array() ? *targets->array() : JSON::Array()) retitle(each);
  if (handedOver_) return handedOver_->tabs;
  std::vector<PlimCore::BrowserTabInfo> all;
  for (const auto& [id, tab] : tabs_) {
    all.push_back({PlimBrowser::app(id), toldAddress(tab.url), tab.loading, tab.withPerson, tab.title});
  }
  return all;
}

namespace {

void addFrames(const JSON* tree, std::vector<Tabs::Frame>& frames) {
  const JSON* frame = tree ? (*tree)["frame"] : nullptr;
  if (!frame) return;
  auto its = [&](std::string_view key) { return frame->textAt(key).value_or(""); };
  frames.push_back({its("id"), its("url"), its("loaderId"), its("parentId")});
  const JSON* children = (*tree)["childFrames"];
  for (const JSON& child : children && children->array() ? *children->array() : JSON::Array()) {
    addFrames(&child, frames);
  }
}

}  // namespace

std::vector<Tabs::Frame> Tabs::frames(const std::string& session) {
  std::vector<Frame> all;
  addFrames(call(session, "Page.getFrameTree", {})["frameTree"], all);
  return all;
}

JSON Tabs::call(const std::string& session, std::string_view method, JSON::Object params) {
  return call(session, method, std::move(params), policy_.browserCallTimeout);
}

std::shared_ptr<Connection> Tabs::connection(const std::string& session) {
  // A session ends with the browser that it is of: a new one would not know it.
  const std::shared_ptr<Connection> connection = session.empty() ? chrome_.connection() : chrome_.running();
  if (!connection) throw PlimCore::BrowserQuit();
  return connection;
}

JSON Tabs::call(const std::string& session, std::string_view method, JSON::Object params, double seconds) {
  return connection(session)->call(method, std::move(params), session, seconds);
}

void Tabs::callAll(const std::string& session, std::vector<Connection::Step> steps) {
  connection(session)->callAll(std::move(steps), session, policy_.browserCallTimeout);
}

std::optional<JSON> Tabs::evaluate(const std::string& session, std::string_view script, std::optional<int64_t> world) {
  JSON::Object wish = {{"expression", script}, {"returnByValue", true}};
  if (world) wish["contextId"] = *world;
  try {
    const JSON answer = call(session, "Runtime.evaluate", std::move(wish));
    const JSON* result = answer["exceptionDetails"] ? nullptr : answer["result"];
    const JSON* value = result ? (*result)["value"] : nullptr;
    return value ? std::optional(*value) : std::nullopt;
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;
  }
}

std::optional<int64_t> Tabs::worldIn(const std::string& session, const std::string& frame) {
  try {
    return call(session, "Page.createIsolatedWorld", {{"frameId", frame}, {"worldName", "plim"}})
        .wholeAt("executionContextId");
  } catch (const PlimCore::AgentError&) {
    return std::nullopt;
  }
}

void Tabs::setFrozen(const std::string& session, bool frozen) {
  const std::shared_ptr<Connection> connection = chrome_.running();
  if (!connection) return;
  frozen ? connection->freeze(session) : connection->thaw(session);
}

std::string Tabs::ownerFor(const std::string& opener) {
  if (auto found = tabs_.find(opener); found != tabs_.end()) return found->second.owner;
  const PlimCore::Actor* by = PlimCore::Actor::current.get();
  return by ? by->identity().value_or("") : "";
}

std::vector<std::string> Tabs::makeRoom(const std::string& opener) {
  std::vector<std::string> closed;
  while (true) {
    Tab oldest;
    {
      Base::Monitor::Hold hold(monitor_);
      if (tabs_.size() < static_cast<size_t>(policy_.browserTabsMax)) return closed;
      const std::string owner = ownerFor(opener);
      std::map<std::string, int> counts = {{owner, 1}};
      int64_t last = 0;  // used by the agent of the new one, which may go on with both
      for (const auto& [id, tab] : tabs_) {
        counts[tab.owner]++;
        if (tab.owner == owner) last = std::max(last, tab.used);
      }
      // Those that the person has are not in the way.
      auto use = [&](const auto& each) {
        const Tab& tab = each.second;
        return std::tuple(tab.turn.has_value(), tab.withPerson.has_value(), tab.used == last, tab.unsent,
                          -counts[tab.owner], tab.used);
      };
      oldest = std::ranges::min_element(tabs_, {}, use)->second;
    }
    log_("tab " + oldest.id + " closed to make room");
    try {
      close(oldest.id, BrowserTabLost::Why::crowded);
      closed.push_back(PlimBrowser::app(oldest.id) + " at " + toldAddress(oldest.url) +
                       " was closed to make room for this tab" +
                       (oldest.unsent ? "; what was typed there and not sent is lost" : ""));
    } catch (const BrowserTabLost&) {
      // Another call made room with the same one.
    }
  }
}

void Tabs::take(const std::string& target, const std::string& tab, const std::optional<std::string>& opener) {
  const std::string session =
      call("", "Target.attachToTarget", {{"targetId", target}, {"flatten", true}}).textAt("sessionId").value_or("");
  {
    Base::Monitor::Hold hold(monitor_);
    const auto lost = lost_.extract(tab);
    const auto from = tabs_.find(opener.value_or(""));
    const PlimCore::Actor* by = PlimCore::Actor::current.get();
    tabs_[tab] = Tab{.id = tab,
                     .target = target,
                     .session = session,
                     .owner = ownerFor(opener.value_or("")),
                     .who = from != tabs_.end() ? from->second.who
                            : by                ? by->name()
                                                : "",
                     .used = ++uses_,
                     .usedAt = Base::monotonicClock().now(),
                     .opener = opener};
    if (lost) tabs_[tab].notes = lost.mapped().notes;
  }
  call(session, "Page.enable", {});
  call(session, "Network.enable", hearsOnly);
  // Each tab works as if it were in front: one that is hidden takes seconds for a click.
  call(session, "Emulation.setFocusEmulationEnabled", {{"enabled", true}});
  call(session, "Page.setInterceptFileChooserDialog", {{"enabled", true}});
  call(session, "Target.setAutoAttach", {{"autoAttach", true}, {"waitForDebuggerOnStart", false}, {"flatten", true}});
  call(session, "Page.addScriptToEvaluateOnNewDocument",
       {{"source", "addEventListener('beforeprint', () => { globalThis.printed = true });" + first_},
        {"worldName", "plim"},
        {"runImmediately", true}});
  log_("tab " + tab + " ready");
}

void Tabs::make(const std::string& tab) {
  {
    Base::Monitor::Hold hold(monitor_);
    checkOurs();
  }
  chrome_.connection();
  noticeEnd();
  if (!with(tab, [](Tab&) {})) {
    const std::vector<std::string> closed = makeRoom();
    const JSON made = call("", "Target.createTarget", newWindow);
    take(made.textAt("targetId").value_or(""), tab, std::nullopt);
    for (const std::string& each : closed) note(tab, each);
  }
}

void Tabs::bringUp(const std::string& tab) { call("", "Target.activateTarget", {{"targetId", at(tab).target}}); }

void Tabs::open(const std::string& address, const std::string& tab) {
  if (Base::lower(address.substr(0, 5)) == "file:") {  // the browser itself would show any file and folder
    const std::optional<std::string> file = PlimCore::FileShare::fileOf(address);
    if (!file || !openFile_) throw PlimCore::AgentError("the page did not open: it is no file of this machine");
    return openFile_(*file, tab);
  }
  make(tab);
  // Its agent leaves the file, not the page: that is gone before another one is asked for.
  if (const auto local = at(tab).local; local && !address.starts_with(local->origin)) renew(tab);
  const Tab before = at(tab);
  beginStep(tab);
  with(tab, [&](Tab& it) HOLDING(monitor_) {
    it.asked = address;
    it.used = ++uses_;
  });
  const JSON answer =
      call(before.session, "Page.navigate", {{"url", address}}, arriveWait + policy_.browserCallTimeout);
  // What becomes a download ends so too.
  const std::string error = answer.textAt("errorText").value_or("");
  if (error == authenticates) {
    with(tab, [](Tab& it) { std::erase(it.notes, wantsName); });
    throw PlimCore::AgentError(wantsName);
  }
  if (error == "net::ERR_ABORTED" && !answer.isTrue("isDownload")) {
    // The page that is there has asked whether it may be left, or the new one went elsewhere at once.
    throw PlimCore::AgentError(
        "the page did not open, and the tab shows the one of before; see its notes with observe");
  }
  if (!error.empty() && !answer.isTrue("isDownload")) {
    throw PlimCore::AgentError("the page did not open: " + error);
  }
  // Within a page there is nothing to wait for.
  if (!answer.textAt("loaderId") || !error.empty()) return;
  with(tab, [&](Tab& it) {
    if (it.loads == before.loads) it.arriving = true;
  });
}

void Tabs::renew(const std::string& tab) {
  const Tab before = at(tab);
  const JSON made = call("", "Target.createTarget", newWindow);
  take(made.textAt("targetId").value_or(""), tab, before.opener);
  with(tab, [&](Tab& it) {
    it.owner = before.owner;
    it.who = before.who;
    it.notes = before.notes;
    it.captcha.declined = before.captcha.declined;
  });
  call("", "Target.closeTarget", {{"targetId", before.target}});
}

void Tabs::close(const std::string& tab, BrowserTabLost::Why why) {
  const Tab it = at(tab);
  {
    Base::Monitor::Hold hold(monitor_);
    forget(tab, why);
    keep();
    hold.changed();
  }
  try {
    // Without a tab it may have quit just now, and is not started for that.
    const std::shared_ptr<Connection> browser = chrome_.running();
    if (browser) browser->call("Target.closeTarget", {{"targetId", it.target}}, "", policy_.browserCallTimeout);
  } catch (const BrowserUnavailable&) {
    // It quits.
  }
  if (why == BrowserTabLost::Why::closed) log_("tab " + tab + " closed by its agent");
}

bool Tabs::rest(const std::string& tab) {
  bool closes = false;
  try {
    const JSON answer =
        call(at(tab).session, "Runtime.evaluate",
             {{"expression", called(Scripts::quiet)}, {"awaitPromise", true}, {"returnByValue", true}}, effectWait);
    const JSON* result = answer["result"];
    closes = result && result->isTrue("value");
  } catch (const PageClosed&) {
    closes = true;
  } catch (const CallRefused&) {
    // Another page has begun.
  } catch (const CallLate&) {
    // A busy page.
  }
  return closes;
}

bool Tabs::waitForServers(const std::string& tab, double most) {
  const Base::Clock& clock = Base::monotonicClock();
  Base::Monitor::Hold hold(monitor_);
  const auto until = [&]() HOLDING(monitor_) {
    const auto found = tabs_.find(tab);
    if (found == tabs_.end() || !found->second.stops.empty() || found->second.arriving) return 0.0;
    return std::min(found->second.servers.until(), most);
  };
  bool waited = false;
  for (double end = until(); end > clock.now(); end = until()) {
    waited = true;
    if (!hold.wait(clock, end, [&]() HOLDING(monitor_) { return until() != end; })) break;
  }
  return waited && tabs_.contains(tab);
}

void Tabs::settle(const std::string& tab) {
  // What a server says to a step is a part of what the step did. One answer often leads to the next question.
  const double most = Base::monotonicClock().now() + ServerTalk::longest;
  with(tab, [](Tab& it) { it.servers.countAnew(); });
  do waitForPage(tab, rest(tab));
  while (waitForServers(tab, most));
  Base::Monitor::Hold hold(monitor_);
  keep();
  const auto found = tabs_.find(tab);
  if (found == tabs_.end() || !found->second.stops.empty()) return;
  found->second.servers.endStep(Base::monotonicClock().now(), most);
}

void Tabs::waitForPage(const std::string& tab, bool closes) {
  const Base::Clock& clock = Base::monotonicClock();
  Base::Monitor::Hold hold(monitor_);
  auto is = [&](auto holds) HOLDING(monitor_) {
    auto found = tabs_.find(tab);
    return found == tabs_.end() || !found->second.stops.empty() || holds(found->second);
  };
  if (closes) hold.wait(clock, clock.now() + answerWait, [&]() HOLDING(monitor_) { return !tabs_.contains(tab); });
  hold.wait(clock, clock.now() + answerWait,
            [&]() HOLDING(monitor_) { return is([](const Tab& it) { return !it.answering && !it.opening; }); });
  hold.wait(clock, clock.now() + arriveWait,
            [&]() HOLDING(monitor_) { return is([](const Tab& it) { return !it.arriving; }); });
  auto awaited = [](const Tab& it) { return it.awaited == it.loads; };
  hold.wait(clock, clock.now() + readyWait,
            [&]() HOLDING(monitor_) { return is([&](const Tab& it) { return it.ready || awaited(it); }); });
  hold.wait(clock, clock.now() + loadWait,
            [&]() HOLDING(monitor_) { return is([&](const Tab& it) { return !it.loading || awaited(it); }); });
  if (auto found = tabs_.find(tab); found != tabs_.end()) found->second.awaited = found->second.loads;
}

void Tabs::beginStep(const std::string& tab) {
  with(tab, [](Tab& it) { it.servers.beginStep(); });
}

void Tabs::heardOfServer(const Connection::Event& event) {
  const JSON& params = event.params;
  Base::Monitor::Hold hold(monitor_);
  const auto found = std::ranges::find_if(tabs_, [&](const auto& each) {
    const auto isIts = [&](const auto& frame) { return frame.second.session == event.session; };
    return each.second.session == event.session || std::ranges::any_of(each.second.frames, isIts);
  });
  if (found == tabs_.end()) return;
  Tab& tab = found->second;
  const JSON* request = event.method == "Network.requestWillBeSent" ? params["request"] : nullptr;
  if (request && params.textAt("type") == "Document" && isMainFrame(params, tab)) {
    // A form may be answered with the address of a page that was not sent anything.
    const std::string loader = params.textAt("loaderId").value_or(""), method = request->textAt("method").value_or("");
    const bool sends = method != "GET" && method != "HEAD" && method != "OPTIONS";
    sends ? void(tab.formAnswers.insert(loader)) : void(tab.formAnswers.erase(loader));
  }
  if (params.textAt("type") == "Document" && params.textAt("errorText") == authenticates) {
    if (std::ranges::count(tab.notes, wantsName) == 0) tab.notes.push_back(wantsName);
  }
  if (tab.servers.heard(event, Base::monotonicClock().now())) hold.changed();
}

void Tabs::event(const Connection::Event& event) {
  const JSON& params = event.params;
  if (event.method == "Target.attachedToTarget") return attached(event);
  if (event.method == "Target.targetDestroyed" || event.method == "Target.targetCrashed") {
    return gone(params.textAt("targetId").value_or(""), event.method == "Target.targetCrashed");
  }
  if (event.method == "Target.targetInfoChanged") {
    const JSON* info = params["targetInfo"];
    Base::Monitor::Hold hold(monitor_);
    for (auto& [id, tab] : tabs_) {
      auto frame = info ? tab.frames.find(info->textAt("targetId").value_or("")) : tab.frames.end();
      if (frame != tab.frames.end()) frame->second.url = info->textAt("url").value_or("");
    }
    return;
  }
  if (event.method.starts_with("Network.")) return heardOfServer(event);
  if (!event.method.starts_with("Page.")) return;
  Base::Monitor::Hold hold(monitor_);
  auto found = std::ranges::find_if(tabs_, [&](const auto& each) { return each.second.session == event.session; });
  if (found == tabs_.end()) return;
  Tab& tab = found->second;
  const std::string before = tab.url;
  if (event.method == "Page.frameStartedLoading" && isMainFrame(params, tab)) {
    tab.loading = true;
  } else if (event.method == "Page.frameStartedNavigating" && isMainFrame(params, tab)) {
    const std::string kind = params.textAt("navigationType").value_or("");
    if (kind.find("ameDocument") == std::string::npos) {
      tab.arriving = true;
      tab.reloading = kind.starts_with("reload");
    }
  } else if (event.method == "Page.frameStoppedLoading" && isMainFrame(params, tab)) {
    tab.loading = tab.arriving = false;
    tab.ready = true;
  } else if (event.method == "Page.frameNavigated") {
    const JSON* frame = params["frame"];
    if (!frame || frame->textAt("parentId")) return;
    // In place of a page that cannot be reached the browser shows one of its own.
    const std::string own = frame->textAt("url").value_or("") + frame->textAt("urlFragment").value_or("");
    const std::string address = frame->textAt("unreachableUrl").value_or(own);
    tab.url = tab.shown(address);
    tab.loads++;
    tab.loader = frame->textAt("loaderId").value_or("");
    if (tab.answersForm() && !tab.local) holdDocuments(tab.session);
    tab.arriving = false;
    // A page that is shown again was complete.
    tab.ready = params.textAt("type") == "BackForwardCacheRestore";
    tab.unsent = false;
    tab.servers.forget();
    tab.secrets.clear();
    tab.givenBefore.merge(tab.given);
    tab.given = tab.ready ? tab.givenBefore : std::set<PageNode>();
    tab.chooser.reset();
  } else if (event.method == "Page.frameRequestedNavigation" && isMainFrame(params, tab)) {
    const std::string note = noteOf(params);
    if (note.empty() || (tab.answersForm() && params.textAt("reason") == "reload")) return;
    if (std::ranges::find(tab.notes, note) == tab.notes.end()) tab.notes.push_back(note);
  } else if (event.method == "Page.windowOpen") {
    tab.opening = true;
  } else if (event.method == "Page.navigatedWithinDocument" && isMainFrame(params, tab)) {
    tab.url = tab.shown(params.textAt("url").value_or(tab.url));
  } else if (event.method == "Page.domContentEventFired") {
    tab.ready = true;
  } else if (event.method == "Page.loadEventFired") {
    tab.loading = false;
  } else {
    return;
  }
  if (tab.url != before) told_(tab.id, tab.url, tab.who);
  hold.changed();
}

/// From now on `LocalPages` is asked before a document is loaded.
void Tabs::holdDocuments(const std::string& session) {
  work_.start([this, session] {
    try {
      const JSON documents = {{"urlPattern", "*"}, {"resourceType", "Document"}};
      call(session, "Fetch.enable", {{"patterns", JSON::Array{documents}}});
    } catch (const PlimCore::AgentError&) {
      // It is gone already.
    }
  });
}

bool Tabs::keepsForm(const std::string& session, const std::string& frame) {
  const std::optional<std::string> tab = find(
      [&](const Tab& it) { return it.session == session && it.target == frame && it.reloading && it.answersForm(); });
  if (!tab) return false;
  note(*tab, "the page wanted to load itself again, which would have sent its form once more; that was kept from it");
  return true;
}

/// A frame that lives in a process of its own, which tells about those inside of it when asked.
void Tabs::attached(const Connection::Event& event) {
  const JSON* info = event.params["targetInfo"];
  const std::string session = event.params.textAt("sessionId").value_or("");
  if (!info || info->textAt("type") != "iframe" || event.session.empty()) return;
  {
    Base::Monitor::Hold hold(monitor_);
    for (auto& [id, tab] : tabs_) {
      const bool its = tab.session == event.session || std::ranges::any_of(tab.frames, [&](const auto& each) {
                         return each.second.session == event.session;
                       });
      if (its)
        tab.frames[info->textAt("targetId").value_or("")] = {session, event.session, info->textAt("url").value_or("")};
    }
  }
  work_.start([this, session] {
    try {
      call(session, "Target.setAutoAttach",
           {{"autoAttach", true}, {"waitForDebuggerOnStart", false}, {"flatten", true}});
      call(session, "Network.enable", hearsOnly);
    } catch (const PlimCore::AgentError&) {
      // It is gone already.
    }
  });
}

void Tabs::retitle(const JSON& info) {
  auto found = std::ranges::find(tabs_, info.textAt("targetId").value_or(""),
                                 [](const auto& each) -> const std::string& { return each.second.target; });
  if (found == tabs_.end()) return;
  // Without a title the browser gives the address.
  const std::string title = info.textAt("title").value_or(""), address = info.textAt("url").value_or("");
  const bool isAddress = !title.empty() && title.find('/') != std::string::npos && address.ends_with(title);
  found->second.title = isAddress || title == "about:blank" ? "" : collapsed(title);
}

bool Tabs::printed(const std::string& tab) {
  const auto said = apart(tab, "{const was = !!globalThis.printed; globalThis.printed = false; was}");
  return said && said->boolean() == true;
}

std::optional<JSON> Tabs::apart(const std::string& tab, std::string_view script) {
  const Tab it = at(tab);
  const std::optional<int64_t> world = worldIn(it.session, it.target);
  return world ? evaluate(it.session, script, world) : std::nullopt;
}

void Tabs::forgetPassed(const std::string& tab) { apart(tab, "globalThis.messages && messages.forget()"); }

std::vector<std::string> Tabs::passed(const std::string& tab) {
  const auto said = apart(tab, "globalThis.messages ? messages.passed() : []");
  std::vector<std::string> all;
  for (const JSON& each : said && said->array() ? *said->array() : JSON::Array()) {
    if (each.string()) all.push_back(*each.string());
  }
  return all;
}

std::string Tabs::title(const std::string& tab) {
  const JSON answer = call("", "Target.getTargetInfo", {{"targetId", at(tab).target}});
  Base::Monitor::Hold hold(monitor_);
  if (const JSON* info = answer["targetInfo"]) retitle(*info);
  auto found = tabs_.find(tab);
  return found == tabs_.end() ? "" : found->second.title;
}

void Tabs::gone(const std::string& target, bool crashed) {
  Base::Monitor::Hold hold(monitor_);
  for (auto& [id, tab] : tabs_) tab.frames.erase(target);
  auto found = std::ranges::find_if(tabs_, [&](const auto& each) { return each.second.target == target; });
  if (found == tabs_.end()) return;
  const Tab closed = found->second;
  const std::string address = toldAddress(closed.url);
  log_("tab " + closed.id + ": its page " + (crashed ? "crashed" : "closed") + " (" + plainAddress(closed.url) + ")");
  forget(closed.id, crashed ? BrowserTabLost::Why::crashed : BrowserTabLost::Why::closed);
  if (auto opener = closed.opener ? tabs_.find(*closed.opener) : tabs_.end(); opener != tabs_.end()) {
    opener->second.notes.push_back("the window it opened, " + PlimBrowser::app(closed.id) + ", closed itself at " +
                                   address + ": what it did (a sign-in) is in this page now, so read it again");
  }
  hold.changed();
  if (!crashed) return;
  work_.start([this, target] {
    try {
      call("", "Target.closeTarget", {{"targetId", target}});
    } catch (const PlimCore::AgentError&) {
      // It is gone already.
    }
  });
}

}  // namespace PlimBrowserEngine
