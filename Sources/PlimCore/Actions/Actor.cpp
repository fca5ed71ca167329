#include "PlimCore/Actions/Actor.h"

#include "PlimCore/Actions/Admission.h"

namespace PlimCore {

std::optional<AgentDoor> Actor::door() const {
  const Agent* agent = std::get_if<Agent>(&value);
  return agent ? std::optional(agent->door) : std::nullopt;
}

std::optional<std::string> Actor::client() const {
  const Agent* agent = std::get_if<Agent>(&value);
  return agent ? agent->client : std::nullopt;
}

Actor Actor::party() const { return isAgent() ? agent(*door()) : *this; }

std::string_view PlimBrowser::reason(Refusal refusal) {
  switch (refusal) {
    case Refusal::remoteDoor:
      return "the plim browser is off for remote agents on this Mac; the person turns it on with plim-host browser "
             "remote "
             "on";
    case Refusal::elementsOnly:
      return "the plim browser takes element ids (b…) from observe or find with app plim.browser, not points or the "
             "screen's ids";
    case Refusal::notThere:
      return "the plim browser takes open_url, click, type, key, scroll, drag, hover, set_value and attach_file; "
             "menus, "
             "windows and the app calls are the screen's";
    case Refusal::uploadOff:
      return "the person set upload to refuse in the plim browser's settings; carry on without the file, or tell the "
             "person";
  }
  return {};
}

}  // namespace PlimCore
