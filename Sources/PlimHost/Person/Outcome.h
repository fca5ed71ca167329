#pragma once

#include <functional>
#include <string>

namespace plim_host {

/// What became of something that the person did in a window, for the control that sent it.
struct Outcome {
  bool isDone = true;
  std::string said = {};  ///< what they read about it; never empty for what was not done
  bool operator==(const Outcome&) const = default;
};

/// Gets the outcome once, on any thread. Empty where nobody waits for it.
using Reply = std::function<void(const Outcome&)>;

}  // namespace plim_host
