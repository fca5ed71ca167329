#include "PlimHost/Observer/HostObserver.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Session/Session.h"
#include "Desktop/TextReader/TextReader.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/PlimBrowser.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/Errors.h"
#include "PlimCore/SignIn/FocusedInput.h"
#include "PlimHost/Capture/AgentCapture.h"
#include "PlimHost/Capture/ShotReader.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Observer/Workplace.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/CopiedText.h"
#include "PlimHost/Reader/Focus.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Menus.h"
#include "PlimHost/Reader/Prompts.h"
#include "PlimHost/Windows/KeyboardWatch.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "PlimHost/Windows/WindowCatalog.h"
#include "System/Processes/Programs.h"

namespace plim_host {
namespace {

using PlimCore::AXNode;

AXNode::Rect rectOf(const Desktop::Rectangle& frame) { return {frame.x, frame.y, frame.width, frame.height}; }

PlimMCP::MacStatus::Display displayOf(const Desktop::Display& display) {
  return {.id = display.id,
          .name = display.name,
          .frame = rectOf(display.frame),
          .main = display.main,
          .plim = display.own};
}

std::string pngOf(const Desktop::Picture& picture) {
  std::optional<std::string> png = picture.png();
  if (!png) throw PlimCore::AgentError("could not make a PNG");
  return std::move(*png);
}

}  // namespace

const PlimCore::Policy& HostObserver::policy() const { return services_.reader.policy(); }

PlimMCP::MacStatus HostObserver::status() {
  PlimMCP::MacStatus status;
  status.accessibility = services_.reader.accessibility().trusted();
  status.postEvents = services_.input.allowed();
  status.screenRecording = services_.capture.allowed();
  if (std::optional<Desktop::App> front = services_.apps.front()) status.frontmost = {{front->name, front->id}};
  status.locked = services_.session.locked();
  for (const Desktop::Display& display : services_.windows.displays()) status.displays.push_back(displayOf(display));
  try {
    for (const auto& device : PairingStore::devices()) status.pairedDevices.push_back({device.name, device.lastSeen});
  } catch (const std::exception&) {
    status.pairedDevices.clear();
  }
  status.prompts = prompts(services_.reader);
  return status;
}

std::optional<std::string> HostObserver::applicationCalled(const std::string& name) {
  return services_.apps.called(name);
}

bool HostObserver::isRunning(const std::string& app) { return services_.apps.withId(app).has_value(); }

void HostObserver::checkDoable(const PlimCore::Action& action, const App& /*app*/) {
  const FileDisk disk(policy());
  if (auto* keep = action.as<PlimCore::Action::KeepFile>()) {
    disk.keepable(keep->path);
  } else if (auto* attach = action.as<PlimCore::Action::AttachFile>()) {
    for (const std::string& each : attach->paths) disk.attachable(each);
  } else if (auto* answer = action.as<PlimCore::Action::AnswerPrompt>()) {
    promptFor(services_.reader, answer->button, answer->password.has_value());
  } else if (auto* shell = action.as<PlimCore::Action::Shell>()) {
    CopiedText::checkCommand(services_.reader, services_.clipboard, shell->command);
  }
}

bool HostObserver::hasEnded(const std::string& app) {
  if (isRunning(app)) return false;
  Base::Monitor::Hold hold(monitor_);
  const auto seen = fronts_.find(app);
  return seen == fronts_.end() || System::programOf(seen->second).empty();
}

void HostObserver::noteFront() {
  const std::optional<Desktop::App> front = services_.apps.front();
  if (!front || !front->pid) return;
  Base::Monitor::Hold hold(monitor_);
  fronts_[front->id] = *front->pid;
}

std::vector<PlimMCP::RunningApp> HostObserver::apps() {
  std::vector<PlimMCP::RunningApp> apps;
  for (const CatalogWindow& window : WindowCatalog::read(services_.windows, services_.apps, policy())) {
    if (isOurs(window.pid)) continue;
    const std::string id = window.bundleID.value_or("pid " + std::to_string(window.pid));
    auto known = std::ranges::find(apps, id, &PlimMCP::RunningApp::bundleID);
    if (known == apps.end()) {
      known = apps.insert(apps.end(), {.bundleID = id, .name = window.app.value_or(id), .pid = window.pid});
      known->scriptable = services_.apps.scriptable(
          {.pid = window.pid, .id = window.bundleID.value_or(""), .name = window.app.value_or(""), .regular = true});
    }
    known->windows.push_back({window.id, window.title.value_or(""), rectOf(window.frame), window.onScreen});
  }
  return apps;
}

std::vector<PlimMCP::InstalledScriptable> HostObserver::scriptableApps() {
  std::vector<PlimMCP::InstalledScriptable> scriptable;
  for (const Desktop::App& app : services_.apps.installed()) {
    if (services_.apps.scriptable(app)) scriptable.push_back({app.id, app.name});
  }
  return scriptable;
}

PlimMCP::Capture HostObserver::capture(const PlimMCP::ShotSource& source, const std::optional<AXNode::Rect>& region,
                                       int64_t longEdge) {
  std::optional<Desktop::Rectangle> area;
  if (region) area = {region->x, region->y, region->width, region->height};
  AgentCapture::Still still = services_.shots.still(source, area, longEdge);
  return {pngOf(still.picture), still.picture.width(), still.picture.height(),
          still.geometry,       still.hidden,          still.unchecked};
}

PlimCore::AXSnapshot HostObserver::outline(const OutlineWish& wish) {
  if (PlimCore::PlimBrowser::names(wish.app)) throw PlimCore::BrowserUnavailable("this host has no agent browser");
  PlimCore::AXSnapshot snapshot =
      services_.reader.read({wish.app, wish.window, wish.allWindows, wish.maxDepth, wish.search});
  if (snapshot.bundleID && policy().agentHandsOffApps.contains(*snapshot.bundleID)) {
    snapshot.root = PlimCore::PersonPrompt::withoutFieldValues(snapshot.root);
  }
  return snapshot;
}

void HostObserver::forget(const std::string& snapshot) { services_.reader.forget(snapshot); }

std::vector<PlimCore::MenuEntry> HostObserver::menus(const App& app, const std::vector<std::string>& under) {
  return plim_host::menus(services_.reader, app, under);
}

std::optional<PlimCore::MenuChoice> HostObserver::chosen(const PlimCore::Action& action, const App& app) {
  return plim_host::chosen(services_.reader, action, app);
}

std::optional<PlimCore::AXFocus> HostObserver::settledFocus(const App& expect, const std::optional<Seen>& last) {
  const auto staysBehind = [&] { return expect && services_.keyboard.hasTaken(*expect); };
  auto focus = plim_host::settledFocus(services_.reader, expect, last, staysBehind);
  if (!staysBehind() || (focus && focus->bundleID == expect)) return focus;
  const std::optional<Desktop::App> app = services_.apps.withId(*expect);
  const std::vector<uint32_t> its = app ? services_.apps.windowsOf(*app) : std::vector<uint32_t>();
  auto behind = its.empty() ? std::nullopt : window(its.front());
  if (!behind) return focus;
  behind->notes = {"it came up behind: the person is at work in another window, which keeps the keyboard"};
  return behind;
}

std::optional<PlimCore::Glance> HostObserver::glance(const std::optional<std::string>& target) {
  noteFront();
  return plim_host::glance(services_.reader, target);
}

std::optional<PlimCore::Glance> HostObserver::quickGlance(const std::optional<std::string>& target) {
  noteFront();
  return plim_host::glance(services_.reader, target, false);
}

std::optional<std::string> HostObserver::workplace(const PlimCore::Action& action, const App& said) {
  return plim_host::workplace(action, said, services_.reader, services_.windows, services_.apps);
}

bool HostObserver::hasOneWindow(const std::string& id) {
  const std::optional<Desktop::App> app = services_.apps.withId(id);
  if (!app || !app->pid) return false;
  return services_.apps.windowsOf(*app).size() == 1;
}

std::optional<PlimCore::AXFocus> HostObserver::surroundings(const std::string& element) {
  return plim_host::surroundings(services_.reader, element);
}

std::optional<PlimCore::AXFocus> HostObserver::window(uint32_t number) {
  const std::optional<Desktop::Window> window = services_.windows.window(number);
  const std::optional<Desktop::App> app = window ? services_.apps.ofPid(window->pid) : std::nullopt;
  if (!app) return std::nullopt;
  PlimCore::AXFocus focus{
      .app = app->name, .bundleID = Base::unlessEmpty(app->id), .window = window->title.value_or("")};
  const Desktop::Rectangle& frame = window->frame;
  focus.windows = std::ranges::count_if(services_.windows.windows(false), [&](const Desktop::Window& each) {
    return each.pid == window->pid && each.layer == 0;
  });
  focus.notes = {window->minimised ? "it is minimised"
                                   : fmt::format("it is {:.0f} x {:.0f} points large, at {:.0f}, {:.0f}", frame.width,
                                                 frame.height, frame.x, frame.y)};
  return focus;
}

PlimMCP::Copied HostObserver::clipboard() { return CopiedText::read(services_.reader, services_.clipboard); }

std::optional<uint32_t> HostObserver::frontWindow(const std::string& app) { return services_.shots.frontWindow(app); }

std::optional<PlimCore::FocusedInput> HostObserver::focusedInput(const std::string& app) {
  std::optional<FocusedField> field = focusedField(services_.reader, app);
  if (!field || field->bundle != app) return std::nullopt;
  // What is typed into a text of many lines is added to it.
  const bool isLine = field->role != "AXTextArea";
  return PlimCore::FocusedInput{PlimCore::fieldFocusOf(field->role, field->subrole),
                                isLine ? field->held : std::nullopt};
}

void HostObserver::tryField(const std::optional<std::string>& element, const App& app) {
  try {
    const auto field = element ? services_.reader.element(*element) : focusedElement(services_.reader, app);
    if (field) services_.reader.accessibility().tryLetter(*field);
  } catch (const PlimCore::AgentError&) {
    // Whoever fills it in learns that it is gone.
  }
}

std::optional<bool> HostObserver::isEmptyText(const std::string& app) {
  return plim_host::isEmptyText(services_.reader, app);
}

std::optional<PlimCore::TextCursor> HostObserver::textCursor(const std::string& app) {
  return plim_host::textCursor(services_.reader, app);
}

std::optional<PlimMCP::TextRead> HostObserver::readText(const std::string& text, bool exact, const std::string& app) {
  std::optional<uint32_t> window = frontWindow(app);
  if (!window) return std::nullopt;
  Desktop::Point corner;
  auto look = [&] {
    AgentCapture::Plain plain = services_.shots.plain(*window);
    corner = plain.corner;
    return std::move(plain.picture);
  };
  auto read = [&] {
    const AgentCapture::Still still = services_.shots.still({PlimMCP::ShotSource::Window{*window}}, std::nullopt,
                                                            policy().agentReadTextLongEdge, false);
    return TextBook::Page{still.geometry,
                          ShotReader::read(services_.text, still.picture, policy().agentReadTextLanguages)};
  };
  TextBook::Page page = texts_.page(*window, look, read);
  page.geometry.originX = corner.x;  // it may have moved since it was read
  page.geometry.originY = corner.y;
  return PlimMCP::TextRead{page.geometry, ShotReader::find(page.lines, text, exact)};
}

}  // namespace plim_host
