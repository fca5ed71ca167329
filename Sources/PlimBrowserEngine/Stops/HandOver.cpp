#include "PlimBrowserEngine/Stops/HandOver.h"

#include <algorithm>
#include <cmath>

#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using PlimCore::AskChoice;
using PlimCore::Block;
using PlimCore::BlockKind;
using PlimCore::BrowserBlocked;
using PlimCore::Way;
using Plain = BrowserBlocked::End::Plain;
using Kind = AskChoice::Kind;
namespace BlockRule = PlimCore::BlockRule;

namespace {

std::string said(const std::optional<AskChoice>& choice) {
  return choice ? say(PlimCore::title(*choice), PlimWords::Lang::ko) : "nothing in time";
}

BlockRule::HandedOver handedOver(const Block& block, const std::string& tab) {
  const PlimCore::Actor* agent = PlimCore::Actor::current.get();
  return {block, tab, agent ? agent->identity().value_or("") : ""};
}

}  // namespace

HandOver::HandOver(Services services)
    : services_(std::move(services)),
      live_({services_.tabs, services_.reader, services_.hands, services_.watch, services_.captchas, services_.person,
             services_.policy, services_.hide,
             [this](const auto& dialog, const auto& tab) { return answered(dialog, tab); }, services_.log}),
      desktop_({services_.chrome, services_.tabs, services_.person, services_.policy, services_.log}) {}

void HandOver::meet(const Stop& stop, const std::string& tab) {
  const Block& block = stop.event.block;
  std::vector<AskChoice> choices = stop.way.as<Way::AskPerson>()->choices;
  bool looped = false;
  if (block.kind == BlockKind::captcha) {
    {
      Base::Monitor::Hold hold(monitor_);
      looped = looping_.contains(block.site());
    }
    if (looped) choices = BlockRule::afterLoop(std::move(choices));
    bool typed = false;
    services_.tabs.with(tab, [&](Tab& it) { typed = it.captcha.typed; });
    if (!typed) choices = BlockRule::mouseFirst(std::move(choices));
  }
  choices = offered(std::move(choices));
  const bool takesTurn = std::ranges::count(choices, Kind::live, &AskChoice::kind) > 0;
  if (takesTurn && (choices.front().kind == Kind::live || !services_.person.getsCards())) {
    std::erase_if(choices,
                  [](const AskChoice& each) { return each.kind != Kind::show && each.kind != Kind::ownChrome; });
    return live(stop, tab, choices);
  }
  const double wait = services_.policy.browserAskWait;
  const PlimWords::Phrase question = looped ? BlockRule::looped(block) : BlockRule::question(block);
  Stop answered = stop;
  std::optional<AskChoice> choice;
  if (stop.text) {
    BrowserPerson::Typed typed = services_.person.askText(question, choices, *stop.text, wait);
    choice = typed.choice;
    if (typed.text && !typed.text->empty()) answered.text = std::move(typed.text);
  } else {
    choice = services_.person.ask(question, choices, {}, wait);
  }
  services_.log("tab " + tab + ": " + block.word() + " on " + plainAddress(block.url) + ": the person chose " +
                said(choice));
  if (!choice) throw BrowserBlocked(block, {services_.person.getsCards() ? Plain::unanswered : Plain::nobody});
  follow(*choice, answered, tab);
}

std::vector<AskChoice> HandOver::offered(std::vector<AskChoice> choices) const {
  if (desktop_.possible()) return choices;
  std::erase(choices, AskChoice{Kind::show, {}});
  return choices;
}

void HandOver::follow(const AskChoice& choice, const Stop& stop, const std::string& tab) {
  const Block& block = stop.event.block;
  services_.tabs.with(tab, [&](Tab& it) { it.drop(stop); });
  if (choice.answer) return services_.answers.give(*choice.answer, stop, tab, "the person");
  if (choice.kind == Kind::live) return live(stop, tab, {});
  if (choice.kind == Kind::show) return show(stop, tab);
  if (block.kind == BlockKind::captcha) {
    services_.tabs.with(tab, [&](Tab& it) { it.captcha.declined.insert(block.url); });
  }
  services_.answers.refuse(stop, tab);
  if (choice.kind != Kind::ownChrome) throw BrowserBlocked(block, {Plain::declined});
  throw BrowserBlocked(block, {BrowserBlocked::End::OwnChrome{services_.person.ownChrome}});
}

void HandOver::live(const Stop& stop, const std::string& tab, const std::vector<AskChoice>& also) {
  const Block& block = stop.event.block;
  services_.tabs.with(tab, [&](Tab& it) { it.drop(stop); });
  const LiveTurn::End end = live_.run(block, tab, also);
  if (end.rounds) return loop(stop, tab, end.rounds, also);
  services_.log("tab " + tab + ": the person's turn for " + block.word() + " on " + block.site() +
                " ended: " + (end.unseen ? "nobody could see it" : said(end.choice)));
  if (end.unseen) throw BrowserBlocked(block, {Plain::nobody});
  if (!end.choice) throw BrowserBlocked(block, {BrowserBlocked::End::Unfinished{std::floor(end.seconds)}});
  if (end.choice->kind != Kind::done && end.choice->kind != Kind::enter) return follow(*end.choice, stop, tab);
  finished(block, tab);
  if (end.choice->kind == Kind::enter) {
    return services_.tabs.note(tab, "the person wrote the captcha picture's letters into its field on " + block.site() +
                                        "; the form is not sent yet: send it as you would (its button)");
  }
  std::string address = block.url;
  services_.tabs.with(tab, [&](Tab& it) { address = it.url; });
  services_.tabs.note(tab, "the person did the " + block.word() + " on " + block.site() +
                               " in this tab; it is as they left it, at " + toldAddress(address));
}

void HandOver::loop(const Stop& stop, const std::string& tab, int64_t rounds, std::vector<AskChoice> also) {
  const Block& block = stop.event.block;
  {
    Base::Monitor::Hold hold(monitor_);
    looping_.insert(block.site());
  }
  also.push_back({Kind::decline, {}});
  const auto choice = services_.person.ask(BlockRule::looped(block), offered(BlockRule::afterLoop(std::move(also))), {},
                                           services_.policy.browserAskWait);
  services_.log("tab " + tab + ": captcha on " + block.site() + " looped " + std::to_string(rounds) +
                " times on the tab; the person chose " + said(choice));
  if (!choice) throw BrowserBlocked(block, {BrowserBlocked::End::Looped{rounds}});
  follow(*choice, stop, tab);
}

void HandOver::show(const Stop& stop, const std::string& tab) {
  const Block& block = stop.event.block;
  const DesktopTurn::End end = desktop_.run(block, tab);
  if (end.closed) throw BrowserBlocked(block, {Plain::closed});
  if (!end.choice)
    throw BrowserBlocked(block, {BrowserBlocked::End::Unfinished{std::floor(services_.policy.browserShowWait)}});
  if (end.choice->kind != Kind::done) throw BrowserBlocked(block, {Plain::declined});
  finished(block, tab);
  services_.tabs.note(tab, "the person did the " + block.word() + " on " + block.site() +
                               " in Chrome on the screen; the tab is at " + toldAddress(end.address) + " again");
}

void HandOver::finished(const Block& block, const std::string& tab) {
  {
    Base::Monitor::Hold hold(monitor_);
    forget(handedOver(block, tab));
    done_.push_back({handedOver(block, tab), Base::monotonicClock().now()});
  }
  try {
    services_.tabs.settle(tab);  // what they did last may have begun another page
  } catch (const PlimCore::AgentError&) {
    // The next step in the tab tells.
  }
}

bool HandOver::answered(const Stop& dialog, const std::string& tab) {
  try {
    meet(dialog, tab);
  } catch (const BrowserBlocked& blocked) {
    return blocked.end != BrowserBlocked::End{Plain::unanswered} && blocked.end != BrowserBlocked::End{Plain::nobody};
  } catch (const PlimCore::AgentError&) {
    return false;
  }
  return true;
}

bool HandOver::justDid(const Block& block, const std::string& tab) {
  Base::Monitor::Hold hold(monitor_);
  return forget(handedOver(block, tab));
}

/// True when the person did it lately. What is longer ago goes too.
bool HandOver::forget(const BlockRule::HandedOver& what) {
  const double since = Base::monotonicClock().now() - services_.policy.browserHandOverQuiet;
  std::erase_if(done_, [&](const Done& each) { return each.at <= since; });
  return std::erase_if(done_, [&](const Done& each) { return BlockRule::isSame(each.what, what); }) > 0;
}

}  // namespace PlimBrowserEngine
