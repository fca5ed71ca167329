#pragma once

#include <optional>
#include <set>
#include <string>

namespace PlimCore {

struct Policy;

/// Which agent has the screen. Nobody gives it back: a hold lapses when it is not used for a while, or is old. Agents
/// in different applications take turns within a moment, unless the one has left a menu open.
class ScreenHold {
 public:
  struct Busy {
    std::string name;   ///< of the holder
    double freeIn = 0;  ///< seconds, at the latest
    bool operator==(const Busy&) const = default;
  };

  struct Agent {
    std::string holder;
    std::string name;                ///< shown to other agents
    std::optional<std::string> app;  ///< in which it wants to act, as far as anybody knows
  };
  /// Takes the screen, or uses it once more; missing when it is the agent's now.
  std::optional<Busy> take(const Agent& agent, double now, const Policy& policy);
  /// Once after the screen came to the holder from another agent: the applications in which agents have worked. One of
  /// them may be in front now. Empty otherwise.
  std::set<std::string> takenFrom(const std::string& holder);
  /// An action has ended, perhaps with a menu open that another application's would close.
  void used(const std::string& holder, double now, bool menuOpen);

 private:
  struct Hold {
    Agent agent;
    double since = 0;
    double last = 0;
    bool menuOpen = false;
    bool isNew = false;  ///< it came from another agent
  };
  std::optional<Hold> hold_;
  std::set<std::string> apps_;
};

}  // namespace PlimCore
