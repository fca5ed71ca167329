#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Vault/OneTimeSecret.h"
#include "PlimFill/Import/ImportRead.h"

namespace PlimCore {
struct FillPolicy;
}

namespace PlimFill {

/// An item as another app hands it over.
struct ExchangedItem {
  struct Login {
    std::string account, password;
    bool operator==(const Login&) const = default;
  };
  struct Code {
    std::string secret;  ///< the seed's bytes
    PlimCore::OneTimeSecret::Algorithm algorithm = PlimCore::OneTimeSecret::Algorithm::sha1;
    int64_t digits = 6;
    int64_t period = 30;  ///< seconds
    std::string account, issuer;
    bool operator==(const Code&) const = default;
  };
  struct Key {
    PlimCore::Passkey passkey;
    std::optional<std::string> key;  ///< the private one, when it was handed over
    bool operator==(const Key&) const = default;
  };

  std::string title;
  std::vector<std::string> sites;
  std::vector<Login> logins;
  std::vector<Code> codes;
  std::vector<std::string> notes;
  std::vector<Key> passkeys;
  std::vector<std::string> others;       ///< the kinds of what is not taken in
  std::vector<std::string> fields = {};  ///< the names of those that hold something nobody takes in
  bool operator==(const ExchangedItem&) const = default;
};

namespace ImportFile {

/// The same as a file gives. Throws Refusal when there are more than the vault can hold.
ImportRead exchange(const std::vector<ExchangedItem>& items, const std::string& from,
                    const PlimCore::FillPolicy& policy);

}  // namespace ImportFile

}  // namespace PlimFill
