#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimBrowserEngine/Stops/DesktopTurn.h"
#include "PlimBrowserEngine/Stops/LiveTurn.h"
#include "PlimBrowserEngine/Stops/PageAnswers.h"
#include "PlimCore/Browser/BlockRule.h"

namespace PlimBrowserEngine {

/// Has the person meet what holds up a tab: with a word on a card, in the tab itself, or in a window of this desktop.
/// Any thread.
class HandOver {
 public:
  /// All of it outlives this.
  struct Services {
    Chrome& chrome;
    Tabs& tabs;
    PageReader& reader;
    Hands& hands;
    TabWatch& watch;
    Captchas& captchas;
    PageAnswers& answers;
    const BrowserPerson& person;
    const PlimCore::BrowserPolicy& policy;
    std::function<void(const std::string& tab, const PageObject& field)> hide;  ///< what it holds, from agents
    std::function<void(const std::string&)> log;
  };

  explicit HandOver(Services services);

  /// For a stop about which the person is to be asked. Throws BrowserBlocked unless it is done.
  void meet(const Stop& stop, const std::string& tab);
  /// They did the same a moment ago. True once for what they did: handed over again, it is asked again.
  bool justDid(const PlimCore::Block& block, const std::string& tab);
  LiveTurn& live() { return live_; }

 private:
  using Choices = std::vector<PlimCore::AskChoice>;
  struct Done {
    PlimCore::BlockRule::HandedOver what;
    double at = 0;  ///< since 1970
  };

  /// Those that can be followed here.
  Choices offered(Choices choices) const;
  void follow(const PlimCore::AskChoice& choice, const Stop& stop, const std::string& tab);
  void live(const Stop& stop, const std::string& tab, const Choices& also);
  void show(const Stop& stop, const std::string& tab);
  /// The captcha came back so often; the person chooses another way.
  void loop(const Stop& stop, const std::string& tab, int64_t rounds, Choices also);
  void finished(const PlimCore::Block& block, const std::string& tab);
  bool forget(const PlimCore::BlockRule::HandedOver& what) HOLDING(monitor_);
  /// A dialog during the person's turn.
  bool answered(const Stop& dialog, const std::string& tab);

  const Services services_;
  Base::Monitor monitor_;
  std::vector<Done> done_ GUARDED_BY(monitor_);         // what the person did lately, until an agent asks again
  std::set<std::string> looping_ GUARDED_BY(monitor_);  // sites whose captcha takes no taps in a tab
  LiveTurn live_;
  DesktopTurn desktop_;
};

}  // namespace PlimBrowserEngine
