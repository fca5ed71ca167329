#include "PlimCore/Secrets/SecretErrors.h"

#include "PlimCore/Shared/LogText.h"

namespace PlimCore {
namespace {

/// As a literal in a program's text.
std::string literal(std::string_view text) {
  std::string escaped;
  for (char c : text) {
    if (c == '"' || c == '\\') escaped += '\\';
    escaped += c;
  }
  return "\"" + LogText::oneLine(escaped) + "\"";
}

std::string unknown(const SecretRef& ref) {
  switch (ref.kind) {
    case SecretRef::Kind::seen:
      return "secret " + ref.text + " is not held any more; observe or find the page again for a fresh reference";
    case SecretRef::Kind::named:
      return "the vault has no secret named " + literal(ref.text) + "; the secrets tool lists the names it has";
    case SecretRef::Kind::account:
      return "the vault has no login named " + literal(ref.text) + "; the secrets tool lists the logins (kind login)";
    case SecretRef::Kind::oneTime:
      return "the vault has no 2FA secret for a login named " + literal(ref.text) +
             "; hand_over with kind code asks the person for it";
    case SecretRef::Kind::given:
      return "the code the person gave is used, or was for another field; hand_over with kind code again";
  }
  return {};
}

}  // namespace

SecretUnknown::SecretUnknown(const SecretRef& ref) : SecretError(ref, unknown(ref)) {}

VaultLocked::VaultLocked(const SecretRef& ref)
    : SecretError(ref, "the vault is locked, so " + ref.description() +
                           " was not put in. The person opens it in plim's panel or on their phone; ask them, or hand "
                           "over") {}

NotRevealable::NotRevealable(const SecretRef& ref) : SecretError(ref, ref.description() + " cannot be shown") {}

}  // namespace PlimCore
