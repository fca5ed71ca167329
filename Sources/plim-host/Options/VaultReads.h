#pragma once

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/SwitchStore.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "plim-host/Loop/Event.h"
#include "plim-host/Options/Options.h"

namespace PlimCore {
struct Policy;
class SwitchStore;
}  // namespace PlimCore

/// Work on the vault that the person asked for. It may ask a server, so the loop does not wait for it: it runs aside,
/// the vault is read afresh, and everybody's rows follow.
namespace plim_host {

class NotesRead;

struct VaultJob {
  OptionAsker asker;
  std::function<void()> work;                             ///< on a thread of its own
  std::function<std::string(const std::exception&)> why;  ///< what the asker reads when it fails
};

/// Other devices have the vault too.
bool isVaultShared(const Host& host);

void readVault(Host& host, std::optional<VaultJob> after = {});

/// An agent or the person changed an item.
Event vaultChanged();

/// Keeps what was typed on a device or at this desktop. A changed note comes beside the kept one where that has a text
/// by now which is not in `read`; without it, which the device had not read.
void keepValue(Host& host, const PlimProtocol::KeepValue& value, const std::string& who, const OptionAsker& asker,
               std::shared_ptr<NotesRead> read = {});
/// Puts items into one collection alone, or into none.
void shelve(Host& host, const std::vector<std::string>& names, const std::optional<std::string>& collection,
            const std::string& who, const OptionAsker& asker);
/// A device becomes one of the shared vault's.
void joinVault(Host& host, const PlimProtocol::JoinVault& join, const std::string& who, const OptionAsker& asker);

/// Tells the asker alone what became of it. A device gets its options with that at once, however long they are; the one
/// with that key also when it is back on another link.
void tell(Host& host, const OptionAsker& asker, const Outcome& outcome, const std::optional<std::string>& key = {});
PlimWords::Lang languageOf(const Host& host, const OptionAsker& asker);
/// The key of the device that asks; missing for somebody at this desktop.
std::optional<std::string> keyOf(const Host& host, const OptionAsker& asker);

}  // namespace plim_host
