#pragma once

#include <string>

#include "PlimCore/SignIn/SignInLook.h"
#include "PlimCore/Vault/SecretStore.h"

namespace PlimFill {

enum class SignInOutcome { refused, passed, open };
constexpr auto textsOf(SignInOutcome) {
  return Base::texts<SignInOutcome>(
      {{SignInOutcome::refused, "refused"}, {SignInOutcome::passed, "passed"}, {SignInOutcome::open, "open"}});
}

/// Learns from what a page shows whether the site took a password.
class SignInWatch {
 public:
  /// `name` is the vault item's, `place` where its password went, `baseline` what the page showed before that.
  SignInWatch(std::string name, std::string place, double started, PlimCore::SignInLook baseline)
      : name(std::move(name)),
        place(std::move(place)),
        started(started),
        baseline(std::move(baseline)),
        sawPassword_(this->baseline.passwordShown) {}

  const std::string name, place;
  const double started;  ///< seconds
  const PlimCore::SignInLook baseline;

  /// What the latest look tells.
  SignInOutcome judge(const PlimCore::SignInLook& look);

 private:
  bool sawPassword_;
};

/// Keeps on a login that a site refused its password, or that one took it again. The login may have been renamed since.
/// False when nothing had to be written.
bool signedIn(PlimCore::SecretStore& store, const std::string& name, SignInOutcome outcome,
              const PlimCore::RefusedSignIn& refusal);
/// The person has seen it.
void dismissRefused(PlimCore::SecretStore& store, const std::string& name);

}  // namespace PlimFill
