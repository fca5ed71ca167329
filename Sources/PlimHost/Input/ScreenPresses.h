#pragma once

#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

#include "Base/Time/Clock.h"

namespace PlimCore {
struct Policy;
class ShellJob;
}  // namespace PlimCore

namespace plim_host {

/// Whose a press on this desktop is, for those who have to know. While an agent's command works the screen, as xdotool
/// does, what comes from a program can be the agent's. Any thread.
class ScreenPresses {
 public:
  ScreenPresses(const PlimCore::Policy& policy, const Base::Clock& clock) : policy_(policy), clock_(clock) {}

  /// A key or button of the person's own devices went down.
  void byPerson();
  /// An agent's command was started.
  void started(std::string_view command, std::weak_ptr<PlimCore::ShellJob> job);
  /// Whether what is pressed now is the person's for certain.
  bool arePersons();

 private:
  const PlimCore::Policy& policy_;
  const Base::Clock& clock_;
  std::mutex lock_;
  double last_ = -1e9;                                   // guarded by lock_, as below
  std::vector<std::weak_ptr<PlimCore::ShellJob>> jobs_;  // that work the screen
};

}  // namespace plim_host
