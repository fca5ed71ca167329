#pragma once

#include <memory>
#include <optional>
#include <string>

#include "PlimWords/Phrase.h"

namespace System {
class Keychain;
}

namespace plim_host {

/// Has the owner of this machine confirm in the terminal in which a command runs, where they read the reason. Nothing
/// when they did, else the text to print.
std::optional<std::string> confirmInTerminal(const PlimWords::Phrase& reason);

/// The person's keychain. Where it waits for their login password, they are asked for it in the terminal.
std::shared_ptr<const System::Keychain> keychainInTerminal();

/// `plim-host vault open`: brings the key of the vault into the desktop's keyring, where the running plim finds it. For
/// a person who has only a phone, which shows them the terminal but no window for the password.
int openVaultInTerminal();

}  // namespace plim_host
