#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <set>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Base/Time/Clock.h"
#include "Base/UnlessEmpty.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "PlimHost/Windows/WindowControl.h"

namespace plim_host {

using Desktop::Code;
using Desktop::Element;

namespace {

/// An application's windows as a person sees them, the frontmost first, and behind these as another desktop has them.
std::vector<Element> frontFirst(const AXReader& reader, const std::vector<Element>& windows) {
  if (windows.size() < 2) return windows;
  std::vector<Desktop::Window> order = reader.services().windows.windows(false);
  std::ranges::stable_sort(order, {}, [](const auto& each) { return std::pair(!each.onScreen, each.minimised); });
  const std::vector<std::optional<uint32_t>> numbers = reader.accessibility().windowNumbers(windows);
  std::multimap<size_t, Element> sorted;  // by their place in that order; those without one come last
  for (size_t i = 0; i < windows.size(); i++) {
    const auto place = std::ranges::find(order, numbers[i].value_or(0), &Desktop::Window::number);
    sorted.emplace(place - order.begin(), windows[i]);
  }
  std::vector<Element> all;
  for (auto& [place, window] : sorted) all.push_back(window);
  return all;
}

/// Leaves out the windows of other applications in the same process, as office programs have them.
void leaveOutOthers(const AXReader& reader, const Desktop::App& app, std::vector<Element>& windows) {
  if (windows.size() < 2) return;
  std::set<uint32_t> others;
  for (const Desktop::App& each : reader.services().apps.running()) {
    if (each.pid != app.pid || each.id == app.id) continue;
    for (uint32_t number : reader.services().apps.windowsOf(each)) others.insert(number);
  }
  for (uint32_t number : others.empty() ? std::vector<uint32_t>() : reader.services().apps.windowsOf(app)) {
    others.erase(number);
  }
  if (others.empty()) return;
  const std::vector<std::optional<uint32_t>> numbers = reader.accessibility().windowNumbers(windows);
  size_t at = 0;
  std::erase_if(windows, [&](const Element&) { return others.contains(numbers[at++].value_or(0)); });
}

/// An open menu or list of choices, else the window with the keyboard, else the frontmost.
std::optional<Element> mainWindow(const AXReader& reader, const Element& application,
                                  const std::vector<Element>& windows) {
  if (windows.size() > 1) {
    const std::vector<Desktop::Properties> read = reader.accessibility().read(windows);
    for (size_t i = 0; i < windows.size(); i++) {
      if (read[i].role == "AXMenu" || read[i].role == "AXList") return windows[i];
    }
    const auto focused = reader.accessibility().focusedWindow(application).value;
    if (focused && std::ranges::count(windows, *focused) > 0) return focused;
  }
  return windows.empty() ? std::nullopt : std::optional(frontFirst(reader, windows).front());
}

/// The windows of a reading that wait for a dialog, as the snapshot has them.
std::map<int64_t, std::string> waitingIn(const AXReader& reader, pid_t pid, const Desktop::Tree& tree) {
  std::map<int64_t, std::string> waiting;
  const std::vector<Desktop::Window> all = reader.services().windows.windows(false);
  if (std::ranges::none_of(all, [&](const auto& each) { return each.modal && each.pid == pid; })) return waiting;
  std::vector<int64_t> handles;
  std::vector<Element> windows;
  for (size_t i = 0; i < tree.nodes.size(); i++) {
    if (tree.nodes[i].level != 1) continue;
    handles.push_back(static_cast<int64_t>(i) + 1);
    windows.push_back(tree.nodes[i].element);
  }
  const std::vector<std::optional<uint32_t>> numbers = reader.accessibility().windowNumbers(windows);
  for (size_t i = 0; i < windows.size(); i++) {
    const auto dialog = numbers[i] ? WindowControl::dialogOver(all, *numbers[i]) : std::nullopt;
    if (dialog) waiting.emplace(handles[i], dialog->title.value_or(""));
  }
  return waiting;
}

/// Whether an agent reads the text there: what is hidden counts for nothing.
bool shows(const Desktop::Tree& tree, const std::string& text, const PlimCore::TextPlace& at,
           const PlimCore::SecretFilter& filter) {
  return std::ranges::any_of(tree.nodes, [&](const Desktop::Tree::Node& each) {
    const Desktop::Properties& it = each.properties;
    const auto source = PlimCore::TextSource::element(it.role, at);
    const auto holds = [&](const std::string& its) {
      return Base::containsIgnoringCase(its, text) && Base::containsIgnoringCase(filter.hide(its, source), text);
    };
    return holds(it.label()) || holds(it.value.value_or(""));
  });
}

}  // namespace

std::optional<std::string> siteOf(const std::string& address) {
  auto url = Base::URL::parse(address);
  return url && !url->host.value_or("").empty() ? url->host : std::nullopt;
}

/// What is to be read.
struct AXReader::Subject {
  Desktop::App app;
  std::optional<Element> application;
  std::vector<Element> windows;
  std::vector<std::string> otherWindows;
};

AXReader::Subject AXReader::subjectOf(const Scope& scope) {
  Subject subject;
  if (scope.window) {
    pid_t pid = WindowControl::owner(services_.windows, *scope.window);
    refuseOurs(pid);
    subject.app = services_.apps.ofPid(pid).value_or(Desktop::App{.pid = pid});
    askForWeb(subject.app);
    subject.application = application(subject.app);
    auto window = WindowControl::element(accessibility(), *scope.window, pid);
    if (!window) throw WindowControl::Failure::notOnAX(*scope.window);
    subject.windows = {*window};
    return subject;
  }
  subject.app = app(scope.app);
  refuseOurs(subject.app.pid.value_or(0));
  askForWeb(subject.app);
  subject.application = application(subject.app);
  if (!subject.application) return subject;
  auto [code, windows] = accessibility().windows(*subject.application);
  if (code == Code::noAnswer) throw AXFailure::refused("reading its windows", code);
  leaveOutOthers(*this, subject.app, windows);
  subject.windows = scope.allWindows ? frontFirst(*this, windows) : std::move(windows);
  if (scope.allWindows) return subject;
  auto main = mainWindow(*this, *subject.application, subject.windows);
  std::vector<Element> others = std::exchange(subject.windows, {});
  if (main) subject.windows = {*main};
  std::erase_if(others, [&](const Element& each) { return each == main; });
  for (const Desktop::Properties& each : accessibility().read(others)) subject.otherWindows.push_back(each.label());
  return subject;
}

std::vector<Element> AXReader::windowsOf(const Desktop::App& app, const Element& application) const {
  std::vector<Element> windows = accessibility().windows(application).value;
  leaveOutOthers(*this, app, windows);
  if (windows.size() < 2) return windows;
  windows = frontFirst(*this, windows);
  std::optional<Element> first = accessibility().focusedWindow(application).value;
  if (!first) {
    const std::optional<Element> focused = accessibility().focused(application).value;
    if (focused) first = accessibility().windowAround(*focused);
  }
  std::ranges::stable_partition(windows, [&](const Element& each) { return each == first; });
  return windows;
}

/// Browsers show their pages only when somebody asks for them, and need a moment for it.
void AXReader::askForWeb(const Desktop::App& app) {
  if (!policy().agentWebAXApps.contains(app.id)) return;
  {
    Base::Monitor::Hold hold(monitor_);
    if (!webAsked_.insert(*app.pid).second) return;
  }
  Code code = accessibility().exposeWeb(*app.pid);
  services_.log(fmt::format("ax: asked pid {} for web accessibility: manual {}", *app.pid, static_cast<int32_t>(code)));
  awaitPage(app);
}

/// Waits until the browser shows its page and that grows no more.
void AXReader::awaitPage(const Desktop::App& app) const {
  const Base::Clock& clock = Base::monotonicClock();
  const double end = clock.now() + policy().agentWebAXWarmup + policy().agentSettleMax;
  size_t before = 0;
  while (clock.now() < end && Base::pause(clock, policy().agentSettleStep)) {
    auto browser = application(app);
    if (!browser) continue;
    Desktop::Tree tree = accessibility().walk(accessibility().windows(*browser).value,
                                              {.elements = static_cast<size_t>(policy().agentAXMaxNodes)});
    bool page = std::ranges::any_of(tree.nodes, [](const Desktop::Tree::Node& each) {
      return each.properties.role == "AXWebArea" && each.children > 0;
    });
    if (page && tree.nodes.size() == before) return;
    before = tree.nodes.size();
  }
}

PlimCore::AXSnapshot AXReader::read(const Scope& scope) {
  requireTrust();
  Subject subject = subjectOf(scope);
  for (const Element& each : subject.windows) renewQuickNames(each);
  int64_t levels = std::min(policy().agentAXMaxDepth, scope.maxDepth.value_or(policy().agentAXMaxDepth));
  Desktop::Tree tree =
      accessibility().walk(subject.windows, {.levels = static_cast<size_t>(std::max<int64_t>(levels, 1)),
                                             .elements = static_cast<size_t>(policy().agentAXMaxNodes)});
  // Elements around the focused one may call themselves focused too.
  auto isFocused = [](const Desktop::Tree::Node& each) { return each.properties.focused; };
  std::optional<Element> focus;
  if (std::ranges::count_if(tree.nodes, isFocused) > 1) focus = accessibility().focused(*subject.application).value;
  std::vector<Element> areas;
  bool loading = false;
  for (Desktop::Tree::Node& each : tree.nodes) {
    each.properties.focused &= !focus || each.element == focus;
    if (each.properties.role == "AXWebArea") areas.push_back(each.element);
    loading |= each.properties.loading;
  }

  PlimCore::AXSnapshot snapshot{.app = subject.app.name};
  if (snapshot.app.empty()) snapshot.app = fmt::format("pid {}", *subject.app.pid);
  snapshot.bundleID = Base::unlessEmpty(subject.app.id);
  snapshot.root = {.role = "AXApplication", .label = snapshot.app, .enabled = true, .children = nodes(tree, 1)};
  for (const Element& each : subject.windows) snapshot.windows.push_back(each.hash());
  snapshot.truncated = tree.cut;
  snapshot.answered = tree.answered;
  snapshot.loading = loading;
  snapshot.otherWindows = std::move(subject.otherWindows);
  snapshot.waiting = waitingIn(*this, *subject.app.pid, tree);
  for (size_t i = 0; i < tree.nodes.size(); i++) {
    const Desktop::Tree::Node& node = tree.nodes[i];
    if (node.rowsAway + node.columnsAway == 0) continue;
    snapshot.away[static_cast<int64_t>(i) + 1] = {node.rowsAway, node.columnsAway};
  }
  if (!areas.empty()) snapshot.site = siteOf(accessibility().pageAddress(areas.front()).value);
  if (!tree.nodes.empty() && !tree.nodes.front().properties.title.empty()) {
    snapshot.title = tree.nodes.front().properties.title;
  }
  if (tree.repeats > 0) {
    services_.log(
        fmt::format("ax: {} listed {} elements again under another parent; read once", snapshot.app, tree.repeats));
  }
  const std::string text = scope.search.value_or("");
  if ((snapshot.truncated || !snapshot.away.empty()) && !text.empty() &&
      !shows(tree, text, snapshot.place(), services_.filter)) {
    searchBehind(subject.windows, text, tree, snapshot);
  }
  snapshot.id = fmt::format("s{}", PlimCore::IDRun::shared().next());
  keep(snapshot.id, tree, snapshot.place());
  return snapshot;
}

/// Adds what the windows hold of a text beside the elements of the tree.
void AXReader::searchBehind(const std::vector<Element>& windows, const std::string& text, Desktop::Tree& tree,
                            PlimCore::AXSnapshot& snapshot) const {
  constexpr double seconds = 10;
  const auto most = static_cast<size_t>(policy().agentFindMaxMatches) + 1;
  auto [found, whole] = accessibility().search(windows, text, most, seconds);
  services_.log(fmt::format("ax: page search \"{}\": {} found{}",
                            services_.filter.hide(text, PlimCore::TextSource::summary), found.size(),
                            whole ? "" : ", not looked through to the end"));
  std::erase_if(
      found, [&](const Element& each) { return std::ranges::count(tree.nodes, each, &Desktop::Tree::Node::element); });
  std::vector<Desktop::Properties> read = accessibility().read(found);
  for (size_t i = 0; i < found.size(); i++) {
    tree.nodes.push_back({found[i], std::move(read[i])});
    snapshot.root.children.push_back(node(tree.nodes.back().properties, std::ssize(tree.nodes)));
  }
  snapshot.searched = whole;
}

}  // namespace plim_host
