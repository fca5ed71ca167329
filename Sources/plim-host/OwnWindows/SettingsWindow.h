#pragma once

#include <functional>
#include <memory>
#include <set>
#include <string>

#include "PlimHost/Person/Outcome.h"
#include "PlimProtocol/History/HistoryView.h"
#include "PlimProtocol/Messages/Options.h"

namespace plim_host {

/// What the settings window shows. It can be thousands of rows, so it is handed on and never copied.
struct SettingsShown {
  PlimProtocol::HostOptions options;
  std::optional<PlimProtocol::HistoryView> history;  ///< once the window asked for it
  int64_t devices = 0;                               ///< that are connected
  int64_t answered = 0;                              ///< grows with each change and each value that was dealt with
  bool operator==(const SettingsShown&) const = default;
};

/// What the person does there goes to the host, and comes back in what is shown next, or to a control that waits for a
/// reply. Called on the thread of the windows; they return at once.
struct SettingsActions {
  using Choice = PlimProtocol::HostOption::Choice;

  std::function<void(const PlimProtocol::ChangeOption&, const Reply&)> change;
  std::function<void(const PlimProtocol::HistoryAsk&)> history;
  std::function<void()> wanted;  ///< the person looks at the window: what it shows should be fresh
  /// Goes on, on any thread, when the owner agreed to the choice.
  std::function<void(const Choice&, std::function<void()> then)> owner;
  /// Opens the form for a new value of the vault; `kept` are the names that are taken.
  std::function<void(const Choice&, const std::set<std::string>& kept)> askValue;
  std::function<void(const std::string& item, const PlimProtocol::KeepLogin&)> askLoginChange;
};

/// What stays the same while the host runs.
struct SettingsGround {
  PlimWords::Lang lang = PlimWords::Lang::ko;
  std::string computer;   ///< its name
  double pressWait = 10;  ///< seconds that a button waits for the host at most
};

/// The window with all options and the history. Any thread may call; calls return at once and are followed in their
/// order.
class SettingsWindow {
 public:
  virtual ~SettingsWindow() = default;
  /// Opens it, or brings it to the front.
  virtual void show(std::shared_ptr<const SettingsShown> shown, const SettingsActions& actions,
                    const SettingsGround& ground) = 0;
  virtual void update(std::shared_ptr<const SettingsShown> shown) = 0;
  /// While it is not, nobody needs to tell it anything.
  virtual bool isOpen() const = 0;
};

}  // namespace plim_host
