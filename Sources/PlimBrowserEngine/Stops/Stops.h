#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "PlimBrowserEngine/Stops/DesktopTurn.h"
#include "PlimBrowserEngine/Stops/Downloads.h"
#include "PlimBrowserEngine/Stops/LiveTurn.h"
#include "PlimCore/Browser/BlockRule.h"

namespace PlimBrowserEngine {

/// What holds up tabs: dialogs, downloads, file fields, new windows, and what only a person can do. Any thread.
class Stops {
 public:
  /// References outlive the stops.
  struct Services {
    Chrome& chrome;
    Tabs& tabs;
    Hands& hands;
    TabWatch& watch;
    const PlimCore::Policy& policy;
    BrowserPerson person;
    Base::Path folder;  ///< plim's own
    std::function<void(const std::string&)> log;
  };

  explicit Stops(Services services);

  const Base::Path& downloads() const { return downloads_.folder(); }

  /// Notices what an event of the browser holds up; it never waits.
  void event(const Connection::Event& event);
  /// Waits until the tab is free to go on. Throws BrowserBlocked when it is not.
  void settle(const std::string& tab);
  /// What is to be done in a tab: something in its page, another page opened, or nothing but reading.
  enum class Wish { act, leave, look };
  /// Meets what held the tab up and is in the way of that: always dialogs, and for acting all else.
  void clear(const std::string& tab, Wish wish = Wish::act);
  /// A block that the agent reports: the page's address when it is over, missing when the person has the tab.
  std::optional<std::string> reported(const PlimCore::Block& block, const std::string& tab);
  /// The tab that is the person's turn.
  LiveTurn& turn() { return turn_; }
  /// Whatever waits for the person ends, and nothing new begins.
  void end();

 private:
  std::optional<std::pair<std::string, PlimCore::BlockEvent>> blocked(const Connection::Event& event);
  /// A captcha that did not pass by itself.
  void found(const std::string& tab, const PlimCore::Block& captcha);
  /// A dialog during the person's turn; false when they did not answer.
  bool meet(const Stop& dialog, const std::string& tab);
  void add(const std::string& tab, Stop stop);
  void remove(const std::string& tab, int64_t number);
  /// Carries a stop in a task of its own, and waits for it as long as a call may.
  void carryOn(const std::string& tab, const Stop& stop);
  void through(const Stop& stop, const std::string& tab);
  void ask(const Stop& stop, const std::string& tab);
  /// Those that can be followed here.
  std::vector<PlimCore::AskChoice> offered(std::vector<PlimCore::AskChoice> choices) const;
  /// What the person chose on a card. Throws BrowserBlocked unless it is done.
  void follow(const PlimCore::AskChoice& choice, const Stop& stop, const std::string& tab);
  void live(const Stop& stop, const std::string& tab, const std::vector<PlimCore::AskChoice>& also);
  void show(const Stop& stop, const std::string& tab);
  /// The captcha came back so often; the person chooses another way.
  void loop(const Stop& stop, const std::string& tab, int64_t rounds, std::vector<PlimCore::AskChoice> also);
  void finished(const PlimCore::Block& block, const std::string& tab);
  void carry(PlimCore::PageAnswer answer, const Stop& stop, const std::string& tab, const std::string& by);
  void decline(const Stop& stop, const std::string& tab);
  void adopt(const std::string& window, const Stop& stop, const std::string& opener, const std::string& by);

  Tabs& tabs_;
  const PlimCore::Policy& policy_;
  const BrowserPerson person_;
  const std::function<void(const std::string&)> log_;
  Downloads downloads_;
  std::atomic<int64_t> last_ = 0;
  std::mutex lock_;
  std::optional<PlimCore::BlockRule::Done> done_;  // guarded by lock_, as below; what the person did last
  std::set<std::string> looping_;                  // sites whose captcha takes no taps in a tab
  Captchas captchas_;
  LiveTurn turn_;
  DesktopTurn desktop_;
  Base::Tasks work_{"plim.stops"};  // ends first
};

}  // namespace PlimBrowserEngine
