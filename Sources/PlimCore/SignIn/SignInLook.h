#pragma once

#include <set>
#include <string>

namespace PlimCore {

/// What a sign-in page shows at one moment.
struct SignInLook {
  bool passwordShown = false;  ///< there is a visible password field
  bool invalid = false;        ///< it, or a field of its form, is marked as wrong
  std::set<std::string> alerts;
  bool operator==(const SignInLook&) const = default;
};

}  // namespace PlimCore
