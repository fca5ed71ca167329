#include "PlimCore/Admission/Arbiter.h"

#include "PlimCore/Actions/ActionSpec.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

const Admission allow{Admission::Allow()};
const Admission needsConfirmation{Admission::NeedsConfirmation()};
Admission denied(std::string reason) { return {Admission::Denied{std::move(reason)}}; }

/// The application in which the action works; missing when nobody knows.
Arbiter::App workplace(const Action& action, const Arbiter::App& frontmostApp) {
  auto plain = [](const Arbiter::App& app) {
    return PlimBrowser::names(app) ? Arbiter::App(PlimBrowser::bundleID) : app;
  };
  if (auto* open = action.as<Action::OpenApp>()) return plain(open->bundleID);
  if (auto* focus = action.as<Action::FocusApp>()) return plain(focus->bundleID);
  if (auto* quit = action.as<Action::QuitApp>()) return plain(quit->bundleID);
  if (auto* open = action.as<Action::OpenURL>(); open && open->bundleID) return plain(open->bundleID);
  if (surfaceOf(action, std::nullopt) == AgentSurface::browser) return Arbiter::App(PlimBrowser::bundleID);
  return plain(frontmostApp);
}

}  // namespace

double Arbiter::quietUntil() const { return lastHumanInput + policy.humanGrace; }

Admission Arbiter::admit(const Action& action, const Actor& by, const App& frontmostApp, double at) const {
  Admission verdict = admitBesideSecrets(action, by, frontmostApp, at);
  return verdict.allows() && by.isAgent() && carriesSecret(action) ? needsConfirmation : verdict;
}

Admission Arbiter::admitBesideSecrets(const Action& action, const Actor& by, const App& frontmostApp, double at) const {
  if (auto why = action.unusable(policy)) return denied(*why);
  if (!by.isAgent()) return allow;
  AgentDoor door = *by.door();
  AgentSurface surface = surfaceOf(action, frontmostApp);
  if (surface == AgentSurface::browser) {
    if (auto refusal = PlimBrowser::refusal(&action, door, settings.browser)) {
      return {Admission::BrowserRefused{*refusal}};
    }
  }
  if (agentsStopped) return denied(std::string(stopped));
  if (surface == AgentSurface::screen && personActive(at) && !action.quiet(frontmostApp)) {
    return {Admission::PausedForHuman{quietUntil()}};
  }
  if (auto answer = FileShare::admit(action, door, policy, home)) return *answer;
  if (App app = workplace(action, frontmostApp); app && allowedApps && !allowedApps->contains(*app)) {
    return denied("app " + *app + " is not in the agent's allow list");
  }
  if (auto* shell = action.as<Action::Shell>()) return ShellAccess::admit(shell->command, door, settings.shell);
  return riskOf(action) == Risk::normal ? allow : needsConfirmation;
}

}  // namespace PlimCore
