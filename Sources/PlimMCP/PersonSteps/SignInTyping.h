#pragma once

#include <optional>
#include <string>

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimFill/SignIn/VaultCandidate.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// Where an agent signs in.
struct SignInForm {
  PlimCore::SignInPlace at;
  std::string app;
  std::optional<std::string> element;  ///< the account field; the one with the focus when missing

  /// Puts the focus into a page's only password field. True when a password field has it: only the password is asked.
  bool asksPassword(const CoreRunner& runner) const;
  /// False when a login would go nowhere.
  bool takesLogin(const CoreRunner& runner) const;
  /// What the agent does for the person to sign in there themselves.
  const char* byHand() const;
};

/// Enters a login that the person picked, or its password alone where its account stands already. The agent presses the
/// page's button itself.
ToolResult enterLogin(CoreRunner& runner, const Caller& caller, const PlimFill::VaultCandidate& login,
                      const SignInForm& form, bool passwordOnly);

}  // namespace PlimMCP
