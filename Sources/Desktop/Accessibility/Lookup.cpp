#include "Desktop/Accessibility/Lookup.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include <algorithm>

#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/Accessibility/Walk.h"
#include "Desktop/X11/Connection.h"
#include "Desktop/X11/Properties.h"

namespace Desktop::Lookup {

namespace {

/// What holds the focused element may call itself focused too, and in Qt all that hand the keyboard on to it, as the
/// buttons below an editor do.
std::optional<Element> innermostFocused(Conversation& conversation, const Element& window) {
  std::optional<Element> found;
  bool isText = false;
  for (const Tree::Node& node : walk(conversation, {{window, Ground()}}, {}).nodes) {
    const std::string& role = node.properties.role;
    const bool takesText = role == "AXTextArea" || role == "AXTextField" || role == "AXSecureTextField";
    if (!node.properties.focused || (isText && !takesText)) continue;
    found = node.element;
    isText = takesText;
  }
  return found;
}

/// A spreadsheet says that it has the keyboard itself, and means the cell that is chosen. Office programs count none as
/// selected before there are several, and tell when another is the active one.
void goToCell(Conversation& conversation, std::optional<Element>& focused, Reading& reading, Detail detail) {
  if (reading.role != ATSPI_ROLE_TABLE || !reading.states.has(ATSPI_STATE_MANAGES_DESCENDANTS)) return;
  const auto active = conversation.line().known(focused->program(), &Line::Known::active);
  std::optional<Element> cell;
  if (active && active->first == *focused) {
    cell = active->second;
  } else {
    conversation.ask(*focused, Bus::getSelectedChild, g_variant_new("(i)", 0),
                     [&](Code, GVariant* values) { cell = Values::element(values); });
    conversation.finish();
  }
  Reading its = cell ? read(conversation, *cell, detail) : Reading();
  if (!its.shown || !isSheetCell(its.role, its.states)) return;
  its.properties.focused = true;
  focused = std::move(cell);
  reading = std::move(its);
}

}  // namespace

std::optional<int32_t> pidOf(Conversation& conversation, const Element& element) {
  if (!element) return std::nullopt;
  const std::string& program = element.program();
  Line& line = conversation.line();
  if (auto known = line.known(program, &Line::Known::pid)) return known;
  conversation.ask(Element("org.freedesktop.DBus", "/org/freedesktop/DBus"),
                   {"org.freedesktop.DBus", "GetConnectionUnixProcessID"}, g_variant_new("(s)", program.c_str()),
                   [&](Code, GVariant* values) {
                     if (auto number = Values::number(values)) line.know(program, &Line::Known::pid, int32_t(*number));
                   });
  conversation.finish();
  return line.known(program, &Line::Known::pid);
}

std::optional<Element> application(Conversation& conversation, int32_t pid) {
  std::vector<Element> all;
  conversation.ask(Element("org.a11y.atspi.Registry", rootPath), Bus::getChildren, nullptr,
                   [&](Code, GVariant* values) { all = Values::elements(values); });
  conversation.finish();
  for (const Element& each : all) {
    if (pidOf(conversation, each) == pid) return each;
  }
  return std::nullopt;
}

Reading read(Conversation& conversation, const Element& element, Detail detail) {
  Reading result;
  result.properties.code = Code::gone;
  if (!element) return result;
  Desktop::read(conversation, element, detail, [&](Reading& reading) { result = std::move(reading); });
  conversation.finish();
  return result;
}

Reply<std::optional<Element>> parent(Conversation& conversation, const Element& element) {
  Reply<std::optional<Element>> reply{Code::gone, std::nullopt};
  conversation.get(element, Bus::parent, [&](Code code, GVariant* values) {
    reply.code = code;
    reply.value = Values::element(values);
  });
  conversation.finish();
  return reply;
}

Reply<std::vector<Reading>> children(Conversation& conversation, const Element& element, Detail detail) {
  Reply<std::vector<Reading>> reply{Code::gone, {}};
  conversation.ask(element, Bus::getChildren, nullptr, [&](Code code, GVariant* values) {
    reply.code = code;
    std::vector<Element> all = Values::elements(values);
    reply.value.resize(all.size());
    for (size_t i = 0; i < all.size(); i++) {
      Desktop::read(conversation, all[i], detail, [&reply, i](Reading& each) { reply.value[i] = std::move(each); });
    }
  });
  conversation.finish();
  std::erase_if(reply.value, [](const Reading& each) { return !each.shown; });
  return reply;
}

namespace {

/// The title of the window with the keyboard, as the window manager has it.
std::optional<std::string> titleWithKeyboard() {
  const auto x = X11::Connection::open();
  const auto window = x ? X11::Property(*x, x->root(), "_NET_ACTIVE_WINDOW").number() : std::nullopt;
  return window && *window ? X11::Property(*x, *window, "_NET_WM_NAME").bytes() : std::nullopt;
}

std::string nameOf(Conversation& conversation, const Element& element) {
  std::string name;
  conversation.get(element, Bus::name, [&](Code, GVariant* values) { name = Values::text(values); });
  conversation.finish();
  return name;
}

/// Of a dialog that a program has another toolkit make, neither tells. Only what has the keyboard leads to them, and
/// that may go while they show, as the rows of a folder that was left.
std::optional<Element> unlistedDialog(Conversation& conversation, const Element& application,
                                      const std::vector<Reading>& listed) {
  constexpr int mostLevels = 50;
  if (!habitsOf(conversation, application).listsOtherWindows) return std::nullopt;
  const std::optional<std::string> title = titleWithKeyboard();
  auto hasTitle = [&](const Reading& each) { return nameOf(conversation, each.element) == *title; };
  if (!title || std::ranges::any_of(listed, hasTitle)) return std::nullopt;
  Line& line = conversation.line();
  std::optional<Element> element = line.known(application.program(), &Line::Known::focused);
  for (int i = 0; i < mostLevels && element; i++) {
    const uint32_t role = read(conversation, *element, Detail::glance).role;
    // What a chooser holds calls itself one too.
    const bool mayBe = role == ATSPI_ROLE_FILE_CHOOSER || role == ATSPI_ROLE_DIALOG;
    if (mayBe && nameOf(conversation, *element) == *title) {
      line.know(application.program(), &Line::Known::unlisted, element);
      return element;
    }
    if (role == ATSPI_ROLE_APPLICATION || role == ATSPI_ROLE_FRAME) break;
    element = parent(conversation, *element).value;
  }
  const std::optional<Element> known = line.known(application.program(), &Line::Known::unlisted);
  return known && nameOf(conversation, *known) == *title ? known : std::nullopt;
}

/// Which of a program's windows has the keyboard.
std::vector<Reading>::iterator activeOf(Conversation& conversation, std::vector<Reading>& windows) {
  const auto active =
      std::ranges::find_if(windows, [](const Reading& each) { return each.states.has(ATSPI_STATE_ACTIVE); });
  if (windows.empty()) return active;
  const Habits& habits = habitsOf(conversation, windows.front().element);
  const bool isUnsure =
      (habits.mayTellNoActive && active == windows.end()) || (habits.activeBehindDialogs && windows.size() > 1);
  const std::optional<std::string> title = isUnsure ? titleWithKeyboard() : std::nullopt;
  if (!title) return active;
  const auto named =
      std::ranges::find_if(windows, [&](const Reading& each) { return nameOf(conversation, each.element) == *title; });
  return named == windows.end() ? active : named;
}

}  // namespace

Reply<std::vector<Reading>> windows(Conversation& conversation, const Element& application, Detail detail) {
  Reply<std::vector<Reading>> all = children(conversation, application, detail);
  if (const auto dialog = unlistedDialog(conversation, application, all.value)) {
    all.value.push_back(read(conversation, *dialog, detail));
  }
  return all;
}

Reply<std::optional<Element>> focusedWindow(Conversation& conversation, const Element& application) {
  auto [code, windows] = Lookup::windows(conversation, application);
  const auto active = activeOf(conversation, windows);
  return {code, active == windows.end() ? std::nullopt : std::optional(active->element)};
}

namespace {

/// Whether an element lies in another window than the one with the keyboard, or in a list without it. Office programs
/// go on calling the text of a window behind focused. Lists of choices have windows of their own, and do not count.
bool isBehind(Conversation& conversation, const Reading& reading, const std::vector<Reading>& windows,
              const Element& active) {
  constexpr int mostLevels = 50;
  const std::string& role = reading.properties.role;
  const bool mayBeClosed =
      (role == "AXRow" || role == "AXCell") && habitsOf(conversation, reading.element).focusesClosedRows;
  if (windows.size() < 2 && !mayBeClosed) return false;
  Element element = reading.element;
  const auto list = mayBeClosed ? parent(conversation, element).value : std::nullopt;
  if (list && !read(conversation, *list, Detail::glance).properties.focused) return true;
  for (int i = 0; i < mostLevels; i++) {
    const auto its = std::ranges::find(windows, element, &Reading::element);
    if (its != windows.end()) return its->element != active && its->role != ATSPI_ROLE_WINDOW;
    auto above = parent(conversation, element).value;
    if (!above || above->path() == rootPath) return mayBeClosed;
    element = *std::move(above);
  }
  return false;
}

}  // namespace

Focus focus(Conversation& conversation, const Element& application, Detail detail) {
  Reading last;
  auto known = conversation.line().known(application.program(), &Line::Known::focused);
  if (known) Desktop::read(conversation, *known, detail, [&](Reading& each) { last = std::move(each); });
  auto [code, windows] = Lookup::windows(conversation, application, detail);
  Focus focus{.code = code, .windows = windows.size()};
  if (code != Code::ok) return focus;
  if (const auto active = activeOf(conversation, windows); active != windows.end()) {
    focus.window = {active->element, std::move(active->properties)};
  }
  // Another one may have got the keyboard meanwhile, or the program has ended; looking through the whole window takes
  // long.
  if (auto newer = conversation.line().known(application.program(), &Line::Known::focused); newer != known) {
    known = newer;
    last = known ? read(conversation, *known, detail) : Reading();
  }
  if (last.shown && focus.window && isBehind(conversation, last, windows, focus.window->element)) last.shown = false;
  if (last.shown) goToCell(conversation, known, last, detail);
  // In a program behind nothing says that it is focused, and this will be when the program comes to the front.
  if (last.shown && (last.properties.focused || !focus.window)) {
    focus.element = {*known, std::move(last.properties)};
  } else if (auto found = focus.window ? innermostFocused(conversation, focus.window->element) : std::nullopt) {
    conversation.line().know(found->program(), &Line::Known::focused, found);
    focus.element = {*found, read(conversation, *found, detail).properties};
  }
  return focus;
}

Reply<std::optional<Element>> focused(Conversation& conversation, const Element& application) {
  Focus found = focus(conversation, application, Detail::glance);
  return {found.code, found.element ? std::optional(found.element->element) : std::nullopt};
}

}  // namespace Desktop::Lookup
