#pragma once

#include <atomic>
#include <optional>
#include <string>

#include "PlimBrowserEngine/Stops/BrowserPerson.h"
#include "PlimBrowserEngine/Stops/Downloads.h"
#include "PlimBrowserEngine/Tabs/Tabs.h"

namespace PlimBrowserEngine {

/// What holds up tabs: dialogs, downloads, file fields, new windows, and what only a person can do. Any thread.
class Stops {
 public:
  Stops(Tabs& tabs, const PlimCore::Policy& policy, BrowserPerson person, const Base::Path& folder,
        std::function<void(const std::string&)> log);

  const Base::Path& downloads() const { return downloads_.folder(); }

  /// Notices what an event of the browser holds up; it never waits.
  void event(const Connection::Event& event);
  /// Waits until the tab is free to go on. Throws BrowserBlocked when it is not.
  void settle(const std::string& tab);
  /// Meets what held the tab up before anything new is done in it. Whoever only looks waits for nothing but dialogs.
  void clear(const std::string& tab, bool onlyLooks = false);
  /// A block that the agent reports: the page's address when it is over, missing when the person has the tab.
  std::optional<std::string> reported(const PlimCore::Block& block, const std::string& tab);

 private:
  std::optional<std::pair<std::string, PlimCore::BlockEvent>> blocked(const Connection::Event& event);
  void add(const std::string& tab, Stop stop);
  void remove(const std::string& tab, int64_t number);
  /// Carries a stop in a task of its own, and waits for it as long as a call may.
  void carryOn(const std::string& tab, const Stop& stop);
  void through(const Stop& stop, const std::string& tab);
  void carry(PlimCore::PageAnswer answer, const Stop& stop, const std::string& tab, const std::string& by);
  void decline(const Stop& stop, const std::string& tab);
  void follow(const std::string& target, const Stop& stop, const std::string& opener, const std::string& by);

  Tabs& tabs_;
  const PlimCore::Policy& policy_;
  const BrowserPerson person_;
  const std::function<void(const std::string&)> log_;
  Downloads downloads_;
  std::atomic<int64_t> last_ = 0;
  Base::Tasks work_{"plim.stops"};  // ends first
};

}  // namespace PlimBrowserEngine
