#include "PlimCore/Actions/Actor.h"

#include "PlimCore/Actions/Admission.h"

namespace PlimCore {

const Base::Bound<Actor> Actor::current;

std::optional<AgentDoor> Actor::door() const {
  const Agent* agent = std::get_if<Agent>(&value);
  return agent ? std::optional(agent->door) : std::nullopt;
}

std::optional<std::string> Actor::client() const {
  const Agent* agent = std::get_if<Agent>(&value);
  return agent ? agent->client : std::nullopt;
}

bool Actor::holds() const {
  const Agent* agent = std::get_if<Agent>(&value);
  return !agent || !agent->standing.holds || agent->standing.holds();
}

std::optional<AgentSession> Actor::session() const {
  const Agent* agent = std::get_if<Agent>(&value);
  if (!agent || !agent->conversation || !agent->phone) return std::nullopt;
  return AgentSession{*agent->conversation, *agent->phone};
}

std::optional<std::string> Actor::identity() const {
  const Agent* agent = std::get_if<Agent>(&value);
  return agent && !agent->identity.empty() ? std::optional(agent->identity) : std::nullopt;
}

std::string Actor::name() const {
  const Agent* agent = std::get_if<Agent>(&value);
  if (!agent) return std::get<Human>(value).device;
  if (agent->client) return *agent->client;
  if (agent->agent) return *agent->agent;
  return agent->credential.empty() ? "an agent" : agent->credential;
}

std::string Actor::description() const {
  if (auto* human = std::get_if<Human>(&value)) return "human(" + human->device + ")";
  return "agent(" + std::string(Base::textOf(*door())) + ", " + client().value_or("no name") + ")";
}

Actor Actor::asker() const {
  const Agent* it = std::get_if<Agent>(&value);
  return it ? agent(it->door, it->client, it->credential) : *this;
}

Actor Actor::party() const {
  const Agent* it = std::get_if<Agent>(&value);
  return it ? agent(it->door, {}, it->credential) : *this;
}

std::string_view PlimBrowser::reason(Refusal refusal) {
  switch (refusal) {
    case Refusal::remoteDoor:
      return "the plim browser is off for remote agents on this computer; the person turns it on with plim-host "
             "browser "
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
