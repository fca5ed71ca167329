#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"

namespace PlimCore {
struct Policy;
class SecretStore;
}  // namespace PlimCore

/// Takes the file that another password manager exported into the vault.
namespace plim_host::VaultImport {

/// `plim-host vault open | import FILE [--without-notes]`
int command(const std::vector<std::string>& arguments);

struct Importing {
  PlimCore::SecretStore& vault;
  const PlimCore::Policy& policy;
  std::function<std::optional<std::string>()> confirm;  ///< asks the owner; says why not
  std::function<void(const std::string&)> print;        ///< a line
  bool withoutNotes = false;
};
/// Shows what would come in, and keeps it once the owner agrees; kept passwords stay as they are. Throws what is wrong
/// with the file or the vault.
void run(const Base::Path& file, const Importing& importing);

}  // namespace plim_host::VaultImport
