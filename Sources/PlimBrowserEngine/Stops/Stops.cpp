#include "PlimBrowserEngine/Stops/Stops.h"

#include <algorithm>
#include <charconv>
#include <cmath>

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
using Kind = AskChoice::Kind;
namespace BlockRule = PlimCore::BlockRule;

namespace {

std::string kindOf(const Block& block) { return std::string(Base::textOf(block.kind)); }

bool wentWithItsPage(const Stop& stop) {
  return stop.event.block.kind == BlockKind::captcha || stop.event.block.kind == BlockKind::upload;
}

std::string said(const std::optional<AskChoice>& choice) {
  return choice ? say(PlimCore::title(*choice), PlimWords::Lang::ko) : "nothing in time";
}

}  // namespace

Stops::Stops(Services services)
    : tabs_(services.tabs),
      policy_(services.policy),
      person_(std::move(services.person)),
      log_(services.log),
      downloads_({.policy = policy_,
                  .folder = services.folder / "browser-downloads",
                  .note = [this](const std::string& tab, std::string text) { tabs_.note(tab, std::move(text)); },
                  .holdKey = person_.holdKey,
                  .log = log_}),
      captchas_({tabs_, policy_, [this](const auto& tab, const auto& block) { found(tab, block); }, log_}),
      turn_({tabs_, services.hands, services.watch, captchas_, person_, policy_,
             [this](const auto& dialog, const auto& tab) { return meet(dialog, tab); }, log_}),
      desktop_({services.chrome, tabs_, person_, policy_, log_}) {}

void Stops::end() {
  captchas_.end();
  work_.end();
}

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
  captchas_.event(event);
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
  if (event.method == "Page.frameNavigated") {
    const Base::JSON* frame = event.params["frame"];
    const auto tab = tabs_.find([&](const Tab& it) { return it.session == event.session; });
    if (tab && frame && !frame->textAt("parentId")) {
      tabs_.with(*tab, [](Tab& it) { std::erase_if(it.stops, wentWithItsPage); });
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
    tabs_.with(tab, [](Tab& it) { it.answering++; });
    work_.start([this, answer = *answer, stop, tab = tab] {
      carry(answer, stop, tab, "setting");
      tabs_.with(tab, [](Tab& it) { it.answering--; });
    });
  } else {
    add(tab, stop);
  }
  if (block.block.kind == BlockKind::popup) tabs_.with(tab, [](Tab& it) { it.opening = false; });
}

void Stops::found(const std::string& tab, const Block& captcha) {
  const Way way = person_.way(captcha);
  log_("tab " + tab + ": captcha on " + plainAddress(captcha.url) + " still there after " +
       std::to_string(int64_t(policy_.browserCaptchaSettle)) + " s: " + way.text());
  add(tab, {.number = ++last_, .event = {captcha, {}}, .way = way, .noticed = true});
}

bool Stops::meet(const Stop& dialog, const std::string& tab) {
  try {
    through(dialog, tab);
  } catch (const BrowserBlocked& blocked) {
    return blocked.end != BrowserBlocked::End{Plain::unanswered};
  } catch (const PlimCore::AgentError&) {
    return false;
  }
  return true;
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

void Stops::clear(const std::string& tab, Wish wish) {
  while (true) {
    const Tab it = tabs_.at(tab);
    const bool frozen = !it.stops.empty() && it.stops.front().event.block.kind == BlockKind::dialog;
    // What the person types in their turn is not for agents.
    if (wish == Wish::look && !frozen && !it.turn) return;
    if (it.withPerson) {
      const BlockKind kind = Base::fromText<BlockKind>(*it.withPerson).value_or(BlockKind::action);
      throw BrowserBlocked({kind, it.url, {}}, {Plain::withPerson});
    }
    if (it.stops.empty() || (wish == Wish::leave && !frozen)) return;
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
    std::string how;
    try {
      through(stop, tab);
    } catch (const std::exception& error) {
      end.error = std::current_exception();
      how = error.what();
    }
    tabs_.with(tab, [](Tab& it) { it.withPerson.reset(); });
    if (!ended->settle(end) && end.error) tabs_.note(tab, kindOf(stop.event.block) + ", which the person had: " + how);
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

  // This also tells what kind of captcha it is.
  const std::optional<bool> shown = block.kind == BlockKind::captcha ? captchas_.shows(tab) : std::nullopt;
  if (stop.noticed && shown == false) {
    log_("tab " + tab + ": a captcha on " + plainAddress(block.url) + " passed by itself");
    return remove(tab, stop.number);
  }
  ask(stop, tab);
}

void Stops::ask(const Stop& stop, const std::string& tab) {
  const Block& block = stop.event.block;
  std::vector<AskChoice> choices = stop.way.as<Way::AskPerson>()->choices;
  bool looped = false;
  if (block.kind == BlockKind::captcha) {
    {
      std::lock_guard hold(lock_);
      looped = looping_.contains(block.site());
    }
    if (looped) choices = BlockRule::afterLoop(std::move(choices));
    bool typed = false;
    tabs_.with(tab, [&](Tab& it) { typed = it.captcha.typed; });
    if (!typed) choices = BlockRule::mouseFirst(std::move(choices));
  }
  choices = offered(std::move(choices));
  if (!choices.empty() && choices.front().kind == Kind::live) {
    std::erase_if(choices,
                  [](const AskChoice& each) { return each.kind != Kind::show && each.kind != Kind::ownChrome; });
    return live(stop, tab, choices);
  }
  const auto choice =
      person_.ask(looped ? BlockRule::looped(block) : BlockRule::question(block), choices, {}, policy_.browserAskWait);
  log_("tab " + tab + ": " + kindOf(block) + " on " + plainAddress(block.url) + ": the person chose " + said(choice));
  if (!choice) throw BrowserBlocked(block, {Plain::unanswered});
  follow(*choice, stop, tab);
}

std::vector<AskChoice> Stops::offered(std::vector<AskChoice> choices) const {
  if (desktop_.possible()) return choices;
  std::erase(choices, AskChoice{Kind::show, {}});
  return choices;
}

void Stops::follow(const AskChoice& choice, const Stop& stop, const std::string& tab) {
  const Block& block = stop.event.block;
  remove(tab, stop.number);
  if (choice.answer) return carry(*choice.answer, stop, tab, "the person");
  if (choice.kind == Kind::live) return live(stop, tab, {});
  if (choice.kind == Kind::show) return show(stop, tab);
  if (block.kind == BlockKind::captcha) {
    tabs_.with(tab, [&](Tab& it) { it.captcha.declined.insert(block.url); });
  }
  decline(stop, tab);
  throw BrowserBlocked(block, {choice.kind == Kind::ownChrome ? Plain::ownChrome : Plain::declined});
}

void Stops::live(const Stop& stop, const std::string& tab, const std::vector<AskChoice>& also) {
  const Block& block = stop.event.block;
  remove(tab, stop.number);
  const LiveTurn::End end = turn_.run(block, tab, also);
  if (end.rounds) return loop(stop, tab, end.rounds, also);
  log_("tab " + tab + ": the person's turn for " + kindOf(block) + " on " + block.site() +
       " ended: " + (end.unseen ? "nobody could see it" : said(end.choice)));
  if (end.unseen) throw BrowserBlocked(block, {Plain::unanswered});
  if (!end.choice) throw BrowserBlocked(block, {BrowserBlocked::End::Unfinished{std::floor(end.seconds)}});
  if (end.choice->kind != Kind::done && end.choice->kind != Kind::enter) return follow(*end.choice, stop, tab);
  finished(block, tab);
  if (end.choice->kind == Kind::enter) {
    return tabs_.note(tab, "the person wrote the captcha picture's letters into its field on " + block.site() +
                               "; the form is not sent yet: send it as you would (its button)");
  }
  std::string address = block.url;
  tabs_.with(tab, [&](Tab& it) { address = it.url; });
  tabs_.note(tab, "the person did the " + kindOf(block) + " on " + block.site() +
                      " in this tab; it is as they left it, at " + plainAddress(address));
}

void Stops::loop(const Stop& stop, const std::string& tab, int64_t rounds, std::vector<AskChoice> also) {
  const Block& block = stop.event.block;
  {
    std::lock_guard hold(lock_);
    looping_.insert(block.site());
  }
  also.push_back({Kind::decline, {}});
  const auto choice =
      person_.ask(BlockRule::looped(block), BlockRule::afterLoop(std::move(also)), {}, policy_.browserAskWait);
  log_("tab " + tab + ": captcha on " + block.site() + " looped " + std::to_string(rounds) +
       " times on the tab; the person chose " + said(choice));
  if (!choice) throw BrowserBlocked(block, {BrowserBlocked::End::Looped{rounds}});
  follow(*choice, stop, tab);
}

void Stops::show(const Stop& stop, const std::string& tab) {
  const Block& block = stop.event.block;
  const DesktopTurn::End end = desktop_.run(block, tab);
  if (end.closed) throw BrowserBlocked(block, {Plain::closed});
  if (!end.choice) throw BrowserBlocked(block, {BrowserBlocked::End::Unfinished{std::floor(policy_.browserShowWait)}});
  if (end.choice->kind != Kind::done) throw BrowserBlocked(block, {Plain::declined});
  finished(block, tab);
  tabs_.note(tab, "the person did the " + kindOf(block) + " on " + block.site() +
                      " in Chrome on the screen; the tab is at " + plainAddress(end.address) + " again");
}

void Stops::finished(const Block& block, const std::string& tab) {
  {
    std::lock_guard hold(lock_);
    done_ = {block.kind, block.site(), Base::systemWallClock().since1970()};
  }
  try {
    tabs_.settle(tab);  // what they did last may have begun another page
  } catch (const PlimCore::AgentError&) {
    // The next step in the tab tells.
  }
}

void Stops::carry(PageAnswer answer, const Stop& stop, const std::string& tab, const std::string& by) {
  const Block& block = stop.event.block;
  const std::string kind = kindOf(block), word(Base::textOf(answer));
  const std::optional<std::string>& handle = stop.event.handle;
  const auto whole = Base::stoppingWith(std::stop_token());  // also when the turn ends meanwhile in which it was chosen
  try {
    switch (answer) {
      case PageAnswer::deny:
        return tabs_.note(tab, kind + " " + block.detail + " denied (" + by + ")");
      case PageAnswer::save:
        if (handle) downloads_.save(*handle, block.detail, tab, by);
        return;
      case PageAnswer::follow:
        if (handle) adopt(*handle, stop, tab, by);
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

void Stops::adopt(const std::string& target, const Stop& stop, const std::string& opener, const std::string& by) {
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
  std::optional<BlockRule::Done> done;
  {
    std::lock_guard hold(lock_);
    done = done_;
  }
  const double now = Base::systemWallClock().since1970();
  if (BlockRule::justDone(block, done, now, policy_.browserHandOverQuiet)) {
    log_("tab " + tab + ": " + kindOf(block) + " on " + block.site() + " reported again; the person did it just now");
    tabs_.note(tab, BlockRule::again(block));
    return block.url;
  }
  const Way way = person_.way(block);
  log_("tab " + tab + ": " + kindOf(block) + " on " + plainAddress(block.url) + ", from its agent: " + way.text());
  add(tab, {.number = ++last_, .event = {block, {}}, .way = way});
  try {
    clear(tab);
  } catch (const BrowserBlocked& blocked) {
    if (blocked.end == BrowserBlocked::End{Plain::withPerson}) return std::nullopt;
    throw;
  }
  return tabs_.at(tab).url;
}

}  // namespace PlimBrowserEngine
