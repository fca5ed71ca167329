#pragma once

#include "Base/JSON/Record.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Secrets/TextSource.h"

namespace PlimCore {

/// Why a value was hidden. The person may be asked to show the first four kinds; the others are secrets whatever they
/// would say.
enum class SecretWhy {
  likely,      ///< it has a key's shape and one sign speaks for it; it may be a name
  key,         ///< it has a key's shape, and more than one sign speaks for it
  password,    ///< it stands where a password stands, in an address, a command or a setting
  yourRule,    ///< one of the person's own patterns found it
  keyPage,     ///< it was read on a page that shows a key once
  serviceKey,  ///< it has the form of the keys that a service gives out
  keyFile,     ///< it is a private key
  vault        ///< it is kept in the vault
};
constexpr auto textsOf(SecretWhy) {
  using enum SecretWhy;
  return Base::texts<SecretWhy>({{likely, "likely"},
                                 {key, "key"},
                                 {password, "password"},
                                 {yourRule, "your_rule"},
                                 {keyPage, "key_page"},
                                 {serviceKey, "service_key"},
                                 {keyFile, "key_file"},
                                 {vault, "vault"}});
}
constexpr bool mayBeShown(SecretWhy why) { return why <= SecretWhy::yourRule; }

struct HiddenSecret {
  SecretRef ref;
  SecretWhy why = SecretWhy::key;
  TextSource source;

  bool operator==(const HiddenSecret&) const = default;
};

}  // namespace PlimCore
