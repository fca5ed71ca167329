#pragma once

#include <string_view>

#include "PlimCore/Secrets/SecretFind.h"

namespace PlimCore {

/// Finds private keys in the text form of key files.
namespace PrivateKeys {

/// Whole keys with their first and last line, also where the line breaks are written as "\n".
void find(std::string_view text, SecretFinds& into);

/// The first line of a private key stands somewhere in the text.
bool hasFirstLine(std::string_view text);

/// The run is how the body of a private key begins, which tells it also where its first line is missing.
bool begins(std::string_view run);
/// All lines of the body that begins with that run.
Base::Range body(std::string_view text, Base::Range run);

}  // namespace PrivateKeys

}  // namespace PlimCore
