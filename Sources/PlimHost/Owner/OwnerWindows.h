#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"

namespace plim_host {

/// Asks for the password of the person's account. Texts are in their language.
struct OwnerQuestion {
  std::string title;  ///< of the window
  std::string reason;
  std::string password;       ///< the name of the field
  std::string yes, no;        ///< buttons
  std::string checking = {};  ///< shows until it is known whether the password is right
  std::string problem = {};   ///< with what was typed before
};
BASE_JSON(OwnerQuestion);

/// The windows in which the owner of this machine is asked. Calls come from any thread, return at once and are followed
/// in their order.
class OwnerWindows {
 public:
  using Answer = std::function<void(std::optional<std::string>)>;

  virtual ~OwnerWindows() = default;
  /// Asks for the account's password, and again in the same window where that was not it: the window stays and keeps
  /// the keyboard until `closePassword`, so that what is typed next goes nowhere else. `answer` gets the password, or
  /// nothing once the window is closed.
  virtual void askPassword(const OwnerQuestion& question, Answer answer) = 0;
  virtual void closePassword() = 0;
  virtual void alert(const std::string& message, const std::string& details) = 0;
};

}  // namespace plim_host
