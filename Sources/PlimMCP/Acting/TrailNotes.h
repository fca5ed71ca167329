#pragma once

#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Acting/TypedInto.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimTrails/Trail.h"

/// Writes down what agents do on the screen, so that they can keep it as a trail.
namespace PlimMCP {

/// Notes an action that was carried out, with the answer to it. `app` is the application in which it was, `typed` where
/// its text went. Nothing of it reaches the agent.
void noteForTrails(CoreRunner& runner, const Call& call, const PlimCore::Action& action,
                   const std::optional<std::string>& app, const std::optional<TypedInto>& typed,
                   const ToolResult& done);

/// The screen as the agent may see it, so that no check or search tells what is hidden.
PlimTrails::TrailNode shownTree(const PlimCore::AXSnapshot& snapshot, const PlimCore::SecretFilter& filter);

/// The texts of "params" in the arguments of the trails tool. Throws ArgumentError with that message.
PlimTrails::TrailParameters trailParams(const JSON::Object& arguments, const char* refusal);

namespace TrailApps {

/// The application as trails name it: a tab of the agent browser lives only now, so the browser stands for it.
std::string plain(const std::string& app);
std::optional<std::string> plain(const std::optional<std::string>& app);
/// Whether it will be called the same another time: one that is no installed application goes by its process.
bool lasts(const std::string& app);
inline constexpr std::string_view nameless = "its application is not an installed one, so a trail could not name it";
/// What the answer to an action says under "after".
std::optional<PlimTrails::TrailAfter> after(const JSON& answer);
/// The same of what has the keyboard there now, with its name, and with what is chosen where it is a field with a list.
std::optional<PlimTrails::TrailAfter> look(const CoreRunner& runner, const std::string& app);

}  // namespace TrailApps

}  // namespace PlimMCP
