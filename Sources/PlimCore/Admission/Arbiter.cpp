#include "PlimCore/Admission/Arbiter.h"

#include "PlimCore/Actions/ActionKinds.h"
#include "PlimCore/Actions/ActionSpec.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {
namespace {

const Admission allow{Admission::Allow()};
const Admission needsConfirmation{Admission::NeedsConfirmation()};
Admission denied(std::string reason) { return {Admission::Denied{std::move(reason)}}; }

/// The application in which the action works; missing when nobody knows.
Arbiter::App workplace(const Action& action, const Arbiter::App& app) {
  auto plain = [](const Arbiter::App& each) {
    return PlimBrowser::names(each) ? Arbiter::App(PlimBrowser::bundleID) : each;
  };
  if (auto named = namedApp(action)) return plain(named);
  if (surfaceOf(action, std::nullopt) == AgentSurface::browser) return Arbiter::App(PlimBrowser::bundleID);
  return plain(app);
}

/// Work on the screen that happens in some application.
bool isInSomeApp(const Action& action) {
  return surfaceOf(action, std::nullopt) == AgentSurface::screen && !action.as<Action::Shell>() &&
         !action.as<Action::SetClipboard>() && !action.as<Action::AnswerPrompt>();
}

}  // namespace

/// Why an agent that is kept to some applications may not act there.
std::optional<std::string> Arbiter::outside(const Action& action, const App& app) const {
  if (!allowedApps) return std::nullopt;
  const App place = workplace(action, app);
  if (place && !allowedApps->contains(*place)) return "app " + *place + " is not in the agent's allow list" + appsNote;
  if (place || !isInSomeApp(action)) return std::nullopt;
  return "agents may act only in the apps of their allow list, and nobody can tell in which app this would act" +
         appsNote;
}

double Arbiter::quietUntil() const { return lastHumanInput + policy.humanGrace; }

Admission Arbiter::admit(const Action& action, const Actor& by, const App& app, double at) const {
  Admission verdict = admitBesideSecrets(action, by, app, at);
  return verdict.allows() && by.isAgent() && carriesSecret(action) ? needsConfirmation : verdict;
}

Admission Arbiter::admitBesideSecrets(const Action& action, const Actor& by, const App& app, double at) const {
  if (auto why = action.unusable(policy)) return denied(*why);
  if (!by.isAgent()) return allow;
  AgentDoor door = *by.door();
  AgentSurface surface = surfaceOf(action, app);
  if (surface == AgentSurface::browser) {
    if (auto refusal = PlimBrowser::refusal(&action, door, settings.browser)) {
      return {Admission::BrowserRefused{*refusal}};
    }
  }
  if (agentsStopped) return denied(std::string(stopped));
  if (surface == AgentSurface::screen && personActive(at) && !action.quiet(app)) {
    return {Admission::PausedForHuman{quietUntil()}};
  }
  if (auto answer = FileShare::admit(action, door, policy, home)) return *answer;
  if (std::optional<std::string> why = outside(action, app)) return denied(*why);
  if (auto* shell = action.as<Action::Shell>()) return ShellAccess::admit(shell->command, door, settings.shell);
  return riskOf(action) == Risk::normal ? allow : needsConfirmation;
}

}  // namespace PlimCore
