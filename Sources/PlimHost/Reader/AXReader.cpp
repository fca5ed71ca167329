#include "PlimHost/Reader/AXReader.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Base/Time/Clock.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/AXDelivery.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Person/PersonPrompt.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Windows/OwnProgram.h"
#include "PlimHost/Windows/ScreenOwner.h"
#include "PlimHost/Windows/WindowControl.h"

namespace plim_host {

using PlimCore::TargetError;

namespace {

bool near(const PlimCore::AXNode::Rect& a, const PlimCore::AXNode::Rect& b, double slop) {
  auto same = [&](double one, double other) { return std::abs(one - other) <= slop; };
  return same(a.x, b.x) && same(a.y, b.y) && same(a.width, b.width) && same(a.height, b.height);
}

}  // namespace

void AXReader::requireTrust() const {
  if (!accessibility().trusted()) throw PlimCore::PermissionMissing("Accessibility");
}

void AXReader::untilTold(const std::function<void()>& look) const {
  constexpr double patience = 3, step = 0.05;
  if (!Base::within(patience, step, [&] { return accessibility().isTold(look); })) {
    throw AXFailure(
        "the app did not answer, so nobody knows what this would do there, and nothing was done; it is busy: try again "
        "in a moment");
  }
}

Desktop::App AXReader::app(const std::optional<std::string>& id) const {
  auto found = id ? services_.apps.withId(*id) : services_.apps.front();
  if (!id && found && found->id == Desktop::lockScreen) throw PlimCore::ScreenLocked();
  if (!found || !found->pid) throw id ? AXFailure::noApp(*id) : AXFailure::noFrontmost();
  return *found;
}

std::optional<Desktop::Element> AXReader::application(const Desktop::App& app) const {
  return app.pid && !isOurs(*app.pid) ? accessibility().application(*app.pid) : std::nullopt;
}

Desktop::Element AXReader::focusedElement() const {
  auto front = services_.apps.front();
  auto application = front ? this->application(*front) : std::nullopt;
  auto focused = application ? accessibility().focused(*application).value : std::nullopt;
  if (!focused) {
    throw TargetError(TargetError::Kind::notFound, "nothing has the keyboard focus; click the field first");
  }
  return *focused;
}

Desktop::App AXReader::owner(const Desktop::Element& element) const {
  auto pid = accessibility().pid(element);
  auto app = pid ? services_.apps.ofPid(*pid) : std::nullopt;
  if (!app) app = Desktop::App{.pid = pid};
  if (app->name.empty()) app->name = fmt::format("pid {}", pid.value_or(0));
  return *app;
}

std::optional<uint32_t> AXReader::windowOf(const Desktop::Element& element) const {
  // Most programs have one window, and need not be asked which it is.
  const std::optional<int32_t> pid = accessibility().pid(element);
  const std::vector<Desktop::Window> all = services_.windows.windows(false);
  const auto isIts = [&](const Desktop::Window& each) { return each.pid == pid; };
  const auto first = std::ranges::find_if(all, isIts);
  if (first != all.end() && std::none_of(first + 1, all.end(), isIts)) return first->number;
  return accessibility().windowNumber(accessibility().windowAround(element));
}

bool AXReader::perform(std::string_view action, const Desktop::Element& element, const std::string& what) const {
  auto code = static_cast<int32_t>(accessibility().perform(element, action));
  switch (PlimCore::deliveryOf(code)) {
    case PlimCore::AXDelivery::delivered:
      return true;
    case PlimCore::AXDelivery::notDelivered:
      return false;
    case PlimCore::AXDelivery::gone:
      throw TargetError(TargetError::Kind::stale, what + " is gone");
    case PlimCore::AXDelivery::uncertain:
      break;
  }
  throw TargetError(TargetError::Kind::uncertain,
                    fmt::format("{} on {}: {}", action, what, meaning(static_cast<Desktop::Code>(code))));
}

bool AXReader::hidesValue(const Desktop::Properties& field, const PlimCore::TextPlace& at) const {
  if (field.concealed || !field.value || !(PlimCore::PersonPrompt::isField(field.role) || field.role == "AXCell")) {
    return false;
  }
  return !services_.filter.spans(*field.value, PlimCore::TextSource::element(field.role, at)).empty();
}

void AXReader::keep(std::string id, const Desktop::Tree& tree, const PlimCore::TextPlace& at) {
  Snapshot snapshot{std::move(id), {}};
  for (const Desktop::Tree::Node& each : tree.nodes) {
    const Desktop::Properties& it = each.properties;
    snapshot.seen.push_back({each.element, it.role, it.label(), rect(it.frame), hidesValue(it, at)});
  }
  Base::Monitor::Hold hold(monitor_);
  snapshots_.push_back(std::move(snapshot));
  while (std::ssize(snapshots_) > std::max<int64_t>(policy().agentSnapshotsKept, 0)) snapshots_.pop_front();
}

void AXReader::forget(std::string_view snapshot) {
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(snapshots_, [&](const Snapshot& each) { return each.id == snapshot; });
}

AXReader::Seen AXReader::seen(const std::string& id) {
  auto wanted = PlimCore::ElementID::parse(id);
  if (!wanted) throw TargetError(TargetError::Kind::notFound, id + " is not an element id");
  Base::Monitor::Hold hold(monitor_);
  auto snapshot = std::ranges::find(snapshots_, wanted->snapshot, &Snapshot::id);
  if (snapshot == snapshots_.end()) {
    throw TargetError(TargetError::Kind::stale, PlimCore::IDRun::shared().gone(wanted->snapshot, "snapshot", ""));
  }
  if (wanted->handle < 1 || wanted->handle > std::ssize(snapshot->seen)) {
    throw TargetError(TargetError::Kind::notFound, fmt::format("{} has no e{}", snapshot->id, wanted->handle));
  }
  return snapshot->seen[wanted->handle - 1];
}

void AXReader::Seen::check(const Desktop::Properties& now, const std::string& id) const {
  if (now.code == Desktop::Code::gone) throw TargetError(TargetError::Kind::stale, id + " is gone");
  if (now.code != Desktop::Code::ok) return;
  if (now.role == role && (!isRow() || now.label() == label)) return;
  if (now.role == "AXSecureTextField" && PlimCore::PersonPrompt::isField(role))
    return;  // it was told to hide what it holds
  throw TargetError(TargetError::Kind::stale, id + " changed: it is something else now");
}

/// What a person cannot work behind a dialog, an agent cannot either, although programs would take it.
void AXReader::checkNotWaiting(const Desktop::App& app, const Desktop::Element& element, const std::string& id) const {
  const std::vector<Desktop::Window> all = services_.windows.windows(false);
  if (std::ranges::none_of(all, [&](const auto& each) { return each.modal && each.pid == app.pid; })) return;
  const auto window = windowOf(element);
  const auto dialog = window ? WindowControl::dialogOver(all, *window) : std::nullopt;
  if (!dialog) return;
  throw TargetError(TargetError::Kind::waiting,
                    fmt::format("{} is behind the dialog \"{}\"", id, dialog->title.value_or("")));
}

void AXReader::forgetPlaces() {
  Base::Monitor::Hold hold(monitor_);
  for (Snapshot& snapshot : snapshots_) {
    for (Seen& each : snapshot.seen) each.frame.reset();
  }
}

void AXReader::endStep(bool maySort) {
  forgetPlaces();
  Base::Monitor::Hold hold(monitor_);
  renewal_.inStep = false;
  renewal_.isOld |= maySort;
}

Desktop::Code AXReader::renewNames(const Desktop::Element& inside, bool inStep, bool sparesMany) {
  const double begin = Base::monotonicClock().now();
  const Desktop::Code code = accessibility().renewNames(inside, sparesMany);
  if (code == Desktop::Code::noAttribute) return code;
  const double end = Base::monotonicClock().now();
  Base::Monitor::Hold hold(monitor_);
  renewal_ = {inside.program(), end, end - begin, inStep && code == Desktop::Code::ok, code != Desktop::Code::ok};
  return code;
}

/// Folders with thousands of files, and those of other computers, keep the person from working there meanwhile: their
/// names are renewed only for who acts on one.
void AXReader::renewQuickNames(const Desktop::Element& window) {
  constexpr double quick = 0.5;
  bool isOld = true;
  {
    Base::Monitor::Hold hold(monitor_);
    if (renewal_.program == window.program() && renewal_.took > quick) return;
    isOld = renewal_.isOld;
  }
  renewNames(window, false, !isOld);
}

/// A click on a row looks at it several times, and has its names renewed for the first.
void AXReader::requireNames(const Desktop::Element& row, const std::string& id) {
  constexpr double longestStep = 1;
  {
    Base::Monitor::Hold hold(monitor_);
    const bool isRecent = Base::monotonicClock().now() < renewal_.at + longestStep;
    if (renewal_.inStep && isRecent && renewal_.program == row.program()) return;
  }
  const Desktop::Code code = renewNames(row, true, false);
  if (code == Desktop::Code::ok || code == Desktop::Code::noAttribute) return;
  throw TargetError(TargetError::Kind::uncertain,
                    id + " may have another name now: the app is still reading its list; nothing was done, look again");
}

AXReader::Live AXReader::live(const std::string& id, Place place) {
  Seen then = seen(id);
  Desktop::App app = owner(then.element);
  ScreenOwner::checkHandsOff(app, policy());
  if (then.isRow()) requireNames(then.element, id);
  Desktop::Properties now = accessibility().read(then.element);
  then.check(now, id);
  if (accessibility().isInClosedWindow(then.element)) {
    throw TargetError(TargetError::Kind::stale, id + " is gone: its window is closed");
  }
  checkNotWaiting(app, then.element, id);
  auto frame = rect(now.frame);
  if (place == Place::same && then.frame && frame && !near(*then.frame, *frame, policy().agentElementMoveSlop)) {
    throw TargetError(TargetError::Kind::stale, id + " moved");
  }
  return {std::move(then.element), frame};
}

std::optional<std::string> AXReader::appOf(const std::string& id) {
  std::optional<Desktop::Element> element = this->element(id);
  return element ? std::optional(owner(*element).id) : std::nullopt;
}

std::optional<Desktop::Element> AXReader::element(const std::string& id) {
  try {
    return seen(id).element;
  } catch (const TargetError&) {
    return std::nullopt;  // forgotten, or never there
  }
}

std::vector<Desktop::Element> AXReader::coveredFields(const std::string& program) {
  std::vector<Desktop::Element> fields;
  Base::Monitor::Hold hold(monitor_);
  for (const Snapshot& snapshot : snapshots_) {
    for (const Seen& each : snapshot.seen) {
      if (!each.isCovered || each.element.program() != program) continue;
      if (std::ranges::count(fields, each.element) == 0) fields.push_back(each.element);
    }
  }
  return fields;
}

std::optional<AXReader::OpenCopy> AXReader::openCopy() {
  Base::Monitor::Hold hold(monitor_);
  return copy_;
}

void AXReader::noteCopy(OpenCopy copy) {
  Base::Monitor::Hold hold(monitor_);
  copy_ = std::move(copy);
}

void AXReader::endCopy() {
  const double now = Base::monotonicClock().now();
  Base::Monitor::Hold hold(monitor_);
  if (copy_) copy_->to = std::min(copy_->to, now);
}

std::optional<Desktop::Properties> AXReader::properties(const std::string& id) {
  std::optional<Desktop::Element> element = this->element(id);
  if (!element) return std::nullopt;
  Desktop::Properties now = accessibility().read(*element);
  return now.code == Desktop::Code::gone ? std::nullopt : std::optional(std::move(now));
}

AXFailure AXFailure::noApp(const std::string& app) {
  return AXFailure(app + " is not running; list_apps shows what is");
}

AXFailure AXFailure::noFrontmost() { return AXFailure("no app is frontmost"); }

AXFailure AXFailure::noFrame(const std::string& id) { return AXFailure(id + " has no position on screen to click"); }

AXFailure AXFailure::notSettable(const std::string& id) {
  return AXFailure(id + "'s value cannot be set; click it and type instead");
}

AXFailure AXFailure::noMenu(const std::vector<std::string>& missing, const std::vector<std::string>& choices) {
  constexpr size_t most = 20;
  std::vector<std::string> there(choices.begin(), choices.begin() + std::min(choices.size(), most));
  return AXFailure("no menu item " + Base::joined(missing, " > ") + "; there: " + Base::joined(there, ", "));
}

AXFailure AXFailure::mute(const std::string& app) {
  return AXFailure(app + " tells nothing of its menus; use its keys, or a screenshot and click");
}

AXFailure AXFailure::noMenuBar(const std::string& app) {
  return AXFailure(app + " has no menu bar; its menus are buttons in the window (find with role AXButton lists them)");
}

AXFailure AXFailure::notFilled(const std::string& menu) {
  return AXFailure(menu +
                   " has no items before it opens. With the app in front (focus_app), menu opens it on the way to an "
                   "item; menu with only the path to it leaves it open, and read_menu lists it then");
}

AXFailure AXFailure::refused(const std::string& what, Desktop::Code code) {
  if (code == Desktop::Code::noAnswer) {
    return AXFailure("the app did not answer " + what +
                     " (busy, or a modal panel is open); close the panel (key escape) or try again");
  }
  return AXFailure(fmt::format("the app refused {}: {}", what, meaning(code)));
}

}  // namespace plim_host
