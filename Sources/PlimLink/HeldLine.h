#pragma once

#include <functional>
#include <string>

#include "PlimCore/Reach/Backoff.h"

namespace PlimLink {

/// A line to an outside service that is kept up: whenever it ends it is made again, after a wait that grows while it
/// does not come up.
namespace HeldLine {

struct Ended {
  bool wasIn = false;  ///< it was up for a while
  std::string why;
  bool operator==(const Ended&) const = default;
};

struct Services {
  std::function<void(const std::string&)> log;
  /// Waits so many seconds, or until the running task is stopped.
  std::function<void(double)> sleep;
};

/// Runs until the running task is stopped. `hold` makes the line and returns once it has ended.
void run(const std::string& name, PlimCore::Backoff backoff, const Services& services,
         const std::function<Ended()>& hold);

}  // namespace HeldLine
}  // namespace PlimLink
