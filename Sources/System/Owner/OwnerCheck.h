#pragma once

#include <functional>
#include <optional>
#include <string>

#include "Base/Files/Files.h"

namespace System {

/// Asks the machine whether the user who runs the program is there in person, by the machine's own rules: a password,
/// a fingerprint, whatever they want.
class OwnerCheck {
 public:
  enum class Outcome {
    confirmed,
    refused,
    cancelled,
    noPassword  ///< refused, and perhaps no password can be right: this machine itself has none for the account
  };
  /// Asks the person for a password; missing when they would not give one.
  using Password = std::function<std::optional<std::string>()>;

  /// `rules` is a folder of rules in place of the machine's, for tests; its program "passwd" tells of the account.
  explicit OwnerCheck(Base::Path rules = {}) : rules_(std::move(rules)) {}

  /// Waits for the person without a limit; a running call that is stopped is cancelled once `password` returns. Throws
  /// std::runtime_error when nobody can be asked. A program that an agent's shell started is refused without a
  /// question: it could have brought rules of its own.
  Outcome ask(const Password& password) const;
  /// Whether that is the password that this machine itself keeps for the account. What else confirms them can be a code
  /// that is another one the next time.
  bool keeps(const std::string& password) const;

 private:
  const Base::Path rules_;
};

}  // namespace System
