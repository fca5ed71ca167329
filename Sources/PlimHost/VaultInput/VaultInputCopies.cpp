#include "PlimHost/VaultInput/VaultInputCopies.h"

#include "Base/Text/Text.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimHost/Owner/TerminalOwner.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace plim_host {

using PlimCore::StoredItem;
using PlimVault::KeychainStore;

void VaultInputCopies::remove(KeychainStore& input, const VaultInputCommand::Terminal& terminal) {
  const std::vector<StoredItem> here = storedItems(input);
  std::vector<std::vector<StoredItem>> elsewhere;
  try {
    KeychainStore store(keychainInTerminal());
    elsewhere.push_back(storedItems(store));
  } catch (const std::exception& error) {
    terminal.print("The login keychain was not read (" + std::string(error.what()) + "); its copies stay.");
  }

  const std::vector<std::string> names = removableCopies(here, elsewhere);
  const std::string count = std::to_string(names.size());
  terminal.print("Independent input vault: " + std::to_string(here.size()) + " item(s); " + count +
                 " kept identically elsewhere, " + std::to_string(here.size() - names.size()) + " stay.");
  if (names.empty()) return;
  for (const std::string& name : names) terminal.print(name);
  confirm(terminal, PlimWords::phrase("독립 입력 금고에서 다른 키체인에 같은 값이 있는 %@개를 지워요: %@", count,
                                      Base::joined(names, ", ")));
  for (const std::string& name : names) input.remove(name);
  terminal.print("Removed " + count + " copied item(s).");
}

}  // namespace plim_host
