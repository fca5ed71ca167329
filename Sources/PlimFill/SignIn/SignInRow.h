#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimFill/SignIn/KeptPasskey.h"
#include "PlimFill/SignIn/VaultCandidate.h"
#include "PlimWords/Phrase.h"

namespace PlimFill {

/// One way to sign in, as the person chooses among them: a login, a passkey, or both of one account.
struct SignInRow {
  std::optional<VaultCandidate> login;
  std::optional<KeptPasskey> passkey;

  /// The name of the item; the login's when there are two.
  std::optional<std::string> name() const;
  std::optional<std::string> account() const;
  PlimWords::Phrase button() const;
  bool operator==(const SignInRow&) const = default;

  /// The logins in their order, each with its passkey, then the passkeys that go with none of them.
  static std::vector<SignInRow> rows(const std::vector<VaultCandidate>& logins,
                                     const std::vector<KeptPasskey>& passkeys);
};

}  // namespace PlimFill
