#pragma once

#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimHost/Owner/OwnerWindows.h"

namespace plim_host {

/// Asks the owner in a window of a process of its own, so that the host itself holds no windows.
class OwnerProgram : public OwnerWindows {
 public:
  void askPassword(const OwnerQuestion& question, Answer answer) override;
  void closePassword() override;
  /// Goes to the log.
  void alert(const std::string& message, const std::string& details) override;

  /// The sub-command of that process: reads the question from its input, and prints the password. Gives the exit
  /// status.
  static int command(const std::vector<std::string>& arguments);
  static constexpr const char* word = "owner-window";

 private:
  Base::Monitor monitor_;
  Base::Task asking_ GUARDED_BY(monitor_);
};

}  // namespace plim_host
