#pragma once

#include <string>
#include <string_view>

#include "PlimCore/Shared/Errors.h"

namespace PlimCore {

struct CorePolicy;

/// Private keys as files.
namespace KeyFile {

struct NotKept : AgentError {
  using AgentError::AgentError;
};

/// The file's text, as it is. Throws NotKept for what cannot be a value of the vault: nothing, too much, no text.
std::string text(std::string_view bytes, const CorePolicy& policy);
/// In PEM, or the JSON in which services hand out the key of an account.
bool isKey(std::string_view text);

}  // namespace KeyFile

}  // namespace PlimCore
