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

}  // namespace plim_host
