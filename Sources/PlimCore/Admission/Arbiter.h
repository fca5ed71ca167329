#pragma once

#include <limits>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Actions/Admission.h"
#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Shell/ShellSettings.h"

namespace PlimCore {

struct Action;
struct CorePolicy;

/// The person's choices that decide about agents.
struct AgentSettings {
  ShellSettings shell;
  BrowserSettings browser;
  bool operator==(const AgentSettings&) const = default;
};

/// Decides whether an action may run. It reads no clock and touches nothing outside: whoever asks brings the time.
struct Arbiter {
  using Apps = std::set<std::string, std::less<>>;
  using App = std::optional<std::string>;

  /// What an agent reads while the person has stopped all agents.
  static constexpr std::string_view stopped = "the person stopped agents; nothing runs until they let them go on";

  const CorePolicy& policy;
  AgentSettings settings;
  std::optional<Apps> allowedApps;  ///< the only ones that agents may act in
  std::string appsNote = {};        ///< what an agent is told beside, when it acts elsewhere
  std::string home;
  bool agentsStopped = false;
  double lastHumanInput = -std::numeric_limits<double>::infinity();

  /// `app` is the application in which the action acts, as far as anybody knows.
  Admission admit(const Action& action, const Actor& by, const App& app, double at) const;
  /// The same for an agent, without regard to the secrets that the action's texts name.
  Admission admitBesideSecrets(const Action& action, const Actor& by, const App& app, double at) const;

  void humanInput(double at) { lastHumanInput = at; }
  /// The person used the keyboard or pointer just now.
  bool personActive(double at) const { return at < quietUntil(); }
  double quietUntil() const;

 private:
  std::optional<std::string> outside(const Action& action, const App& app) const;
};

}  // namespace PlimCore
