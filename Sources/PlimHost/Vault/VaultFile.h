#pragma once

#include <map>
#include <string>

#include "Base/Files/JSONFile.h"

namespace PlimCore {
struct Policy;
}

/// The person's choices about the vault: the file vault.json. Every call reads it anew. While it cannot be read the
/// standard choices count; only of the vault's place there is none then.
namespace plim_host::VaultFile {

Base::JSONFile<std::map<std::string, std::string>> file();

/// The ids of the places where the vault can lie.
constexpr const char *here = "mac", *shared = "plim", *input = "vault-input";
/// That of the place where it lies. Throws when the file cannot be read.
std::string place();

struct Lock {
  bool on = true;
  double idle = 0;  ///< seconds without a use after which it locks
  bool operator==(const Lock&) const = default;
};
Lock lock(const PlimCore::Policy& policy);

bool passkeyByPhone(const PlimCore::Policy& policy);
bool fillIDs(const PlimCore::Policy& policy);
bool breaches(const PlimCore::Policy& policy);
bool twoFactor(const PlimCore::Policy& policy);

/// Changes one choice. Throws when the file cannot be read or written; then it stays as it is.
void write(const std::string& key, const std::string& value);

}  // namespace plim_host::VaultFile
