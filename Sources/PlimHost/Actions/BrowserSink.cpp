#include "PlimHost/Actions/BrowserSink.h"

#include "PlimBrowserEngine/AgentBrowser.h"
#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimHost/Browser/BrowserActs.h"

namespace plim_host {

using PlimCore::Action;
using PlimCore::PlimBrowser::tab;

namespace {

bool isInBrowser(const Action& action, const std::optional<std::string>& app) {
  return PlimCore::surfaceOf(action, app) == PlimCore::AgentSurface::browser;
}

/// The field of a page into which the action writes.
std::string pageField(const Action& action) {
  const Action::SetValue* set = action.as<Action::SetValue>();
  return set ? set->element : std::string(PlimCore::ElementID::focused);
}

}  // namespace

void BrowserSink::act(const Action& action, const std::optional<std::string>& app) {
  try {
    plim_host::act(browser_, action, app, policy_);
  } catch (const PlimCore::BrowserQuit&) {
    // The page opens again as it was before: whoever went on from there would send a form twice.
    throw PlimCore::BrowserUnavailable(
        "the plim browser has quit while this was under way; a part of it may have been done, as a form that was sent. "
        "Find out whether it was before you do it again");
  }
}

void BrowserSink::perform(const Action& action) {
  isInBrowser(action, std::nullopt) ? act(action, std::nullopt) : HostSink::perform(action);
}

void BrowserSink::perform(const Action& action, const std::string& app) {
  PlimCore::PlimBrowser::names(app) ? act(action, app) : HostSink::perform(action, app);
}

bool BrowserSink::showsNothing(const Action& action, const std::optional<std::string>& app) {
  if (!isInBrowser(action, app)) return HostSink::showsNothing(action, app);
  try {
    return browser_.isPassword(pageField(action), tab(app));
  } catch (const PlimCore::AgentError&) {
    return false;
  }
}

void BrowserSink::conceal(const Action& action, const std::optional<std::string>& app) {
  if (!isInBrowser(action, app)) return HostSink::conceal(action, app);
  try {
    browser_.conceal(pageField(action), tab(app));
  } catch (const PlimCore::AgentError&) {
    // Whoever writes there learns that it is gone.
  }
}

PlimCore::AppWindows BrowserSink::windowsOf(const std::string& app) {
  return PlimCore::PlimBrowser::names(app) ? PlimCore::AppWindows() : HostSink::windowsOf(app);
}

std::optional<PlimCore::SignInPlace> BrowserSink::place(const Action& action, const std::optional<std::string>& app) {
  if (!isInBrowser(action, app)) return HostSink::place(action, app);
  return browser_.place(action, tab(app));
}

}  // namespace plim_host
