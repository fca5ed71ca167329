#include "PlimHost/Reader/TerminalInput.h"

#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {
namespace {

using PlimCore::Action;

bool isTerminal(const std::optional<Desktop::Properties>& element) {
  return element && element->subrole == "AXTerminal";
}

/// Where input goes that names no place: to the application's focus.
bool isFrontTerminal(AXReader& reader, const std::optional<std::string>& app) {
  Desktop::Apps& apps = reader.services().apps;
  const std::optional<Desktop::App> its = app ? apps.withId(*app) : apps.front();
  if (!its || its->terminal) return its.has_value();
  const std::optional<Desktop::Element> element = focusedElement(reader, app);
  return element && isTerminal(reader.accessibility().read(*element));
}

bool isElementTerminal(AXReader& reader, const std::string& id) {
  if (id == PlimCore::ElementID::focused) return isFrontTerminal(reader, std::nullopt);
  const std::optional<std::string> app = reader.appOf(id);
  return (app && reader.services().apps.isTerminal(*app)) || isTerminal(reader.properties(id));
}

bool isTargetTerminal(AXReader& reader, const PlimCore::Target& target) {
  if (target.element()) return isElementTerminal(reader, target.element()->id);
  AXReader::Services services = reader.services();
  const auto window = ScreenOwner(services.windows, services.apps).window({target.point()->x, target.point()->y});
  const std::optional<Desktop::App> app = window ? services.apps.ofPid(window->pid) : std::nullopt;
  return app && app->terminal;
}

}  // namespace

bool isForTerminal(AXReader& reader, const Action& action, const std::optional<std::string>& app) {
  if (action.as<Action::Scroll>() || action.as<Action::Hover>()) return false;
  if (auto* open = action.as<Action::OpenURL>()) {
    Desktop::Apps& apps = reader.services().apps;
    const std::optional<std::string> opener = open->bundleID ? open->bundleID : apps.opener(open->url);
    return opener && apps.isTerminal(*opener);
  }
  if (auto* set = action.as<Action::SetValue>()) return isElementTerminal(reader, set->element);
  for (const PlimCore::Target* target : action.targets()) {
    if (isTargetTerminal(reader, *target)) return true;
  }
  const bool isInput = action.as<Action::Type>() || action.as<Action::Key>() || action.as<Action::Menu>();
  return isInput && isFrontTerminal(reader, app);
}

}  // namespace plim_host
