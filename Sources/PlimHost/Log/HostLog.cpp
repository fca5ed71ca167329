#include "PlimHost/Log/HostLog.h"

#include <fmt/format.h>

#include "Base/ByKind.h"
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
  return std::visit(
      Base::ByKind{
          [](const Admission::PausedForHuman& it) { return fmt::format("pausedForHuman(until: {:.2f})", it.until); },
          [](const Admission::Denied& it) { return "denied(reason: " + quoted(it.reason) + ")"; },
          [](const Admission::BrowserRefused& it) {
            return "browserRefused(" + std::string(PlimCore::PlimBrowser::reason(it.refusal)) + ")";
          },
          [](const Admission::ScreenBusy& it) {
            return fmt::format("screenBusy(name: {}, freeIn: {:.2f})", quoted(it.name), it.freeIn);
          },
          [](const Admission::NeedsConfirmation&) { return std::string("needsConfirmation"); },
          [](const Admission::NotApproved&) { return std::string("notApproved"); },
          [](const Admission::StillAsking&) { return std::string("stillAsking"); },
          [](const Admission::Allow&) { return std::string("allow"); }},
      admission.value);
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
