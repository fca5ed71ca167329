#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>

#include "Base/Text/URL.h"
#include "Base/Time/Clock.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Windows/WindowControl.h"

namespace plim_host {

using Desktop::Code;
using Desktop::Element;

namespace {

/// The window that a person sees of an application: the one with the keyboard, else the frontmost of it.
std::optional<Element> mainWindow(const AXReader& reader, const Element& application, pid_t pid,
                                  const std::vector<Element>& windows) {
  if (windows.size() < 2) return windows.empty() ? std::nullopt : std::optional(windows.front());
  if (auto focused = reader.accessibility().focusedWindow(application).value) return focused;
  for (const Desktop::Window& shown : reader.services().windows.windows(true)) {
    if (shown.pid != pid || shown.layer != 0) continue;
    for (const Element& each : windows) {
      if (reader.accessibility().windowNumber(each) == shown.number) return each;
    }
  }
  return windows.front();
}

std::optional<std::string> siteOf(const std::string& address) {
  auto url = Base::URL::parse(address);
  return url && !url->host.value_or("").empty() ? url->host : std::nullopt;
}

}  // namespace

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
    subject.app = services_.apps.ofPid(pid).value_or(Desktop::App{.pid = pid});
    askForWeb(subject.app);
    subject.application = application(subject.app);
    auto window = WindowControl::element(accessibility(), *scope.window, pid);
    if (!window) throw WindowControl::Failure::notOnAX(*scope.window);
    subject.windows = {*window};
    return subject;
  }
  subject.app = app(scope.app);
  if (subject.app.pid == getpid()) {
    throw PlimCore::TargetError(PlimCore::TargetError::Kind::notFound, ownWindowsText);
  }
  askForWeb(subject.app);
  subject.application = application(subject.app);
  if (!subject.application) return subject;
  auto [code, windows] = accessibility().windows(*subject.application);
  if (code == Code::noAnswer) throw AXFailure::refused("reading its windows", static_cast<int32_t>(code));
  subject.windows = std::move(windows);
  if (scope.allWindows) return subject;
  auto main = mainWindow(*this, *subject.application, *subject.app.pid, subject.windows);
  std::vector<Element> others = std::exchange(subject.windows, {});
  if (main) subject.windows = {*main};
  std::erase_if(others, [&](const Element& each) { return each == main; });
  for (const Desktop::Properties& each : accessibility().read(others)) subject.otherWindows.push_back(each.label());
  return subject;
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
  int64_t levels = std::min(policy().agentAXMaxDepth, scope.maxDepth.value_or(policy().agentAXMaxDepth));
  Desktop::Tree tree =
      accessibility().walk(subject.windows, {.levels = static_cast<size_t>(std::max<int64_t>(levels, 1)),
                                             .elements = static_cast<size_t>(policy().agentAXMaxNodes)});
  // Elements around the focused one may call themselves focused too.
  auto isFocused = [](const Desktop::Tree::Node& each) { return each.properties.focused; };
  std::optional<Element> focus;
  if (std::ranges::count_if(tree.nodes, isFocused) > 1) focus = accessibility().focused(*subject.application).value;
  std::vector<Element> areas;
  for (Desktop::Tree::Node& each : tree.nodes) {
    each.properties.focused &= !focus || each.element == focus;
    if (each.properties.role == "AXWebArea") areas.push_back(each.element);
  }

  PlimCore::AXSnapshot snapshot{.app = subject.app.name};
  if (snapshot.app.empty()) snapshot.app = fmt::format("pid {}", *subject.app.pid);
  if (!subject.app.id.empty()) snapshot.bundleID = subject.app.id;
  snapshot.root = {.role = "AXApplication", .label = snapshot.app, .enabled = true, .children = nodes(tree, 1)};
  snapshot.truncated = tree.cut;
  snapshot.otherWindows = std::move(subject.otherWindows);
  if (!areas.empty()) snapshot.site = siteOf(accessibility().pageAddress(areas.front()).value);
  if (!tree.nodes.empty() && !tree.nodes.front().properties.title.empty()) {
    snapshot.title = tree.nodes.front().properties.title;
  }
  if (tree.repeats > 0) {
    services_.log(
        fmt::format("ax: {} listed {} elements again under another parent; read once", snapshot.app, tree.repeats));
  }
  if (snapshot.truncated && !scope.search.value_or("").empty()) {
    for (const Desktop::Tree::Node& found : searchPages(areas, *scope.search, tree)) {
      tree.nodes.push_back(found);
      snapshot.root.children.push_back(node(found.properties, std::ssize(tree.nodes)));
    }
  }
  snapshot.id = fmt::format("s{}", PlimCore::IDRun::shared().next());
  keep(snapshot.id, tree);
  return snapshot;
}

/// What the pages hold of a text beside the elements of the tree.
std::vector<Desktop::Tree::Node> AXReader::searchPages(const std::vector<Element>& areas, const std::string& text,
                                                       const Desktop::Tree& tree) {
  std::vector<Element> found;
  for (const Element& area : areas) {
    auto [code, matches] = accessibility().searchPage(area, text, policy().agentFindMaxMatches + 1);
    services_.log(fmt::format("ax: page search \"{}\": ", services_.filter.hide(text, PlimCore::TextSource::summary)) +
                  (code == Code::ok ? fmt::format("{} found", matches.size())
                                    : fmt::format("AXError {}", static_cast<int32_t>(code))));
    for (Element& each : matches) {
      bool known = std::ranges::count(tree.nodes, each, &Desktop::Tree::Node::element) > 0;
      if (!known && !std::ranges::count(found, each)) found.push_back(std::move(each));
    }
  }
  std::vector<Desktop::Properties> read = accessibility().read(found);
  std::vector<Desktop::Tree::Node> all;
  for (size_t i = 0; i < found.size(); i++) all.push_back({found[i], std::move(read[i])});
  return all;
}

}  // namespace plim_host
