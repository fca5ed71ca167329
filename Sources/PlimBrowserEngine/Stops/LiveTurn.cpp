#include "PlimBrowserEngine/Stops/LiveTurn.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimBrowserEngine/Stops/OpenLists.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Person/TypedCaptcha.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using PlimCore::AskChoice;
using PlimCore::Block;
using PlimCore::BlockKind;
using PlimProtocol::BrowserHand;
namespace BrowserHands = PlimCore::BrowserHands;
using Kind = AskChoice::Kind;

namespace {

bool goesOn(const Tab& tab) { return tab.turn && !tab.turn->end && !tab.turn->unseen; }

std::string handOn(const std::string& tab) { return "hand on tab " + tab; }

}  // namespace

/// The one turn there is.
class LiveTurn::Place {
 public:
  explicit Place(LiveTurn& turn) : turn_(turn) {
    Base::Monitor::Hold hold(turn_.monitor_);
    taken_ = hold.wait([&]() HOLDING(turn_.monitor_) { return !turn_.playing_; });
    if (!taken_) return;
    const Services& its = turn_.services_;
    turn_.playing_ = std::make_unique<Playing>(
        Playing{TurnTexts({its.tabs, its.reader, its.hands, its.hide, its.person.typedPassword})});
  }
  ~Place() {
    if (!taken_) return;
    Base::Monitor::Hold hold(turn_.monitor_);
    const std::unique_ptr<Playing> playing = std::move(turn_.playing_);
    hold.changed();
    hold.away([&] {
      playing->worker.reset();  // when what it has begun is done
      playing->texts.tell();
    });
  }

  bool taken() const { return taken_; }

 private:
  LiveTurn& turn_;
  bool taken_ = false;
};

LiveTurn::End LiveTurn::run(const Block& block, const std::string& tab, const std::vector<AskChoice>& also) {
  const Place place(*this);
  if (!place.taken()) return {};
  const Base::Clock& clock = Base::bootClock();
  const double began = clock.now(), until = began + services_.policy.browserShowWait;
  End end;
  // The person follows their tap into a window, as one that signs in, and comes back when it closes.
  for (std::vector<std::string> places = {tab}; !places.empty();) {
    end = stretch(block, places, also, until);
    const bool inWindow = places.size() > 1;
    const bool declined = end.choice && (end.choice->kind == Kind::decline || end.choice->kind == Kind::back);
    const bool isGone = !end.choice && !end.unseen && !services_.tabs.isOpen(places.back());
    if (!end.window.empty()) {
      places.push_back(end.window);
    } else if (inWindow && (declined || isGone)) {
      closeWindow(places.back());
      places.pop_back();
    } else {
      break;
    }
  }
  end.seconds = clock.now() - began;
  const bool isLate = !end.choice && !end.unseen && clock.now() >= until;
  if ((end.choice && !end.onCard) || isLate) {
    services_.person.ended(PlimCore::BlockRule::question(block), end.choice, end.by);
  }
  services_.person.turn({}, {});
  services_.watch.follow();
  return end;
}

LiveTurn::End LiveTurn::stretch(const Block& whole, const std::vector<std::string>& places,
                                const std::vector<AskChoice>& also, double until) {
  const std::string& tab = places.back();
  Tabs& tabs = services_.tabs;
  const std::set<std::string> frames = services_.captchas.frames(tab);
  Block block = whole;
  const bool begun = tabs.with(tab, [&](Tab& it) {
    it.turn.emplace();
    it.turn->window = it.window;
    it.turn->isWindow = places.size() > 1;
    if (block.kind == BlockKind::captcha && !it.captcha.typed) it.turn->rounds.emplace(frames, it.loads);
    if (it.opener && !it.url.empty()) block.url = it.url;
    it.turn->held = it.withPerson.has_value();
    it.withPerson = block.word();
  });
  End end;
  if (!begun) return end;
  {
    std::optional<OpenLists> lists;
    if (block.kind != BlockKind::captcha) lists.emplace(tabs, tab);  // captchas distrust a page that was changed
    tell(block, tab, focus(block, tab));
    services_.watch.follow();
    const Base::Task asking("plim.turn", [&] { ask(block, tab, also); });
    const Base::Task dialogs("plim.dialogs", [&] { answerDialogs(tab); });
    end.rounds = follow(block, tab, until);
  }
  try {
    tabs.forgetPassed(tab);  // what the page said to the person
  } catch (const PlimCore::AgentError&) {
    // It goes elsewhere, or is gone.
  }
  tabs.with(tab, [&](Tab& it) {
    if (!it.turn) return;  // another tab of this name
    end.choice = it.turn->end;
    end.onCard = it.turn->onCard;
    end.by = it.turn->by;
    end.unseen = it.turn->unseen;
    if (!end.choice && it.window != it.turn->window) end.window = it.window;
    if (!it.turn->held) it.withPerson.reset();
    it.turn.reset();
  });
  return end;
}

void LiveTurn::closeWindow(const std::string& tab) {
  std::string target;
  if (!services_.tabs.with(tab, [&](Tab& it) { target = it.target; })) return;
  try {
    services_.tabs.call("", "Target.closeTarget", {{"targetId", target}});
  } catch (const PlimCore::AgentError&) {
    // It has just closed itself.
  }
}

bool LiveTurn::isWindow(const std::string& tab) {
  bool is = false;
  services_.tabs.with(tab, [&](Tab& it) { is = it.turn && it.turn->isWindow; });
  return is;
}

void LiveTurn::tell(const Block& block, const std::string& tab, const std::optional<Box>& focus) {
  const PlimCore::Actor* who = PlimCore::Actor::current.get();
  services_.person.turn({tab, block.site(), block.word(), focus},
                        {who ? who->name() : "", block.detail, isWindow(tab)});
}

std::optional<LiveTurn::Box> LiveTurn::focus(const Block& block, const std::string& tab) {
  if (block.kind != BlockKind::captcha) return std::nullopt;
  const PlimCore::BrowserPolicy& policy = services_.policy;
  const BrowserHands::Viewport usual{double(policy.browserViewportWidth), double(policy.browserViewportHeight)};
  return services_.captchas.place(tab, services_.watch.viewport(tab).value_or(usual));
}

int64_t LiveTurn::follow(const Block& block, const std::string& tab, double until) {
  const Base::Clock& clock = Base::bootClock();
  const PlimCore::BrowserPolicy& policy = services_.policy;
  const bool captcha = block.kind == BlockKind::captcha;
  std::optional<Box> shown = focus(block, tab);
  while (!Base::currentStop().stop_requested()) {
    const double left = until - clock.now();
    const double wait = captcha ? std::min(left, policy.browserFocusEvery) : left;
    const bool over =
        services_.tabs.until(tab, wait, [](const Tab& it) { return !goesOn(it) || it.window != it.turn->window; });
    if (over || left <= 0 || !services_.tabs.isOpen(tab)) return 0;
    if (!captcha) continue;
    if (const auto now = focus(block, tab); BrowserHands::moved(shown, now)) {
      tell(block, tab, now);
      shown = now;
    }
    if (const int64_t rounds = lookAtCaptcha(block, tab)) return rounds;
  }
  return 0;
}

int64_t LiveTurn::lookAtCaptcha(const Block& block, const std::string& tab) {
  using Seen = PlimCore::CaptchaRounds::Seen;
  const std::optional<bool> unpassed = services_.captchas.showsWidget(tab);
  if (!unpassed) return 0;
  const std::set<std::string> frames = services_.captchas.frames(tab);
  Seen seen = Seen::going;
  int64_t rounds = 0;
  services_.tabs.with(tab, [&](Tab& it) {
    if (!it.turn || !it.turn->rounds) return;
    seen = it.turn->rounds->look(frames, it.loads, *unpassed, services_.policy.browserCaptchaRounds);
    rounds = it.turn->rounds->rounds();
  });
  const std::string its = "tab " + tab + ": the captcha on " + block.site();
  if (seen == Seen::passed) {
    services_.log(its + " let the tab through after the person's taps");
    end(tab, {Kind::done, {}});
  }
  if (seen != Seen::looped) return 0;
  services_.log(fmt::format("{} came back {} times after the person's taps: a loop", its, rounds));
  return rounds;
}

void LiveTurn::ask(const Block& block, const std::string& tab, const std::vector<AskChoice>& also) {
  const BrowserPerson& person = services_.person;
  bool typed = false;
  services_.tabs.with(tab, [&](Tab& it) { typed = block.kind == BlockKind::captcha && it.captcha.typed; });
  std::vector<AskChoice> choices = {{typed ? Kind::enter : Kind::done, {}}};
  choices.insert(choices.end(), also.begin(), also.end());
  choices.push_back({isWindow(tab) ? Kind::back : Kind::decline, {}});
  const double wait = services_.policy.browserShowWait;
  while (!Base::currentStop().stop_requested()) {
    BrowserPerson::Typed answer;
    if (typed) {
      answer = person.askTyped(PlimCore::TypedCaptcha::question(block), choices, tab, wait);
    } else {
      answer.choice = person.ask(PlimCore::BlockRule::question(block), choices,
                                 PlimCore::CardSight{PlimCore::CardSight::Tab{tab}}, wait);
    }
    if (!answer.choice) return;
    if (answer.choice->kind != Kind::enter) return end(tab, *answer.choice, true);
    const auto letters =
        PlimCore::PersonInputs::value(PlimCore::PersonInput::text, answer.text.value_or(""), services_.policy);
    if (letters && services_.captchas.write(tab, *letters)) return end(tab, *answer.choice, true);
    services_.log("tab " + tab + ": the captcha's letters did not go in (none given, or its field is gone)");
    services_.captchas.shows(tab);  // its page may have drawn another
  }
}

void LiveTurn::answerDialogs(const std::string& tab) {
  std::optional<Stop> next;
  std::set<int64_t> told;
  const auto isNew = [&](const Stop& each) {
    const bool wantsFile = each.event.block.kind == BlockKind::upload && each.way.as<PlimCore::Way::FileFromAgent>();
    return each.event.block.kind == BlockKind::dialog || (wantsFile && !told.contains(each.number));
  };
  const auto opens = [&](const Tab& it) {
    const auto found = std::ranges::find_if(it.stops, isNew);
    if (found != it.stops.end()) next = *found;
    return found != it.stops.end();
  };
  const PlimCore::BrowserPolicy& policy = services_.policy;
  while (!Base::currentStop().stop_requested() && services_.tabs.until(tab, policy.browserShowWait, opens)) {
    if (next->event.block.kind == BlockKind::upload) {
      told.insert(next->number);
      services_.person.ask(PlimWords::phrase("여기서는 파일을 고르지 않아도 돼요. 끝났다고 하면 파일은 따로 물어봐요."),
                           {AskChoice::answering(PlimCore::PageAnswer::accept)}, {}, policy.browserAskWait);
    } else if (!services_.meet(*next, tab)) {
      Base::pause(Base::bootClock(), policy.browserFocusEvery);
    }
  }
}

void LiveTurn::end(const std::string& tab, const AskChoice& choice, bool onCard) {
  services_.tabs.with(tab, [&](Tab& it) {
    if (!goesOn(it)) return;
    it.turn->end = choice;
    it.turn->onCard = onCard;
  });
}

void LiveTurn::unseen(const std::string& tab) {
  services_.tabs.with(tab, [](Tab& it) {
    if (goesOn(it)) it.turn->unseen = true;
  });
}

// The person's hands.

void LiveTurn::hand(BrowserHand hand, std::string device) {
  const std::string tab = hand.tab;
  Base::Monitor::Hold hold(monitor_);
  const bool isPlayed = playing_ && playing_->worker->post([this, hand = std::move(hand), device = std::move(device),
                                                            &texts = playing_->texts, stop = Base::currentStop()] {
    if (!stop.stop_requested()) play(hand, device, texts);
  });
  if (!isPlayed) services_.log(handOn(tab) + " dropped: no turn there");
}

void LiveTurn::play(const BrowserHand& hand, const std::string& device, TurnTexts& texts) {
  bool theirs = false;
  services_.tabs.with(hand.tab, [&](Tab& it) {
    theirs = goesOn(it);
    if (theirs) it.turn->by = device;
  });
  if (!theirs) return services_.log(handOn(hand.tab) + " dropped: no turn there");
  const std::string text = hand.text.value_or("");
  try {
    switch (hand.kind) {
      case BrowserHand::Kind::tap:
        return tap(hand);
      case BrowserHand::Kind::scroll:
        return scroll(hand);
      case BrowserHand::Kind::text:
        if (!text.empty()) texts.insert(hand.tab, text);
        return;
      case BrowserHand::Kind::key:
        if (text == "delete") return texts.remove(hand.tab);
        if (std::ranges::count(BrowserHands::keys, text)) services_.hands.press(hand.tab, text);
        return;
      case BrowserHand::Kind::done:
        return end(hand.tab, {Kind::done, {}});
      case BrowserHand::Kind::decline:
        return end(hand.tab, {Kind::decline, {}});
    }
  } catch (const TabStopped&) {
    // The page took it and asks something.
  } catch (const PlimCore::AgentError& error) {
    services_.log(fmt::format("{}: {} did not work: {}", handOn(hand.tab), Base::textOf(hand.kind), error.what()));
  }
}

void LiveTurn::tap(const BrowserHand& hand) {
  const PlimCore::BrowserPolicy& policy = services_.policy;
  const auto viewport = services_.watch.viewport(hand.tab);
  if (!viewport) return services_.log(handOn(hand.tab) + ": a tap dropped, no picture of the tab yet");
  const auto at = BrowserHands::point(hand.x.value_or(-1), hand.y.value_or(-1), *viewport);
  if (!at) return services_.log(handOn(hand.tab) + ": a tap off the picture dropped");
  const double held = BrowserHands::held(hand.held, policy.browserHandHeld, policy.browserHandHeldMost);
  services_.log(fmt::format("{}: tap at {},{} held {} ms{}", handOn(hand.tab), int64_t(at->first), int64_t(at->second),
                            int64_t(held * 1000), hand.held ? "" : " (not said)"));
  const std::string session = services_.tabs.at(hand.tab).session;
  const auto mouse = [&](std::string_view type, std::string_view button, int64_t count) -> Connection::Step {
    return {"Input.dispatchMouseEvent",
            {{"type", type},
             {"x", at->first},
             {"y", at->second},
             {"button", button},
             {"clickCount", count},
             {"force", BrowserHands::mouseForce}}};
  };
  services_.hands.forget(hand.tab);
  services_.tabs.callAll(session, {mouse("mouseMoved", "none", 0), mouse("mousePressed", "left", 1)});
  Base::pause(Base::bootClock(), held);
  services_.tabs.callAll(session, {mouse("mouseReleased", "left", 1)});
  services_.tabs.with(hand.tab, [](Tab& it) {
    if (it.turn && it.turn->rounds) it.turn->rounds->tapped();
  });
}

void LiveTurn::scroll(const BrowserHand& hand) {
  const auto viewport = services_.watch.viewport(hand.tab);
  const auto at = viewport ? BrowserHands::point(hand.x.value_or(0.5), hand.y.value_or(0.5), *viewport) : std::nullopt;
  if (!at) return;
  const auto [dx, dy] = BrowserHands::scroll(hand.dx.value_or(0), hand.dy.value_or(0), *viewport);
  services_.tabs.call(services_.tabs.at(hand.tab).session, "Input.dispatchMouseEvent",
                      {{"type", "mouseWheel"}, {"x", at->first}, {"y", at->second}, {"deltaX", dx}, {"deltaY", dy}});
}

}  // namespace PlimBrowserEngine
