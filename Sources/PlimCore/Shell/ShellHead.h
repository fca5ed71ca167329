#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore::ShellHead {

/// What is recorded of a shell command: its program and the first harmless words, "…" for all that could be a value.
/// Missing when it has no program that can be shown.
std::optional<std::string> of(std::string_view command, const CorePolicy& policy);

}  // namespace PlimCore::ShellHead
