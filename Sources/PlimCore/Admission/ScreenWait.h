#pragma once

#include <exception>
#include <map>
#include <optional>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Admission.h"

namespace PlimCore {

/// One wait before an action that was held back is tried again within its call.
struct ScreenWait {
  enum class Kind {
    otherAgent,  ///< for the one that has the screen
    person       ///< for the person to let go of the keyboard and pointer
  };

  Kind kind = Kind::otherAgent;
  double seconds = 0;

  /// Missing when trying again in this call makes no sense.
  static std::optional<ScreenWait> of(const Admission& admission, const Action& action, double now,
                                      const CorePolicy& policy);
  static std::optional<ScreenWait> of(const std::exception& error, const Action& action, const CorePolicy& policy);
  /// Whether the action still means the same after a wait; a point on the screen does not, and a command is not sent
  /// twice.
  static bool outlasts(const Action& action);
  /// The longest that one call waits.
  static double most(Kind kind, const CorePolicy& policy);

  bool operator==(const ScreenWait&) const = default;

  /// What one call may still wait, of each kind.
  class Budget {
   public:
    explicit Budget(const CorePolicy& policy);
    /// False, and nothing is used up, when the wait is too long for the budget or for the call.
    bool take(const ScreenWait& wait, double callLeft);

   private:
    std::map<Kind, double> left_;
  };
};

}  // namespace PlimCore
