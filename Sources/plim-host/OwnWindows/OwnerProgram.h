#pragma once

#include <vector>

#include "PlimHost/Owner/MacOwner.h"
#include "PlimWords/Phrase.h"

namespace plim_host {

/// Asks the owner in a window of a process of its own, so that the host can ask from any thread and take a question
/// back, and holds no windows.
class OwnerProgram : public OwnerWindows {
 public:
  explicit OwnerProgram(PlimWords::Lang language) : language_(language) {}

  std::optional<std::string> password(const std::string& reason) override;
  void alert(const std::string& message, const std::string& details) override;

  /// The sub-command of that process: takes the question from its input, and prints the answer. Gives the exit status.
  static int command(const std::vector<std::string>& arguments);
  static constexpr const char* word = "owner-window";

 private:
  const PlimWords::Lang language_;
};

}  // namespace plim_host
