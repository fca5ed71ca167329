#include "PlimBrowserEngine/Stops/Stops.h"

#include <algorithm>
#include <charconv>

#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimBrowserEngine {

using PlimCore::AskChoice;
using PlimCore::Block;
using PlimCore::BlockKind;
using PlimCore::BrowserBlocked;
using PlimCore::PageAnswer;
using PlimCore::Way;
using Plain = BrowserBlocked::End::Plain;

namespace {

std::string kindOf(const Block& block) { return std::string(Base::textOf(block.kind)); }

/// Without what proves a sign-in.
std::string plainAddress(const std::string& address) { return address.substr(0, address.find_first_of("?#")); }

}  // namespace

Stops::Stops(Tabs& tabs, const PlimCore::Policy& policy, BrowserPerson person, const Base::Path& folder,
             std::function<void(const std::string&)> log)
    : tabs_(tabs),
      policy_(policy),
      person_(std::move(person)),
      log_(log),
      downloads_({.policy = policy,
                  .folder = folder / "browser-downloads",
                  .note = [this](const std::string& tab, std::string text) { tabs_.note(tab, std::move(text)); },
                  .holdKey = person_.holdKey,
                  .log = log}) {}

std::optional<std::pair<std::string, PlimCore::BlockEvent>> Stops::blocked(const Connection::Event& event) {
  const bool isDownload = event.method == "Browser.downloadWillBegin";
  std::optional<PlimCore::BlockEvent> read;
  const std::optional<std::string> frame = event.params.textAt("frameId");
  auto its = [&](const Tab& tab) {
    if (!event.session.empty() && event.session != tab.session) return false;
    if (isDownload && frame != tab.target) return false;
    read = PlimCore::BlockEvent::read(event.method, event.body, tab.target, tab.url);
    return read.has_value();
  };
  if (auto tab = tabs_.find(its)) return std::pair(*tab, *read);
  if (!isDownload) return std::nullopt;
  // The tab that was used last.
  std::optional<Tab> last;
  tabs_.find([&](const Tab& tab) {
    if (!last || tab.used > last->used) last = tab;
    return false;
  });
  if (!last) return std::nullopt;
  read = PlimCore::BlockEvent::read(event.method, event.body, last->target, last->url);
  return read ? std::optional(std::pair(last->id, *read)) : std::nullopt;
}

void Stops::event(const Connection::Event& event) {
  downloads_.event(event);
  if (event.method == "Page.javascriptDialogClosed") {
    // Whoever closed it: it holds up nothing any more.
    tabs_.setFrozen(event.session, false);
    const auto tab = tabs_.find([&](const Tab& it) { return it.session == event.session; });
    if (tab) {
      tabs_.with(*tab, [](Tab& it) {
        std::erase_if(it.stops, [](const Stop& each) { return each.event.block.kind == BlockKind::dialog; });
      });
    }
    return;
  }
  const auto found = blocked(event);
  if (!found) return;
  const auto& [tab, block] = *found;
  if (block.block.kind == BlockKind::download && block.handle) downloads_.began(*block.handle);
  const Way way = person_.way(block.block);
  log_("tab " + tab + ": " + kindOf(block.block) + " on " + plainAddress(block.block.url) + ": " + way.text());
  Stop stop{.number = ++last_, .event = block, .way = way, .prompt = event.params.textAt("defaultPrompt").value_or("")};
  if (const PageAnswer* answer = way.as<PageAnswer>()) {
    work_.start([this, answer = *answer, stop, tab = tab] { carry(answer, stop, tab, "setting"); });
  } else {
    add(tab, stop);
  }
}

void Stops::add(const std::string& tab, Stop stop) {
  const bool first = stop.event.block.kind == BlockKind::dialog;
  std::string session;
  tabs_.with(tab, [&](Tab& it) {
    session = it.session;
    it.stops.insert(first ? it.stops.begin() : it.stops.end(), std::move(stop));
  });
  if (first && !session.empty()) tabs_.setFrozen(session, true);
}

void Stops::remove(const std::string& tab, int64_t number) {
  tabs_.with(tab, [&](Tab& it) { std::erase_if(it.stops, [&](const Stop& each) { return each.number == number; }); });
}

void Stops::clear(const std::string& tab, bool onlyLooks) {
  while (true) {
    const Tab it = tabs_.at(tab);
    const bool frozen = !it.stops.empty() && it.stops.front().event.block.kind == BlockKind::dialog;
    if (onlyLooks && !frozen) return;
    if (it.withPerson) throw BrowserBlocked({BlockKind::action, it.url, *it.withPerson}, {Plain::withPerson});
    if (it.stops.empty()) return;
    carryOn(tab, it.stops.front());
  }
}

void Stops::settle(const std::string& tab) {
  while (true) {
    try {
      tabs_.settle(tab);
    } catch (const TabStopped&) {
      // What stopped it is met now.
    }
    if (tabs_.at(tab).stops.empty()) return;
    clear(tab);
  }
}

void Stops::carryOn(const std::string& tab, const Stop& stop) {
  struct Ended {
    bool left = false;  ///< the call could not wait any longer
    std::exception_ptr error = {};
  };
  auto ended = std::make_shared<Base::Answer<Ended>>();
  tabs_.with(tab, [&](Tab& it) { it.withPerson = kindOf(stop.event.block); });
  const bool started = work_.start([this, ended, stop, tab] {
    Ended end;
    std::string how = "done";
    try {
      through(stop, tab);
    } catch (const std::exception& error) {
      end.error = std::current_exception();
      how = error.what();
    }
    tabs_.with(tab, [](Tab& it) { it.withPerson.reset(); });
    if (!ended->settle(end)) tabs_.note(tab, kindOf(stop.event.block) + ", which the person had: " + how);
  });
  if (!started) throw PlimCore::BrowserUnavailable("the host is ending");
  const Base::Clock& clock = Base::monotonicClock();
  ended->wait(clock, clock.now() + policy_.browserCallWait);
  if (ended->settle({.left = true})) throw BrowserBlocked(stop.event.block, {Plain::withPerson});
  const Ended end = *ended->wait(std::stop_token());
  if (end.error) std::rethrow_exception(end.error);
}

void Stops::through(const Stop& stop, const std::string& tab) {
  const Block& block = stop.event.block;
  if (const PageAnswer* answer = stop.way.as<PageAnswer>()) {
    remove(tab, stop.number);
    return carry(*answer, stop, tab, "setting");
  }
  if (const auto* refuse = stop.way.as<Way::Refuse>()) {
    remove(tab, stop.number);
    decline(stop, tab);
    throw BrowserBlocked(block, {BrowserBlocked::End::Refused{refuse->reason}});
  }
  if (stop.way.as<Way::FileFromAgent>()) {
    remove(tab, stop.number);
    int64_t field = 0;
    const std::string handle = stop.event.handle.value_or("");
    const bool isNumber = std::from_chars(handle.data(), handle.data() + handle.size(), field).ec == std::errc();
    tabs_.with(tab, [&](Tab& it) { it.chooser = isNumber ? std::optional(field) : std::nullopt; });
    throw BrowserBlocked(block, {BrowserBlocked::End::FileWanted{block.detail == "multiple"}});
  }

  std::vector<AskChoice> choices = stop.way.as<Way::AskPerson>()->choices;
  // The person cannot take a tab over yet; they answer where a word is enough.
  std::erase_if(choices, [](const AskChoice& each) {
    return each.kind == AskChoice::Kind::live || each.kind == AskChoice::Kind::show;
  });
  const std::optional<AskChoice> choice =
      person_.ask(PlimCore::BlockRule::question(block), choices, policy_.browserAskWait);
  log_("tab " + tab + ": " + kindOf(block) + " on " + plainAddress(block.url) + ": the person chose " +
       (choice ? PlimWords::say(PlimCore::title(*choice), PlimWords::Lang::ko) : "nothing in time"));
  if (!choice) throw BrowserBlocked(block, {Plain::unanswered});
  remove(tab, stop.number);
  if (choice->answer) return carry(*choice->answer, stop, tab, "the person");
  decline(stop, tab);
  throw BrowserBlocked(block, {choice->kind == AskChoice::Kind::ownChrome ? Plain::ownChrome : Plain::declined});
}

void Stops::carry(PageAnswer answer, const Stop& stop, const std::string& tab, const std::string& by) {
  const Block& block = stop.event.block;
  const std::string kind = kindOf(block), word(Base::textOf(answer));
  const std::optional<std::string>& handle = stop.event.handle;
  try {
    switch (answer) {
      case PageAnswer::deny:
        return tabs_.note(tab, kind + " " + block.detail + " denied (" + by + ")");
      case PageAnswer::save:
        if (handle) downloads_.save(*handle, block.detail, tab, by);
        return;
      case PageAnswer::follow:
        if (handle) follow(*handle, stop, tab, by);
        return;
      case PageAnswer::accept:
      case PageAnswer::dismiss:
        break;
    }
    const bool accepts = answer == PageAnswer::accept;
    tabs_.call(tabs_.at(tab).session, "Page.handleJavaScriptDialog",
               {{"accept", accepts}, {"promptText", stop.prompt}});
    tabs_.note(tab, "dialog \"" + block.detail + "\" " + (accepts ? "accepted" : "dismissed") + " (" + by + ")");
  } catch (const std::exception& error) {
    log_("tab " + tab + ": " + kind + ": " + word + " did not work: " + error.what());
    tabs_.note(tab, kind + " on " + block.site() + ": " + word + " did not work (" + error.what() + ")");
  }
}

void Stops::follow(const std::string& target, const Stop& stop, const std::string& opener, const std::string& by) {
  const std::string id = "w" + std::to_string(PlimCore::IDRun::shared().next());
  tabs_.makeRoom();
  tabs_.take(target, id, opener);
  const Base::JSON info = tabs_.call("", "Target.getTargetInfo", {{"targetId", target}});
  const Base::JSON* its = info["targetInfo"];
  std::string address = stop.event.block.detail;
  tabs_.with(id, [&](Tab& it) {
    if (it.url.empty() && its) it.url = its->textAt("url").value_or("");
    it.asked = address = it.url;
  });
  log_("tab " + id + ": the window tab " + opener + "'s page opened, at " + plainAddress(address));
  tabs_.note(opener,
             "the page opened a window at " + address + "; it is its own tab now, " + PlimCore::PlimBrowser::app(id) +
                 " (" + by +
                 "). This tab stays as it was and gets the window's answer, as a sign-in's: act there, and when "
                 "it closes this tab's next result says so");
}

void Stops::decline(const Stop& stop, const std::string& tab) {
  const std::optional<std::string>& handle = stop.event.handle;
  try {
    switch (stop.event.block.kind) {
      case BlockKind::dialog:
        tabs_.call(tabs_.at(tab).session, "Page.handleJavaScriptDialog", {{"accept", false}});
        break;
      case BlockKind::download:
        if (handle) tabs_.call("", "Browser.cancelDownload", {{"guid", *handle}});
        break;
      case BlockKind::popup:
        if (handle) tabs_.call("", "Target.closeTarget", {{"targetId", *handle}});
        break;
      default:
        break;
    }
  } catch (const PlimCore::AgentError&) {
    // It is over already.
  }
  if (stop.event.block.kind == BlockKind::download && handle) downloads_.drop(*handle);
}

std::optional<std::string> Stops::reported(const Block& reported, const std::string& tab) {
  clear(tab);
  settle(tab);
  const Block block{reported.kind, tabs_.at(tab).url, reported.detail};
  const Way way = person_.way(block);
  log_("tab " + tab + ": " + kindOf(block) + " on " + plainAddress(block.url) + ", from its agent: " + way.text());
  add(tab, {.number = ++last_, .event = {block, {}}, .way = way});
  try {
    clear(tab);
  } catch (const BrowserBlocked& end) {
    const Plain* how = std::get_if<Plain>(&end.end.value);
    if (how && (*how == Plain::unanswered || *how == Plain::withPerson)) return std::nullopt;
    throw;
  }
  return tabs_.at(tab).url;
}

}  // namespace PlimBrowserEngine
