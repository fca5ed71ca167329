#pragma once

#include <optional>
#include <string>

namespace PlimCore {

struct CorePolicy;

/// Which agent has the screen. Nobody gives it back: a hold lapses when it is not used for a while, or is old.
class ScreenHold {
 public:
  struct Busy {
    std::string name;   ///< of the holder
    double freeIn = 0;  ///< seconds, at the latest
    bool operator==(const Busy&) const = default;
  };

  /// Takes the screen, or uses it once more; missing when it is the holder's now. `name` is shown to other agents.
  std::optional<Busy> take(const std::string& holder, const std::string& name, double now, const CorePolicy& policy);
  /// Why it could not take it now.
  std::optional<Busy> busy(const std::string& holder, double now, const CorePolicy& policy) const;

 private:
  struct Hold {
    std::string holder;
    std::string name;
    double since = 0;
    double last = 0;
  };
  std::optional<Hold> hold_;
};

}  // namespace PlimCore
