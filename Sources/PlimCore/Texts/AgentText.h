#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimCore/Settings/CorePolicy.h"

/// Keeps what agents send and receive within bounds.
namespace PlimCore {

namespace AgentClient {

/// The name under which an agent is shown and recorded: one short line of what it calls itself. Missing when nothing
/// usable is in it.
std::optional<std::string> cleaned(std::optional<std::string_view> name, const CorePolicy& policy);

}  // namespace AgentClient

namespace AgentText {

/// At most `limit` characters of the text, whole lines where it can, and a note of how many were left out.
std::string cut(std::string_view text, size_t limit, bool fromEnd = false);

}  // namespace AgentText

}  // namespace PlimCore
