#include "PlimHost/Reader/ElementActs.h"

#include <algorithm>

#include "Base/Threads/Within.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Outline/ElementID.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/Nodes.h"
#include "PlimHost/Reader/Typing.h"
#include "PlimHost/Windows/ScreenOwner.h"

namespace plim_host {

namespace {

void requireFront(const AXReader& reader, const Desktop::App& owner) {
  auto front = reader.services().apps.front();
  if (front && front->pid && front->pid == owner.pid) return;
  std::optional<std::string> actual;
  if (front && !front->id.empty()) actual = front->id;
  throw PlimCore::FocusChanged(owner.id.empty() ? "pid " + std::to_string(owner.pid.value_or(0)) : owner.id, actual, 0);
}

/// Whether something of the process can show there: what was scrolled out of its window has a place too. The icons of
/// the desktop lie in no window.
bool canShowAt(Desktop::Windows& windows, pid_t pid, Desktop::Point point) {
  auto there = [&](const auto& each) { return each.frame.contains(point); };
  std::vector<Desktop::Window> own = windows.windows(true);
  std::erase_if(own, [&](const Desktop::Window& each) { return each.pid != pid; });
  return std::ranges::any_of(windows.displays(), there) && (own.empty() || std::ranges::any_of(own, there));
}

/// The part of the frame that the window, the page and the lists around the element let through.
Desktop::Rectangle shownPart(Desktop::Accessibility& accessibility, Desktop::Element element,
                             Desktop::Rectangle frame) {
  constexpr std::string_view cutting[] = {"AXTable", "AXOutline", "AXList", "AXScrollArea", "AXWebArea", "AXWindow"};
  constexpr int mostLevels = 50;
  for (int i = 0; i < mostLevels; i++) {
    std::optional<Desktop::Element> above = accessibility.parent(element).value;
    if (!above) break;
    element = *above;
    Desktop::Properties around = accessibility.read(element);
    const bool cuts = std::ranges::count(cutting, around.role) > 0;
    if (cuts && around.frame && around.frame->meets(frame)) frame = frame.common(*around.frame);
    if (around.role == "AXWindow" || around.code != Desktop::Code::ok) break;
  }
  return frame;
}

/// Where a person would click it.
Desktop::Point uncoveredCenter(AXReader& reader, const AXReader::Live& live, const std::string& id) {
  Desktop::App owner = reader.owner(live.element);
  requireFront(reader, owner);
  Desktop::Windows& windows = reader.services().windows;
  // What is scrolled out of sight may have a place all the same, where something else lies.
  const bool shows = reader.accessibility().reveal(live.element) == Desktop::Code::ok;
  Desktop::Properties now = reader.accessibility().read(live.element);
  if (now.code == Desktop::Code::noAnswer) {
    throw AXFailure::refused("where " + id + " is", static_cast<int32_t>(now.code));
  }
  if (!shows || !now.frame || now.frame->empty()) throw AXFailure::noFrame(id);
  Desktop::Point point = shownPart(reader.accessibility(), live.element, *now.frame).center();
  if (!canShowAt(windows, owner.pid.value_or(0), point)) throw AXFailure::noFrame(id);
  ScreenOwner(windows, reader.services().apps).checkUncovered(point, owner.pid.value_or(0), id);
  return point;
}

}  // namespace

std::optional<Desktop::Point> click(AXReader& reader, const std::string& id, PlimCore::MouseButton button,
                                    int64_t count) {
  AXReader::Live live = reader.live(id);
  const bool plain = button == PlimCore::MouseButton::left && count == 1;
  if (plain && reader.perform("AXPress", live.element, id)) return std::nullopt;
  return uncoveredCenter(reader, live, id);
}

Desktop::Point center(AXReader& reader, const std::string& id) { return uncoveredCenter(reader, reader.live(id), id); }

bool canPress(AXReader& reader, const Desktop::Element& element) {
  return std::ranges::count(reader.accessibility().actions(element), "AXPress") > 0;
}

namespace {

/// The element with that id, or the one that has the keyboard.
Desktop::Element fieldFor(AXReader& reader, const std::string& id) {
  if (id != PlimCore::ElementID::focused) return reader.live(id, AXReader::Place::any).element;
  Desktop::Element element = reader.focusedElement();
  Desktop::App owner = reader.owner(element);
  ScreenOwner::checkHandsOff(owner.id, owner.name, reader.policy());
  return element;
}

bool awaitFocus(AXReader& reader, const Desktop::App& owner, const Desktop::Element& element) {
  auto application = reader.application(owner);
  return application && Base::within(reader.policy().typeInsertWait, reader.policy().typeKeyPoll,
                                     [&] { return reader.accessibility().focused(*application).value == element; });
}

}  // namespace

std::optional<std::string> focusTypedField(AXReader& reader, const std::string& id, const std::string& value) {
  Desktop::Element element = fieldFor(reader, id);
  Desktop::Accessibility& accessibility = reader.accessibility();
  Desktop::Properties now = accessibility.read(element);
  const bool line = now.role == "AXTextField" || now.role == "AXSecureTextField" || now.role == "AXComboBox";
  const bool fits =
      value.find('\t') == value.npos && (now.role == "AXTextArea" || (line && value.find('\n') == value.npos));
  if (!fits || !now.enabled.value_or(false)) return std::nullopt;
  if (accessibility.canSetValue(element) && !wantsKeys(reader, element, value)) return std::nullopt;
  Desktop::App owner = reader.owner(element);
  requireFront(reader, owner);
  const bool focused = accessibility.setFocused(element) == Desktop::Code::ok && awaitFocus(reader, owner, element);
  return focused ? std::optional(owner.id) : std::nullopt;
}

bool isEmpty(AXReader& reader, const std::string& id) {
  return reader.accessibility().length(fieldFor(reader, id)).value == 0;
}

void setValue(AXReader& reader, const std::string& id, const std::string& value) {
  Desktop::Element element = fieldFor(reader, id);
  Desktop::Accessibility& accessibility = reader.accessibility();
  auto must = [&](Desktop::Code code) {
    if (code != Desktop::Code::ok) throw AXFailure::refused("setting " + id + "'s value", static_cast<int32_t>(code));
  };
  if (!accessibility.canSetValue(element)) {
    must(accessibility.read(element).code);
    throw AXFailure::notSettable(id);
  }
  accessibility.setFocused(element);
  must(accessibility.setValue(element, value));
}

}  // namespace plim_host
