#pragma once

#include <atomic>
#include <optional>
#include <string>
#include <utility>

#include "PlimBrowserEngine/Stops/HandOver.h"

namespace PlimBrowserEngine {

/// What holds up tabs: dialogs, downloads, file fields, new windows, and what only a person can do. Any thread.
class Stops {
 public:
  /// References outlive the stops.
  struct Services {
    Chrome& chrome;
    Tabs& tabs;
    PageReader& reader;
    Hands& hands;
    TabWatch& watch;
    const PlimCore::BrowserPolicy& policy;
    BrowserPerson person;
    Base::Path folder;                                                          ///< plim's own
    std::function<void(const std::string& tab, const PageObject& field)> hide;  ///< what it holds, from agents
    std::function<void(const std::string&)> log;
  };

  explicit Stops(Services services);

  const Base::Path& downloads() const { return downloads_.folder(); }

  /// What the browser before was loading does not come any more.
  void restarted();
  /// Notices what an event of the browser holds up; it never waits.
  void event(const Connection::Event& event);
  /// Before pages can open windows: those that the person is asked about wait for the answer.
  void holdWindows();
  /// Waits until the tab is free to go on. Throws BrowserBlocked when it is not.
  void settle(const std::string& tab);
  /// What is to be done in a tab: something in its page, another page opened, or nothing but reading.
  enum class Wish { act, leave, look };
  /// Meets what held the tab up and is in the way of that: always dialogs, and for acting all else.
  void clear(const std::string& tab, Wish wish = Wish::act);
  /// A block that the agent reports: the page's address when it is over, missing when the person has the tab.
  std::optional<std::string> reported(const PlimCore::Block& block, const std::string& tab);
  /// The tab that is the person's turn.
  LiveTurn& turn() { return handOver_.live(); }
  /// Whatever waits for the person ends, and nothing new begins.
  void end();

 private:
  std::optional<std::pair<std::string, PlimCore::BlockEvent>> blocked(const Connection::Event& event);
  /// A captcha that did not pass by itself.
  void found(const std::string& tab, const PlimCore::Block& captcha);
  void add(const std::string& tab, Stop stop);
  /// Carries a stop in a task of its own, and waits for it as long as a call may.
  void carryOn(const std::string& tab, const Stop& stop);
  void through(const Stop& stop, const std::string& tab);
  /// The same for a stop that leaves the page as it is: the tab goes on at that time on the clock, and hears later how
  /// it ended.
  void carryBeside(const std::string& tab, const Stop& stop, double until);
  /// Adds the question about a new window once its address is known.
  void addWindow(const std::string& tab, Stop stop);
  /// The page asks for more than the person is asked at once.
  bool isCrowded(const std::string& tab);

  Tabs& tabs_;
  const PlimCore::BrowserPolicy& policy_;
  const BrowserPerson person_;
  const std::function<void(const std::string&)> log_;
  Downloads downloads_;
  std::atomic<int64_t> last_ = 0;
  HeldWindows windows_;
  PageAnswers answers_;
  Captchas captchas_;
  HandOver handOver_;
  Base::Tasks work_{"plim.stops"};  // ends first
};

}  // namespace PlimBrowserEngine
