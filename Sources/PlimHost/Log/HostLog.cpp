#include "PlimHost/Log/HostLog.h"

#include <fmt/format.h>

#include "PlimCore/Records/AgentDeeds.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Vault/VaultUses.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {
namespace {

using PlimCore::Admission;

std::string quoted(const std::string& text) { return Base::JSON(text).encoded(); }

std::string textOf(const PlimCore::Actor& actor) {
  if (auto* human = std::get_if<PlimCore::Actor::Human>(&actor.value))
    return "human(device: " + quoted(human->device) + ")";
  std::string door = actor.door() == PlimCore::AgentDoor::remote ? "remote" : "local";
  std::optional<std::string> client = actor.client();
  return "agent(door: PlimCore.AgentDoor." + door + ")" + (client ? " [" + *client + "]" : "");
}

std::string textOf(const Admission& admission) {
  if (auto* it = admission.as<Admission::PausedForHuman>())
    return fmt::format("pausedForHuman(until: {:.2f})", it->until);
  if (auto* it = admission.as<Admission::Denied>()) return "denied(reason: " + quoted(it->reason) + ")";
  if (auto* it = admission.as<Admission::BrowserRefused>()) {
    return "browserRefused(" + std::string(PlimCore::PlimBrowser::reason(it->refusal)) + ")";
  }
  if (auto* it = admission.as<Admission::ScreenBusy>()) {
    return fmt::format("screenBusy(name: {}, freeIn: {:.2f})", quoted(it->name), it->freeIn);
  }
  if (admission.as<Admission::NeedsConfirmation>()) return "needsConfirmation";
  if (admission.as<Admission::NotApproved>()) return "notApproved";
  return admission.as<Admission::StillAsking>() ? "stillAsking" : "allow";
}

}  // namespace

void HostLog::record(const PlimCore::Action& action, const PlimCore::Actor& by,
                     const std::optional<std::string>& summary, const Admission& outcome,
                     const std::optional<std::string>& failure, double at) {
  auto hidden = [&](std::string_view text) { return services_.filter.hide(text, PlimCore::TextSource::summary); };
  std::string name(Base::textOf(action.name()));
  std::string line = fmt::format("{:.2f} {} {}", at, textOf(by), name);
  if (auto* shell = action.as<PlimCore::Action::Shell>()) line += " " + quoted(hidden(shell->command));
  line += " " + textOf(outcome);
  if (failure) line += ", failed: " + hidden(*failure);
  if (summary) line += " (" + quoted(hidden(*summary)) + ")";
  logLine(line);
  if (outcome.as<Admission::NotApproved>()) services_.uses.declined(action, by);
  services_.deeds.record(action, by, summary, outcome, failure.has_value());

  auto* paused = outcome.as<Admission::PausedForHuman>();
  if (!by.isAgent() || failure || !(paused || outcome.allows())) return;
  std::string unnamed = by.door() == PlimCore::AgentDoor::remote ? "remote" : "mcp";
  services_.tell({.acted = {by.client().value_or(unnamed), name, summary},
                  .waitingUntil = paused ? std::optional(paused->until) : std::nullopt});
}

void HostLog::read(const std::string& what, PlimCore::AgentDoor door, const std::optional<std::string>& client) {
  services_.deeds.read(what, door, client);
  services_.tell({.acted = {client.value_or(""), what, std::nullopt}, .reading = true});
}

}  // namespace plim_host
