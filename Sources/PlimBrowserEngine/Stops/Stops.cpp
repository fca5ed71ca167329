#include "PlimBrowserEngine/Stops/Stops.h"

#include <algorithm>
#include <charconv>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Browser/LeavingPage.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using PlimCore::Block;
using PlimCore::BlockKind;
using PlimCore::BrowserBlocked;
using PlimCore::PageAnswer;
using PlimCore::Way;
using Plain = BrowserBlocked::End::Plain;
namespace BlockRule = PlimCore::BlockRule;

namespace {

constexpr size_t longestQuote = 400;  // characters

constexpr double patience = 15;  // seconds for the person to say yes to what the page can do without

constexpr int mostBeside = 5;  // of such questions for a page: one that starts downloads without end gets no more

/// The page can do without what it asked for.
bool goesOn(const Stop& stop) {
  const BlockKind kind = stop.event.block.kind;
  return kind == BlockKind::download || kind == BlockKind::popup;
}

bool wentWithItsPage(const Stop& stop) {
  return stop.event.block.kind == BlockKind::captcha || stop.event.block.kind == BlockKind::upload;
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
      windows_(tabs_),
      answers_(tabs_, downloads_, windows_, log_),
      captchas_({tabs_, policy_, [this](const auto& tab, const auto& block) { found(tab, block); }, log_}),
      handOver_({services.chrome, tabs_, services.reader, services.hands, services.watch, captchas_, answers_, person_,
                 policy_, std::move(services.hide), log_}) {}

void Stops::restarted() {
  downloads_.restarted();
  windows_.restarted();
}

void Stops::holdWindows() { windows_.hold(!person_.way({BlockKind::popup, {}, {}}).as<PageAnswer>()); }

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
  windows_.event(event);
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
  auto found = blocked(event);
  if (!found) return;
  auto& [tab, block] = *found;
  // What a page says, and what it calls its files, looks like nothing else where it is quoted.
  std::string& detail = block.block.detail;
  if (block.block.kind == BlockKind::dialog) {
    detail = Base::shortened(Base::joined(Base::words(detail), " "), longestQuote);
  }
  std::ranges::replace(detail, '"', '\'');
  if (block.block.kind == BlockKind::download && block.handle) downloads_.began(*block.handle);
  // What the person opens in their turn is theirs.
  const bool isTheirs =
      block.block.kind == BlockKind::popup && tabs_.find([&](const Tab& it) { return it.id == tab && it.turn; });
  const Way way = isTheirs ? Way{PageAnswer::follow} : person_.way(block.block);
  log_("tab " + tab + ": " + block.block.word() + " on " + plainAddress(block.block.url) + ": " + way.text());
  Stop stop{.number = ++last_, .event = block, .way = way};
  if (event.params.textAt("type") == "prompt") stop.text = event.params.textAt("defaultPrompt").value_or("");
  if (const PageAnswer* answer = way.as<PageAnswer>()) {
    tabs_.with(tab, [](Tab& it) { it.answering++; });
    work_.start([this, answer = *answer, stop, tab = tab] {
      answers_.give(answer, stop, tab, "setting");
      tabs_.with(tab, [](Tab& it) { it.answering--; });
    });
  } else if (goesOn(stop) && isCrowded(tab)) {
    work_.start([this, stop, tab = tab] {
      answers_.refuse(stop, tab);
      tabs_.note(tab,
                 "the page asked for more downloads or windows than the person is asked about at once; it did "
                 "not get them");
    });
  } else if (block.block.kind == BlockKind::popup) {
    work_.start([this, stop, tab = tab] { addWindow(tab, stop); });
    return;
  } else {
    add(tab, stop);
  }
  if (block.block.kind == BlockKind::popup) tabs_.with(tab, [](Tab& it) { it.opening = false; });
}

void Stops::addWindow(const std::string& tab, Stop stop) {
  stop.event.block.detail = Base::shortened(toldAddress(windows_.address(*stop.event.handle)), longestQuote);
  add(tab, std::move(stop));
  tabs_.with(tab, [](Tab& it) { it.opening = false; });
}

void Stops::found(const std::string& tab, const Block& captcha) {
  const Way way = person_.way(captcha);
  log_("tab " + tab + ": captcha on " + plainAddress(captcha.url) + " still there after " +
       std::to_string(int64_t(policy_.browserCaptchaSettle)) + " s: " + way.text());
  add(tab, {.number = ++last_, .event = {captcha, {}}, .way = way, .noticed = true});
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

bool Stops::isCrowded(const std::string& tab) {
  const Tab it = tabs_.at(tab);
  return it.beside + std::ranges::count_if(it.stops, [](const Stop& each) { return goesOn(each); }) >= mostBeside;
}

void Stops::clear(const std::string& tab, Wish wish) {
  holdWindows();
  const Base::Clock& clock = Base::monotonicClock();
  std::optional<double> until;  // for all that the tab can go on without
  while (true) {
    const Tab it = tabs_.at(tab);
    const bool frozen = !it.stops.empty() && it.stops.front().event.block.kind == BlockKind::dialog;
    // What the person types in their turn is not for agents.
    if (wish == Wish::look && !frozen && !it.turn) return;
    if (it.withPerson) {
      const BlockKind kind = Base::fromText<BlockKind>(*it.withPerson).value_or(BlockKind::action);
      throw BrowserBlocked({kind, it.url, {}}, {Plain::withPerson});
    }
    if (it.stops.empty()) return;
    if (wish == Wish::leave && !frozen) {  // another page clears what the last one asked for
      return void(tabs_.with(tab, [](Tab& now) { now.stops.clear(); }));
    }
    if (!goesOn(it.stops.front())) {
      carryOn(tab, it.stops.front());
      continue;
    }
    if (!until) until = clock.now() + patience;
    carryBeside(tab, it.stops.front(), *until);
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

void Stops::carryBeside(const std::string& tab, const Stop& stop, double until) {
  tabs_.with(tab, [&](Tab& it) {
    it.drop(stop);
    it.beside++;
  });
  const std::string what = stop.event.block.word() + " \"" + PlimCore::LeavingPage::told(stop.event.block) + "\"";
  auto ended = std::make_shared<Base::Answer<bool>>();
  const bool started = work_.start([this, ended, stop, tab, what] {
    try {
      through(stop, tab);
    } catch (const BrowserBlocked& blocked) {
      const bool isUnanswered = blocked.end == BrowserBlocked::End{Plain::unanswered};
      if (isUnanswered) answers_.refuse(stop, tab);
      tabs_.note(tab, what + ": " +
                          (isUnanswered ? "the person was asked on their devices and has not answered, so the page did "
                                          "not get it; press it again to ask again"
                                        : blocked.end.next()));
    } catch (const PlimCore::AgentError& error) {
      tabs_.note(tab, what + ": " + error.what());
    }
    tabs_.with(tab, [](Tab& it) { it.beside--; });
    ended->settle(true);
  });
  if (!started) throw PlimCore::BrowserUnavailable("the host is ending");
  if (ended->wait(Base::monotonicClock(), until)) return;
  tabs_.note(tab, what +
                      ": the person is asked on their devices. The tab goes on meanwhile; its next results tell what "
                      "became of it");
}

void Stops::carryOn(const std::string& tab, const Stop& stop) {
  struct Ended {
    bool left = false;  ///< the call could not wait any longer
    std::exception_ptr error = {};
  };
  auto ended = std::make_shared<Base::Answer<Ended>>();
  tabs_.with(tab, [&](Tab& it) { it.withPerson = stop.event.block.word(); });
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
    if (!ended->settle(end) && end.error) tabs_.note(tab, stop.event.block.word() + ", which the person had: " + how);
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
    tabs_.with(tab, [&](Tab& it) { it.drop(stop); });
    return answers_.give(*answer, stop, tab, "setting");
  }
  if (const auto* refuse = stop.way.as<Way::Refuse>()) {
    tabs_.with(tab, [&](Tab& it) { it.drop(stop); });
    answers_.refuse(stop, tab);
    throw BrowserBlocked(block, {BrowserBlocked::End::Refused{refuse->reason}});
  }
  if (stop.way.as<Way::FileFromAgent>()) {
    tabs_.with(tab, [&](Tab& it) { it.drop(stop); });
    int64_t field = 0;
    const std::string handle = stop.event.handle.value_or("");
    const bool isNumber = std::from_chars(handle.data(), handle.data() + handle.size(), field).ec == std::errc();
    tabs_.with(tab, [&](Tab& it) { it.chooser = isNumber ? std::optional(field) : std::nullopt; });
    if (!isNumber) {
      throw BrowserBlocked(block, {BrowserBlocked::End::Refused{
                                      "this chooser of the page takes no file here, as there is no field behind it; "
                                      "where the page also takes files another way, use that"}});
    }
    throw BrowserBlocked(block, {BrowserBlocked::End::FileWanted{block.detail == "multiple"}});
  }

  // This also tells what kind of captcha it is.
  const std::optional<bool> shown = block.kind == BlockKind::captcha ? captchas_.shows(tab) : std::nullopt;
  if (stop.noticed && shown == false) {
    log_("tab " + tab + ": a captcha on " + plainAddress(block.url) + " passed by itself");
    return void(tabs_.with(tab, [&](Tab& it) { it.drop(stop); }));
  }
  try {
    handOver_.meet(stop, tab);
  } catch (const BrowserBlocked& blocked) {
    const bool isOpen =
        blocked.end == BrowserBlocked::End{Plain::unanswered} || blocked.end == BrowserBlocked::End{Plain::nobody};
    if (!isOpen || block.kind != BlockKind::dialog || block.detail != PlimCore::LeavingPage::question) throw;
    // Who stays loses nothing, and can save what the page asks about.
    tabs_.with(tab, [&](Tab& it) { it.drop(stop); });
    answers_.refuse(stop, tab);
    tabs_.note(tab, "the page asked before it was left, as something in it is not saved; it is still there");
    throw;
  }
}

std::optional<std::string> Stops::reported(const Block& reported, const std::string& tab) {
  clear(tab);
  settle(tab);
  const Block block{reported.kind, tabs_.at(tab).url, reported.detail};
  if (handOver_.justDid(block, tab)) {
    log_("tab " + tab + ": " + block.word() + " on " + block.site() + " reported again; the person did it just now");
    tabs_.note(tab, BlockRule::again(block));
    return toldAddress(block.url);
  }
  const Way way = person_.way(block);
  log_("tab " + tab + ": " + block.word() + " on " + plainAddress(block.url) + ", from its agent: " + way.text());
  add(tab, {.number = ++last_, .event = {block, {}}, .way = way});
  try {
    clear(tab);
  } catch (const BrowserBlocked& blocked) {
    if (blocked.end == BrowserBlocked::End{Plain::withPerson}) return std::nullopt;
    throw;
  }
  // The agent hears of it now. What it hands over next in the same words may be another payment.
  if (block.kind == BlockKind::action) handOver_.justDid(block, tab);
  return toldAddress(tabs_.at(tab).url);
}

}  // namespace PlimBrowserEngine
