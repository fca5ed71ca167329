#include "PlimCore/Actions/ActionSpec.h"

#include <array>

namespace PlimCore {
namespace {

using enum Risk;
using enum ActionStanding;

constexpr std::array<ActionSpec, 28> specs = {{
    {ActionName::click, "Click an element (by AX id) or a screen point", normal, mayPass},
    {ActionName::type, "Type text into app's focused element", normal, mayPass},
    {ActionName::key, "Press a key combination", normal, mayPass},
    {ActionName::scroll, "Scroll at an element or point", normal, mayPass},
    {ActionName::drag, "Drag from one target to another", normal, mayPass},
    {ActionName::hover, "Move the pointer to a target without pressing, to open a hover menu or tooltip", normal,
     mayPass},
    {ActionName::openApp, "Open an app by bundle id or name", normal, mayPass},
    {ActionName::openUrl, "Open a URL (a page, file or settings pane) in an app, or its default app", normal, mayPass},
    {ActionName::focusApp, "Bring an app to the front", normal, mayPass},
    {ActionName::quitApp, "Quit an app", needsConfirmation, mayPass},
    {ActionName::menu, "Choose app's menu item by its path; read_menu lists them", normal, mayPass},
    {ActionName::setClipboard, "Replace the clipboard text", normal, mayPass},
    {ActionName::shell,
     "Run one command in a login zsh in the home folder; returns exit_code, stdout, stderr. status shows the shell "
     "mode (off, list, ask, all). In it, `plim <tool> name=value…` calls these tools as you",
     disabledByDefault, mayPass},
    {ActionName::desktop, "The next or previous workspace, or Show Desktop; the other views are not on every desktop",
     normal, mayPass},
    {ActionName::setValue, "Set a field's or control's value directly", normal, mayPass},
    {ActionName::window, "Focus, close, minimize, zoom, full-screen, move or resize a window by its id", normal,
     mayPass},
    {ActionName::pullFile,
     "One-time link to download a file of this computer (curl it); for remote agents. Asks unless it is in "
     "~/plim/outbox",
     needsConfirmation, mayPass},
    {ActionName::keepSecret,
     "Keep a value hidden as {{secret:ID}}, or a file's content (a key file), in plim's vault for {{vault:name}} "
     "later, unseen; the person approves",
     needsConfirmation, mayPass},
    {ActionName::makePassword,
     "Make a new password into plim's vault for a sign-up or a password change; you never see it, you type "
     "{{vault:name}}. The person approves",
     needsConfirmation, mayPass},
    {ActionName::groupSecrets, "Put vault items in groups (or out of them) by name; the person approves",
     needsConfirmation, person},
    {ActionName::forgetSecret, "Delete a vault item your key opens; gone for good. The person approves",
     needsConfirmation, person},
    {ActionName::takeSecrets,
     "Make kept vault items your key's own by name, to use, replace, delete (just those, not their group). The person "
     "approves",
     needsConfirmation, person},
    {ActionName::giveBackSecrets, "Take names you took or kept off your key's list; the items stay kept. No card",
     normal, mayPass},
    {ActionName::setKeyNames,
     "Switch an agent key's see-every-name (secrets `names`) on or off; the person approves. Never your "
     "own key's",
     needsConfirmation, person},
    {ActionName::setPlain,
     "Mark a vault value (not a login or note) as no secret, such as a public client id, so it is no longer hidden; on "
     "false, secret again. The person approves",
     needsConfirmation, person},
    {ActionName::pushFile,
     "One-time link to upload a file to a path here (curl -T); for remote agents. Never overwrites; asks unless it is "
     "in ~/plim/inbox",
     needsConfirmation, mayPass},
    {ActionName::attachFile,
     "Put files of this computer into a file field in your plim browser tab, once the person approves (remote: "
     "push_file first)",
     needsConfirmation, mayPass},
    {ActionName::answerPrompt,
     "Answer a password prompt that status lists: a {{vault:name}} into its field, then its button; the "
     "person approves each time",
     needsConfirmation, person},
}};

}  // namespace

std::span<const ActionSpec> actionSpecs() { return specs; }

const ActionSpec& specFor(ActionName name) { return specs[static_cast<size_t>(name)]; }

Risk riskOf(const Action& action) {
  Risk risk = specFor(action.name()).risk;
  return risk == normal && action.endsWork() ? needsConfirmation : risk;
}

}  // namespace PlimCore
