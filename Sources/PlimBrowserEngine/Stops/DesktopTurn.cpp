#include "PlimBrowserEngine/Stops/DesktopTurn.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimBrowserEngine/Pipe/ShownChrome.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Settings/BrowserPolicy.h"

namespace PlimBrowserEngine {

using PlimCore::AskChoice;
using PlimCore::Block;

DesktopTurn::End DesktopTurn::run(const Block& block, const std::string& tab) {
  if (!possible()) {
    throw PlimCore::BrowserUnavailable("this machine has no screen on which the person could see the page");
  }
  std::vector<Tab> tabs = services_.tabs.handOver(block);
  std::string shown = block.url, back = block.url;
  if (auto its = std::ranges::find(tabs, tab, &Tab::id); its != tabs.end()) {
    if (!its->url.empty()) shown = its->url;
    back = its->url = its->asked.empty() ? shown : its->asked;
  }
  End end;
  struct Again {
    DesktopTurn& turn;
    const std::vector<Tab>& tabs;
    ~Again() {
      turn.services_.tabs.comeBack();
      turn.openAgain(tabs);
    }
  };
  {
    const Again again{*this, tabs};
    end = ask(block, shown);
  }
  end.address = back;
  const std::string how = end.closed    ? "quit Chrome"
                          : !end.choice ? "chose nothing in time"
                                        : "chose " + say(PlimCore::title(*end.choice), PlimWords::Lang::ko);
  services_.log(fmt::format("shown for {} on {} at {}; the person {}; back at {}", block.word(), block.site(),
                            plainAddress(shown), how, plainAddress(back)));
  return end;
}

DesktopTurn::End DesktopTurn::ask(const Block& block, const std::string& address) {
  const PlimCore::BrowserPolicy& policy = services_.policy;
  ShownChrome chrome(services_.chrome, address);
  const std::optional<uint32_t> window = chrome.window(policy.browserLaunchTimeout);
  if (!window) {
    services_.log(fmt::format("no window in {:.1f} s; the card goes without its picture", policy.browserLaunchTimeout));
  }
  Base::Answer<BrowserPerson::Choice> answer;
  const Base::Task card("plim.show", [&] {
    std::optional<PlimCore::CardSight> sight;
    if (window) sight = PlimCore::CardSight{PlimCore::CardSight::Window{*window}};
    answer.settle(services_.person.ask(PlimCore::BlockRule::shown(block),
                                       {{AskChoice::Kind::done, {}}, {AskChoice::Kind::decline, {}}}, sight,
                                       policy.browserShowWait));
  });
  const Base::Clock& clock = Base::monotonicClock();
  while (!Base::currentStop().stop_requested()) {
    if (const auto given = answer.wait(clock, clock.now() + 1)) return {.choice = *given};
    if (chrome.ended()) return {.closed = true};
  }
  return {};
}

void DesktopTurn::openAgain(const std::vector<Tab>& tabs) {
  for (const Tab& each : tabs) {
    if (Base::currentStop().stop_requested()) return;
    if (!each.url.empty()) services_.tabs.openAgain(each);
  }
}

}  // namespace PlimBrowserEngine
