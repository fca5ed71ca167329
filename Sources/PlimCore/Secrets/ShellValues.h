#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Secrets/SecretUse.h"

namespace PlimCore {

/// How the variables of secrets in shell commands begin.
constexpr std::string_view shellValueName = "PLIM_SECRET_";

/// Secrets in shell commands: the value goes into a variable `PLIM_SECRET_<n>` of the command's environment, so that it
/// stands in no argument list that others may read, and the command names the variable where the reference stood,
/// quoted as the place asks for. Throws SecretRefused where the shell puts in no variable, and what `value` throws.
Resolved withShellValues(const std::string& command, const std::function<std::string(const SecretRef&)>& value);

}  // namespace PlimCore
