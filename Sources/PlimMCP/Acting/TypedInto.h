#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimMCP/Runner/CoreRunner.h"
#include "PlimTrails/TrailRecorder.h"

namespace PlimMCP {

/// Where a text is about to go that an agent types.
struct TypedInto {
  PlimTrails::TrailInto into;
  /// How much of the text may be a password; it is none when there is no password field afterwards either.
  PlimTrails::TrailSecret secret = PlimTrails::TrailSecret::none;
  bool isNearPassword = false;
  std::optional<bool> wasTicked = {};  ///< of a menu's item that is about to be chosen; nothing is typed then
  std::string held = {};               ///< what stands in the field, where that is one of one line that shows it
  SnapshotBook::Snapshot seen = {};    ///< the application as the agent saw it last
};

/// Whether that item of a menu is ticked; missing for one that never is.
std::optional<bool> isTicked(const CoreRunner& runner, const std::string& app, std::vector<std::string> path);
/// Looks before any key is pressed. Missing for an action that types nothing into what has the keyboard.
std::optional<TypedInto> lookWhere(CoreRunner& runner, const PlimCore::Action& action,
                                   const std::optional<std::string>& app);
/// How much of it may be a password, now that it was typed.
PlimTrails::TrailSecret secretIn(CoreRunner& runner, const TypedInto& typed, const std::optional<std::string>& app);

/// Waits for a text to have the keyboard there that is empty, or holds as much as it did. Throws ToolFailure when
/// another one keeps it.
void waitForText(CoreRunner& runner, const std::string& app, const PlimTrails::TrailInto& into);

}  // namespace PlimMCP
