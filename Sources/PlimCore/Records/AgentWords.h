#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimWords/Phrase.h"

/// How a person reads what agents do: never by the internal name of a tool.
namespace PlimCore::AgentWords {

/// What a tool that only looks does; missing when the name is none of these.
std::optional<std::string> read(std::string_view name, PlimWords::Lang lang);
/// What an action does; a name without words comes back as it is.
std::string action(std::string_view name, PlimWords::Lang lang);
/// An agent program by its client name.
std::string name(std::string_view client, PlimWords::Lang lang);
/// The same in a question to the person: what an agent calls itself stands in quotes, as all of its words do, or it
/// could be read as plim's.
std::string asker(std::string_view client, PlimWords::Lang lang);
/// The risk of an action; missing when the name is no action's.
std::optional<std::string> risk(std::string_view name, PlimWords::Lang lang);

}  // namespace PlimCore::AgentWords
