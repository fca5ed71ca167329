#include "PlimCore/Admission/Surface.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

bool inBrowser(const std::string& elementID) {
  std::optional<ElementID> id = ElementID::parse(elementID);
  return id && id->inBrowser();
}

bool worksOnDisk(ActionName name) {
  return name == ActionName::pullFile || name == ActionName::pushFile || name == ActionName::setKeyNames ||
         worksOnVault(name);
}

/// Every end of the action is an element of the agent browser.
bool aimsAtElements(const Action& action) {
  Action::Names ids = action.elementIDs();
  return ids.size() == (action.as<Action::Drag>() ? 2 : 1) && std::ranges::all_of(ids, inBrowser);
}

}  // namespace

bool worksOnVault(ActionName name) {
  switch (name) {
    case ActionName::keepSecret:
    case ActionName::makePassword:
    case ActionName::groupSecrets:
    case ActionName::forgetSecret:
    case ActionName::takeSecrets:
    case ActionName::giveBackSecrets:
    case ActionName::setPlain:
      return true;
    default:
      return false;
  }
}

bool cardNamesPlace(const Action& action) {
  const bool writes = action.as<Action::Type>() || action.as<Action::SetValue>();
  return action.as<Action::AttachFile>() || (writes && carriesSecret(action));
}

AgentSurface surfaceOf(const Action& action, const std::optional<std::string>& inApp) {
  if (worksOnDisk(action.name())) return AgentSurface::disk;
  if (auto* shell = action.as<Action::Shell>()) {
    return touchesScreen(shell->command, CorePolicy::standard()) ? AgentSurface::screen : AgentSurface::disk;
  }
  bool browser = action.as<Action::AttachFile>() || PlimBrowser::names(inApp) || PlimBrowser::names(namedApp(action)) ||
                 std::ranges::any_of(action.elementIDs(), inBrowser);
  return browser ? AgentSurface::browser : AgentSurface::screen;
}

bool touchesScreen(std::string_view command, const CorePolicy& policy) {
  constexpr std::string_view marks = ";&|()<>`\"'$=";
  std::string spaced(command);
  std::ranges::replace_if(
      spaced, [&](char each) { return marks.find(each) != std::string_view::npos; }, ' ');
  return std::ranges::any_of(Base::words(spaced), [&](std::string_view word) {
    std::vector<std::string_view> path = Base::split(word, '/');
    return policy.agentShellScreenCommands.contains(path.empty() ? word : path.back());
  });
}

std::optional<PlimBrowser::Refusal> PlimBrowser::refusal(const Action* action, AgentDoor door,
                                                         const BrowserSettings& settings) {
  if (door == AgentDoor::remote && !settings.remote) return Refusal::remoteDoor;
  if (!action) return std::nullopt;
  switch (action->name()) {
    case ActionName::type:
    case ActionName::key:
    case ActionName::openUrl:
      return std::nullopt;
    case ActionName::click:
    case ActionName::scroll:
    case ActionName::hover:
    case ActionName::drag:
      return aimsAtElements(*action) ? std::nullopt : std::optional(Refusal::elementsOnly);
    case ActionName::setValue:
      return action->as<Action::SetValue>()->element == ElementID::focused || aimsAtElements(*action)
                 ? std::nullopt
                 : std::optional(Refusal::elementsOnly);
    case ActionName::attachFile:
      if (settings.upload == AskOrRefuse::refuse) return Refusal::uploadOff;
      return std::ranges::all_of(action->elementIDs(), inBrowser) ? std::nullopt : std::optional(Refusal::elementsOnly);
    default:
      return Refusal::notThere;
  }
}

}  // namespace PlimCore
