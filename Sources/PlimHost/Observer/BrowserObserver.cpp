#include "PlimHost/Observer/BrowserObserver.h"

#include "PlimBrowserEngine/AgentBrowser.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Browser/ChromeDesk.h"
#include "PlimHost/Reader/AXReader.h"

namespace plim_host {

namespace PlimBrowser = PlimCore::PlimBrowser;

namespace {

std::string tabOf(const std::string& text) {
  if (std::optional<std::string> tab = PlimBrowser::tab(text)) return *tab;
  throw PlimCore::BrowserUnavailable(text + " is not a plim browser tab");
}

}  // namespace

PlimCore::AXSnapshot BrowserObserver::outline(const OutlineWish& wish) {
  if (!PlimBrowser::names(wish.app)) return HostObserver::outline(wish);
  return browsers_.own.read(PlimBrowser::tab(wish.app));
}

std::vector<std::string> BrowserObserver::news(const std::string& app) {
  const std::optional<std::string> tab = PlimBrowser::tab(app);
  return tab ? browsers_.own.news(*tab) : HostObserver::news(app);
}

void BrowserObserver::forget(const std::string& snapshot) {
  if (!snapshot.starts_with(PlimBrowser::snapshotPrefix)) return HostObserver::forget(snapshot);
  browsers_.own.forget(snapshot);
}

std::optional<PlimCore::AXFocus> BrowserObserver::settledFocus(const App& expect, const std::optional<Seen>& last) {
  if (!PlimBrowser::names(expect)) return HostObserver::settledFocus(expect, last);
  return browsers_.own.focus(PlimBrowser::tab(expect));
}

std::optional<PlimCore::FocusedInput> BrowserObserver::focusedInput(const std::string& app) {
  if (!PlimBrowser::names(app)) return HostObserver::focusedInput(app);
  return browsers_.own.focusedInput(PlimBrowser::tab(app));
}

std::optional<bool> BrowserObserver::isEmptyText(const std::string& app) {
  if (!PlimBrowser::names(app)) return HostObserver::isEmptyText(app);
  return browsers_.own.isEmptyText(PlimBrowser::tab(app));
}

PlimMCP::Capture BrowserObserver::browserShot(const std::string& app) {
  PlimBrowserEngine::ShotPainter::Covered shot = browsers_.own.screenshot(PlimBrowser::tab(app), browsers_.filter);
  return {std::move(shot.png), shot.width, shot.height, {}, shot.hidden};
}

std::vector<PlimCore::BrowserTabInfo> BrowserObserver::browserTabs(const std::optional<std::string>& close) {
  if (std::optional<std::string> tab = PlimBrowser::tab(close)) browsers_.own.close(*tab);
  return browsers_.own.list();
}

std::optional<std::string> BrowserObserver::chromeTab(const ChromeWish& wish) {
  if (!browsers_.persons) return HostObserver::chromeTab(wish);
  const std::string tab = tabOf(wish.tab);
  // The person lent the tab for what it showed then.
  Base::JSON::Object op = {{"op", wish.op}, {"site", browsers_.own.site(tab).text()}};
  if (wish.at) {
    op["x"] = wish.at->first;
    op["y"] = wish.at->second;
  }
  return browsers_.persons->run(tab, op, policy().chromeOpWait);
}

std::optional<std::string> BrowserObserver::browserHandOver(PlimCore::BlockKind kind, const std::string& tab,
                                                            const std::string& detail) {
  return browsers_.own.reported({.kind = kind, .detail = detail}, tabOf(tab));
}

void BrowserObserver::givePages(std::optional<std::string> clipboard) {
  browsers_.own.giveClipboard(std::move(clipboard));
}

void BrowserObserver::checkDoable(const PlimCore::Action& action, const App& app) {
  HostObserver::checkDoable(action, app);
  auto* attach = action.as<PlimCore::Action::AttachFile>();
  if (attach) browsers_.own.checkTakesFiles(attach->paths.size(), attach->element, PlimBrowser::tab(app));
}

std::optional<std::string> BrowserObserver::tabWaitingForFile() {
  const std::optional<std::string> tab = browsers_.own.waitingForFile();
  return tab ? std::optional(PlimBrowser::app(*tab)) : std::nullopt;
}

std::optional<PlimCore::AXNode> BrowserObserver::inPage(const std::string& element, const App& app) {
  if (element == PlimCore::ElementID::focused && !PlimBrowser::names(app)) return std::nullopt;
  return browsers_.own.element(element, PlimBrowser::tab(app));
}

bool BrowserObserver::focusLonePassword(const std::string& app) {
  return PlimBrowser::names(app) && browsers_.own.focusLonePassword(PlimBrowser::tab(app));
}

PlimCore::AccountShown BrowserObserver::accountShown(const std::string& app, const std::string& account) {
  if (!PlimBrowser::names(app)) return HostObserver::accountShown(app, account);
  return browsers_.own.accountShown(account, PlimBrowser::tab(app));
}

std::optional<PlimCore::SignInLook> BrowserObserver::signInLook(const std::string& app) {
  if (!PlimBrowser::names(app)) return std::nullopt;
  return browsers_.own.signInLook(PlimBrowser::tab(app), policy().signInLookFrames);
}

}  // namespace plim_host
