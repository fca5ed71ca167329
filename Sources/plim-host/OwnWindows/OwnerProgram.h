#pragma once

#include <memory>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimHost/Owner/OwnerWindows.h"

namespace plim_host {

/// Asks the owner in a window of a process of its own, so that the host itself holds no windows.
class OwnerProgram : public OwnerWindows {
 public:
  OwnerProgram();
  ~OwnerProgram() override;
  void askPassword(const OwnerQuestion& question, Answer answer) override;
  void closePassword() override;
  /// Goes to the log.
  void alert(const std::string& message, const std::string& details) override;

  /// The sub-command of that process: reads a question from each line of its input, and prints each password in a line.
  /// It ends with status 1 when the person closes the window.
  static int command(const std::vector<std::string>& arguments);
  static constexpr const char* word = "owner-window";

 private:
  class Window;

  Base::Monitor monitor_;
  std::shared_ptr<Window> window_ GUARDED_BY(monitor_);  // from the first question until it is closed
};

}  // namespace plim_host
