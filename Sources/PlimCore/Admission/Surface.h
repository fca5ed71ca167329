#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Actions/Admission.h"

namespace PlimCore {

struct BrowserSettings;

/// What an action works on.
enum class AgentSurface {
  screen,   ///< the person's desktop
  browser,  ///< the agents' own browser
  disk      ///< neither: files, the vault, commands that show nothing
};

/// `inApp` is the application that the action is aimed at, or the one in front.
AgentSurface surfaceOf(const Action& action, const std::optional<std::string>& inApp);

/// Whether the action changes what the vault keeps, or who may use it.
bool worksOnVault(ActionName name);

/// Whether a shell command uses a program that drives the screen.
bool touchesScreen(std::string_view command, const CorePolicy& policy);

/// The card for the action names the place where it lands.
inline bool cardNamesPlace(const Action& action) { return action.as<Action::AttachFile>() != nullptr; }

namespace PlimBrowser {
/// Why the agent browser does not take the action; missing when it does. Without an action only the door counts.
std::optional<Refusal> refusal(const Action* action, AgentDoor door, const BrowserSettings& settings);
}  // namespace PlimBrowser

}  // namespace PlimCore
