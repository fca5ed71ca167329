#pragma once

#include <optional>
#include <string>

#include "PlimWords/Phrase.h"

namespace plim_host {

/// Has the owner of this machine confirm in the terminal in which a command runs, where they read the reason. Nothing
/// when they did, else the text to print.
std::optional<std::string> confirmInTerminal(const PlimWords::Phrase& reason);

}  // namespace plim_host
