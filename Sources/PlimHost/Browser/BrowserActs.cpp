#include "PlimHost/Browser/BrowserActs.h"

#include "PlimBrowserEngine/AgentBrowser.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimHost/Files/FileDisk.h"

namespace plim_host {

using PlimCore::Action;
using PlimCore::Target;

void act(PlimBrowserEngine::AgentBrowser& browser, const Action& action, const std::optional<std::string>& app,
         const PlimCore::Policy& policy) {
  const PlimCore::BrowserUnavailable unable("the plim browser cannot " + std::string(Base::textOf(action.name())));
  const FileDisk disk(policy);
  auto idOf = [&](const Target& target) -> const std::string& {
    if (!target.element()) throw unable;
    return target.element()->id;
  };
  const std::optional<std::string> tab = PlimCore::PlimBrowser::tab(app);
  if (auto* it = action.as<Action::Click>()) return browser.click(idOf(it->at), it->button, it->count);
  if (auto* it = action.as<Action::Type>()) return browser.type(it->text, tab);
  if (auto* it = action.as<Action::Key>()) return browser.key(it->combo, tab);
  if (auto* it = action.as<Action::Scroll>()) return browser.scroll(idOf(it->at), it->dx, it->dy);
  if (auto* it = action.as<Action::Drag>()) {
    const std::string& from = idOf(it->from);
    return browser.drag(from, idOf(it->to));
  }
  if (auto* it = action.as<Action::Hover>()) return browser.hover(idOf(it->at));
  if (auto* it = action.as<Action::OpenURL>()) {
    disk.checkShown(it->url);
    return browser.open(it->url, PlimCore::PlimBrowser::tab(it->bundleID));
  }
  if (auto* it = action.as<Action::SetValue>()) return browser.setValue(it->element, it->value, tab);
  if (auto* it = action.as<Action::AttachFile>()) {
    std::vector<std::string> files;
    for (const std::string& path : it->paths) files.push_back(disk.attachable(path));
    return browser.attach(files, it->element, tab);
  }
  throw unable;
}

}  // namespace plim_host
