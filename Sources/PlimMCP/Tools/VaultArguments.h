#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimMCP/Tools/ToolArguments.h"

/// The arguments that name vault items and their groups. All of these throw ArgumentError.
namespace PlimMCP::ToolArguments {

/// The group in which a new item is kept.
std::optional<std::string> collection(const JSON::Object& arguments);
/// Group names with the names of items.
PlimCore::Action::Groups groups(std::string_view key, const JSON::Object& arguments);
/// The names of kept items, each once, in their order.
PlimCore::Action::Names keptNames(const JSON::Object& arguments);

PlimCore::Action keepSecret(const JSON::Object& arguments);
PlimCore::Action makePassword(const JSON::Object& arguments);
PlimCore::Action groupSecrets(const JSON::Object& arguments);
PlimCore::Action forgetSecret(const JSON::Object& arguments);
PlimCore::Action takeSecrets(const JSON::Object& arguments);
PlimCore::Action giveBackSecrets(const JSON::Object& arguments);
PlimCore::Action setKeyNames(const JSON::Object& arguments);
PlimCore::Action setPlain(const JSON::Object& arguments);
PlimCore::Action answerPrompt(const JSON::Object& arguments);

/// A file of this machine as agents name it.
bool isPath(std::string_view text);

}  // namespace PlimMCP::ToolArguments
