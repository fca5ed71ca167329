#pragma once

#include <string_view>

#include "PlimCore/Secrets/SecretFind.h"

namespace PlimCore {

/// Finds passwords and short keys by where they stand, as their own form says nothing: in addresses, commands, headers,
/// settings, and behind the word "password" in a letter.
namespace Passwords {

void find(std::string_view text, SecretFinds& into);

}  // namespace Passwords

}  // namespace PlimCore
