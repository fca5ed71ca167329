#pragma once

#include "plim-host/Options/OptionEntry.h"

/// The table of all options, in the order in which they are shown. A subject that gets an option adds an entry to its
/// list, or a list of its own to the table in OptionBook.cpp.
namespace plim_host {

const HostOptionEntries& optionBook();

HostOptionEntries screenOptions();
HostOptionEntries deviceOptions();
HostOptionEntries agentOptions();
HostOptionEntries shellOptions();
HostOptionEntries remoteDoorOptions();
HostOptionEntries signInOptions();
HostOptionEntry agentKeysEntry();  // one of those
HostOptionEntries pillOptions();
HostOptionEntries secretOptions();
HostOptionEntries historyOptions();
HostOptionEntries browserOptions();
HostOptionEntries vaultPlaceOptions();
HostOptionEntries vaultLockOptions();
HostOptionEntries sharedVaultOptions();
HostOptionEntries fillOptions();
HostOptionEntries vaultDeviceOptions();
HostOptionEntries vaultItemOptions();
HostOptionEntries earlierPasswordOptions();
HostOptionEntries vaultHealthOptions();
HostOptionEntries vaultScopeOptions();
HostOptionEntries vaultUseOptions();
HostOptionEntries fileOptions();
HostOptionEntries pairOptions();
HostOptionEntries connectionOptions();
HostOptionEntries macOptions();
HostOptionEntries updateOptions();
HostOptionEntries trailOptions();
HostOptionEntries advancedOptions();

/// What the door for agents elsewhere lacks; missing where it can be opened.
std::optional<PlimWords::Phrase> missingOutsideDoor(const Host& host);
/// Why nobody can come in from elsewhere; missing where that door is open or about to be.
std::optional<PlimWords::Phrase> whyNoOutsideDoor(const Host& host);

}  // namespace plim_host
