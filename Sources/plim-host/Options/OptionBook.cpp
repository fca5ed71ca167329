#include "plim-host/Options/OptionBook.h"

#include <algorithm>
#include <iterator>

namespace plim_host {

const HostOptionEntries& optionBook() {
  static const HostOptionEntries book = [] {
    HostOptionEntries book;
    for (auto list : {screenOptions,
                      deviceOptions,
                      agentOptions,
                      shellOptions,
                      remoteDoorOptions,
                      signInOptions,
                      pillOptions,
                      secretOptions,
                      historyOptions,
                      browserOptions,
                      vaultPlaceOptions,
                      vaultLockOptions,
                      sharedVaultOptions,
                      fillOptions,
                      vaultDeviceOptions,
                      vaultItemOptions,
                      earlierPasswordOptions,
                      vaultHealthOptions,
                      vaultScopeOptions,
                      vaultUseOptions,
                      fileOptions,
                      pairOptions,
                      connectionOptions,
                      macOptions,
                      updateOptions,
                      trailOptions,
                      advancedOptions}) {
      std::ranges::move(list(), std::back_inserter(book));
    }
    return book;
  }();
  return book;
}

}  // namespace plim_host
