#include "PlimHost/Reader/TerminalInput.h"

#include "Base/ByKind.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Surroundings.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {
namespace {

using PlimCore::Action;

/// The process of a terminal, or of a program with one in it.
using Process = std::optional<int64_t>;

Process processOf(const std::optional<Desktop::App>& app) { return app ? app->pid.value_or(0) : 0; }

bool isTerminal(AXReader& reader, const std::optional<Desktop::Element>& element) {
  return element && reader.accessibility().readContents(*element).subrole == "AXTerminal";
}

/// Where input goes that names no place: to the application's focus.
Process frontTerminal(AXReader& reader, const std::optional<std::string>& app) {
  Desktop::Apps& apps = reader.services().apps;
  const std::optional<Desktop::App> its = app ? apps.withId(*app) : apps.front();
  if (!its) return std::nullopt;
  if (its->terminal) return processOf(its);
  return isTerminal(reader, focusedElement(reader, app)) ? processOf(its) : std::nullopt;
}

Process elementTerminal(AXReader& reader, const std::string& id) {
  if (id == PlimCore::ElementID::focused) return frontTerminal(reader, std::nullopt);
  Desktop::Apps& apps = reader.services().apps;
  const std::optional<std::string> app = reader.appOf(id);
  const bool isOne = (app && apps.isTerminal(*app)) || isTerminal(reader, reader.element(id));
  return isOne ? processOf(app ? apps.withId(*app) : std::nullopt) : std::nullopt;
}

Process targetTerminal(AXReader& reader, const PlimCore::Target& target) {
  if (target.element()) return elementTerminal(reader, target.element()->id);
  AXReader::Services services = reader.services();
  const auto window = ScreenOwner(services.windows, services.apps).window({target.point()->x, target.point()->y});
  const std::optional<Desktop::App> app = window ? services.apps.ofPid(window->pid) : std::nullopt;
  const bool isOne = app && (app->terminal || isTerminal(reader, elementAt(reader, *target.point())));
  return isOne ? processOf(app) : std::nullopt;
}

Process terminalNow(AXReader& reader, const Action& action, const std::optional<std::string>& app) {
  using Base::OneOf;
  auto aimedAt = [&](std::initializer_list<const PlimCore::Target*> targets) {
    for (const PlimCore::Target* target : targets) {
      if (const Process terminal = targetTerminal(reader, *target)) return terminal;
    }
    return Process();
  };
  return std::visit(
      Base::ByKind{
          [&](const Action::Click& it) { return aimedAt({&it.at}); },
          [&](const Action::Drag& it) {
            return aimedAt({&it.from, &it.to});
          },
          [&](const Action::SetValue& it) { return elementTerminal(reader, it.element); },
          [&](const OneOf<Action::Type, Action::Key, Action::Menu> auto&) { return frontTerminal(reader, app); },
          [&](const Action::OpenURL& it) {
            Desktop::Apps& apps = reader.services().apps;
            const std::optional<std::string> opener = it.bundleID ? it.bundleID : apps.opener(it.url);
            return opener && apps.isTerminal(*opener) ? processOf(apps.withId(*opener)) : std::nullopt;
          },
          // They put nothing into it.
          [](const OneOf<Action::Scroll, Action::Hover, Action::Desktop, Action::Window> auto&) { return Process(); },
          [](const OneOf<Action::OpenApp, Action::FocusApp, Action::QuitApp> auto&) { return Process(); },
          [](const OneOf<Action::AttachFile, Action::AnswerPrompt, Action::SetClipboard> auto&) { return Process(); },
          [](const OneOf<Action::Shell, Action::PullFile, Action::PushFile, Action::SetKeyNames> auto&) {
            return Process();
          },
          [](const PlimCore::VaultAction auto&) { return Process(); }},
      action.value);
}

}  // namespace

std::optional<int64_t> terminalOf(AXReader& reader, const Action& action, const std::optional<std::string>& app) {
  Process terminal;
  reader.untilTold([&] { terminal = terminalNow(reader, action, app); });
  return terminal;
}

}  // namespace plim_host
