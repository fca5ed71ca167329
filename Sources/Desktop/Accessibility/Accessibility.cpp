#include "Desktop/Accessibility/Accessibility.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>
#include <unistd.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "Desktop/Accessibility/Clicks.h"
#include "Desktop/Accessibility/Fields.h"
#include "Desktop/Accessibility/Hands.h"
#include "Desktop/Accessibility/Menus.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Places.h"
#include "Desktop/Accessibility/Reading.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/Accessibility/Walk.h"

namespace Desktop {

namespace {

constexpr int mostParents = 64;

/// What an action of the system is called by programs, the first that an element has.
constexpr std::string_view pressNames[] = {"click", "press", "jump", "toggle", "check", "select", "open", "activate"};

class BusAccessibility : public Accessibility {
 public:
  BusAccessibility(double timeout, Windows& windows) : lines_(timeout), windows_(windows) {}

  bool trusted() override { return lines_.get() != nullptr; }

  std::optional<Element> application(int32_t pid) override {
    if (pid == getpid()) return std::nullopt;
    return with<std::optional<Element>>(std::nullopt, [&](Conversation& talk) -> std::optional<Element> {
      std::vector<Element> all;
      talk.ask(Element("org.a11y.atspi.Registry", rootPath), Bus::getChildren, nullptr,
               [&](Code, GVariant* values) { all = Values::elements(values); });
      talk.finish();
      for (const Element& each : all) {
        if (pidOf(talk, each) == pid) return each;
      }
      return std::nullopt;
    });
  }

  std::optional<int32_t> pid(const Element& element) override {
    return with<std::optional<int32_t>>(std::nullopt, [&](Conversation& talk) { return pidOf(talk, element); });
  }

  Reply<std::vector<Element>> windows(const Element& application) override { return children(application); }

  Reply<std::optional<Element>> focusedWindow(const Element& application) override {
    return with<Reply<std::optional<Element>>>({Code::gone, std::nullopt}, [&](Conversation& talk) {
      Reply<std::optional<Element>> reply;
      auto [code, windows] = childrenOf(talk, application);
      reply.code = code;
      for (const Reading& each : windows) {
        if (each.states.has(ATSPI_STATE_ACTIVE) && !reply.value) reply.value = each.element;
      }
      return reply;
    });
  }

  Reply<std::optional<Element>> focused(const Element& application) override {
    Reply<std::optional<Element>> reply = focusedWindow(application);
    auto line = lines_.get();
    if (!line || reply.code != Code::ok) return {reply.code, std::nullopt};
    if (auto last = line->lastFocused(application.program())) {
      Conversation talk(line);
      Reading reading = readOne(talk, *last, Detail::glance);
      // In a program behind no element says that it is focused, and this one will be when the program comes to the
      // front.
      if (reading.shown && (reading.properties.focused || !reply.value)) return {Code::ok, *last};
    }
    return reply.value ? innermostFocused(*reply.value) : reply;
  }

  Reply<std::optional<Element>> menuBar(const Element& application) override {
    auto active = focusedWindow(application);
    auto [code, all] = windows(application);
    if (code != Code::ok) return {code, std::nullopt};
    if (active.value) all.insert(all.begin(), *active.value);
    return with<Reply<std::optional<Element>>>({Code::gone, std::nullopt}, [&](Conversation& talk) {
      Reply<std::optional<Element>> reply{Code::noAttribute, std::nullopt};
      for (const Element& each : all) {
        if (auto bar = menuBarIn(talk, each)) return Reply<std::optional<Element>>{Code::ok, bar};
      }
      return reply;
    });
  }

  std::optional<uint32_t> windowNumber(const Element& window) override {
    return with<std::optional<uint32_t>>(std::nullopt, [&](Conversation& talk) -> std::optional<uint32_t> {
      Reading reading = readOne(talk, window, Detail::full);
      auto pid = pidOf(talk, window);
      if (reading.properties.code != Code::ok || !pid) return std::nullopt;
      auto found = windowOf(windows_, *pid, toolkitOf(talk, window), reading.properties);
      return found ? std::optional(found->number) : std::nullopt;
    });
  }

  std::vector<Properties> read(const std::vector<Element>& elements) override {
    std::vector<Properties> all(elements.size(), Properties{.code = Code::gone});
    auto line = lines_.get();
    if (!line) return all;
    Conversation talk(line);
    for (size_t i = 0; i < elements.size(); i++) {
      if (!elements[i]) continue;
      Desktop::read(talk, elements[i], Detail::full,
                    [&all, i](Reading& reading) { all[i] = std::move(reading.properties); });
    }
    talk.finish();
    for (size_t i = 0; i < elements.size(); i++) {
      if (all[i].frame) all[i].frame = moved(*all[i].frame, originOfElement(talk, elements[i]));
    }
    return all;
  }

  Tree walk(const std::vector<Element>& from, const Walk& limits) override {
    auto line = lines_.get();
    if (!line) return {};
    Conversation talk(line);
    std::vector<Root> roots;
    for (const Element& each : from) roots.push_back({each, originOfElement(talk, each)});
    return Desktop::walk(talk, roots, limits);
  }

  Reply<std::vector<Element>> children(const Element& element) override {
    return with<Reply<std::vector<Element>>>({Code::gone, {}}, [&](Conversation& talk) {
      auto [code, readings] = childrenOf(talk, element);
      Reply<std::vector<Element>> reply{code, {}};
      for (const Reading& each : readings) reply.value.push_back(each.element);
      return reply;
    });
  }

  Reply<std::optional<Element>> parent(const Element& element) override {
    return with<Reply<std::optional<Element>>>({Code::gone, std::nullopt},
                                               [&](Conversation& talk) { return parentOf(talk, element); });
  }

  Reply<std::optional<Element>> at(const Element& application, Point point) override;
  Reply<std::string> pageAddress(const Element& area) override;

  Reply<std::vector<MenuItem>> menuItems(const Element& menu) override {
    return with<Reply<std::vector<MenuItem>>>({Code::gone, {}},
                                              [&](Conversation& talk) { return Desktop::menuItems(talk, menu); });
  }

  std::vector<std::string> actions(const Element& element) override;
  Code perform(const Element& element, std::string_view action) override;

  Code setFocused(const Element& element) override {
    return with(Code::gone, [&](Conversation& talk) { return Hands(talk, element).act(Bus::grabFocus, nullptr); });
  }

  bool canSetValue(const Element& element) override {
    return with(false, [&](Conversation& talk) { return Fields::editable(talk, element); });
  }
  Code setValue(const Element& element, std::string_view text) override {
    return with(Code::gone, [&](Conversation& talk) { return Fields::setValue(talk, element, text); });
  }
  bool canInsert(const Element& element) override { return canSetValue(element); }
  Code insert(const Element& element, std::string_view text) override {
    return with(Code::gone, [&](Conversation& talk) { return Fields::insert(talk, element, text); });
  }
  Reply<std::optional<TextRange>> selection(const Element& element) override {
    return with<Reply<std::optional<TextRange>>>({Code::gone, std::nullopt},
                                                 [&](Conversation& talk) { return Fields::selection(talk, element); });
  }
  Code select(const Element& element, TextRange range) override {
    return with(Code::gone, [&](Conversation& talk) { return Fields::select(talk, element, range); });
  }
  Reply<std::optional<int64_t>> length(const Element& element) override {
    return with<Reply<std::optional<int64_t>>>({Code::gone, std::nullopt},
                                               [&](Conversation& talk) { return Fields::length(talk, element); });
  }
  Reply<std::optional<Rectangle>> bounds(const Element& element, TextRange range) override {
    return with<Reply<std::optional<Rectangle>>>({Code::gone, std::nullopt}, [&](Conversation& talk) {
      auto reply = Fields::bounds(talk, element, range);
      if (reply.value) reply.value = moved(*reply.value, originOfElement(talk, element));
      return reply;
    });
  }

  Code exposeWeb(int32_t pid) override {
    // The service is switched on with the line; the browser builds its tree once somebody reads it.
    auto root = application(pid);
    if (!root) return trusted() ? Code::noAttribute : Code::gone;
    return walk({*root}, {.levels = 12, .elements = 200}).nodes.empty() ? Code::noAnswer : Code::ok;
  }

  Reply<std::vector<Element>> searchPage(const Element&, std::string_view, size_t) override {
    return {Code::noAttribute, {}};
  }

 private:
  /// Runs a piece of work with a conversation, or gives `without` where there is no bus.
  template <class T, class Work>
  T with(T without, Work&& work) {
    auto line = lines_.get();
    if (!line) return without;
    Conversation talk(line);
    return work(talk);
  }

  static Rectangle moved(Rectangle frame, Point by) {
    return {frame.x + by.x, frame.y + by.y, frame.width, frame.height};
  }

  static Reading readOne(Conversation& talk, const Element& element, Detail detail) {
    Reading result;
    result.properties.code = Code::gone;
    if (!element) return result;
    Desktop::read(talk, element, detail, [&](Reading& reading) { result = std::move(reading); });
    talk.finish();
    return result;
  }

  /// The children that are shown, with their states.
  static Reply<std::vector<Reading>> childrenOf(Conversation& talk, const Element& element) {
    Reply<std::vector<Reading>> reply{Code::gone, {}};
    if (!element) return reply;
    std::vector<Element> all;
    talk.ask(element, Bus::getChildren, nullptr, [&](Code code, GVariant* values) {
      reply.code = code;
      all = Values::elements(values);
    });
    talk.finish();
    std::vector<Reading> readings(all.size());
    for (size_t i = 0; i < all.size(); i++) {
      Desktop::read(talk, all[i], Detail::glance, [&readings, i](Reading& each) { readings[i] = std::move(each); });
    }
    talk.finish();
    for (Reading& each : readings) {
      if (each.shown) reply.value.push_back(std::move(each));
    }
    return reply;
  }

  static Reply<std::optional<Element>> parentOf(Conversation& talk, const Element& element) {
    Reply<std::optional<Element>> reply{Code::gone, std::nullopt};
    if (!element) return reply;
    talk.get(element, Bus::parent, [&](Code code, GVariant* values) {
      reply.code = code;
      reply.value = Values::element(values);
    });
    talk.finish();
    return reply;
  }

  static std::optional<int32_t> pidOf(Conversation& talk, const Element& element) {
    if (!element) return std::nullopt;
    Line& line = talk.line();
    if (auto known = line.pid(element.program())) return known;
    talk.ask(Element("org.freedesktop.DBus", "/org/freedesktop/DBus"),
             {"org.freedesktop.DBus", "GetConnectionUnixProcessID"}, g_variant_new("(s)", element.program().c_str()),
             [&](Code, GVariant* values) {
               if (auto number = Values::number(values)) line.setPid(element.program(), int32_t(*number));
             });
    talk.finish();
    return line.pid(element.program());
  }

  /// Only GTK 4 counts from its window, which is then looked for upwards.
  Point originOfElement(Conversation& talk, const Element& element) {
    if (!element || toolkitOf(talk, element) != Toolkit::gtk4) return {};
    Element window = element;
    for (int i = 0; i < mostParents; i++) {
      auto above = parentOf(talk, window).value;
      if (!above || above->path() == rootPath) break;
      window = *above;
    }
    auto pid = pidOf(talk, element);
    return pid ? originOf(windows_, *pid, Toolkit::gtk4, readOne(talk, window, Detail::full).properties) : Point();
  }

  Reply<std::optional<Element>> innermostFocused(const Element& window) {
    Reply<std::optional<Element>> reply;
    // What holds the focused element may call itself focused too.
    for (const Tree::Node& node : walk({window}, {}).nodes) {
      if (node.properties.focused) reply.value = node.element;
    }
    return reply;
  }

  static Element asked(Conversation& talk, Element element, Point point);
  static Element innermost(Conversation& talk, const Element& element, Point origin, Point point);

  /// The position of the action among the element's own; missing when it has none that fits.
  std::optional<int> actionNumber(Conversation& talk, const Element& element, std::string_view action);
  static std::vector<std::string> actionNames(Conversation& talk, const Element& element);

  Lines lines_;
  Windows& windows_;
};

Reply<std::optional<Element>> BusAccessibility::at(const Element& application, Point point) {
  return with<Reply<std::optional<Element>>>({Code::gone, std::nullopt}, [&](Conversation& talk) {
    Reply<std::optional<Element>> reply;
    auto [code, windows] = childrenOf(talk, application);
    reply.code = code;
    for (const Reading& each : windows) {
      Point origin = originOfElement(talk, each.element);
      Rectangle frame = moved(readOne(talk, each.element, Detail::full).properties.frame.value_or(Rectangle{}), origin);
      if (!frame.contains(point)) continue;
      reply.value = innermost(talk, asked(talk, each.element, {point.x - origin.x, point.y - origin.y}), origin, point);
      break;
    }
    return reply;
  });
}

/// What the program says lies there. Each element answers with what lies directly in it.
Element BusAccessibility::asked(Conversation& talk, Element element, Point point) {
  for (int depth = 0; depth < mostParents; depth++) {
    std::optional<Element> next;
    talk.ask(element, Bus::getAccessibleAtPoint,
             g_variant_new("(iiu)", int(point.x), int(point.y), ATSPI_COORD_TYPE_SCREEN),
             [&](Code, GVariant* values) { next = Values::element(values); });
    talk.finish();
    if (!next || *next == element) break;
    element = *next;
  }
  return element;
}

/// Some elements do not know what lies in them, so their contents are looked through as well.
Element BusAccessibility::innermost(Conversation& talk, const Element& element, Point origin, Point point) {
  // Qt puts an element for the visible part into a text area.
  auto above = parentOf(talk, element).value;
  if (above && isField(readOne(talk, *above, Detail::glance).properties.role)) return *above;
  Element found = element;
  size_t field = 0;  // the level of the field that the found element is; what lies in it is part of it
  for (const Tree::Node& node :
       Desktop::walk(talk, {{element, origin}}, {.meeting = Rectangle{point.x, point.y, 1, 1}}).nodes) {
    if (field && node.level > field) continue;
    if (!node.properties.frame) continue;
    found = node.element;
    field = isField(node.properties.role) ? node.level : 0;
  }
  return found;
}

Reply<std::string> BusAccessibility::pageAddress(const Element& area) {
  return with<Reply<std::string>>({Code::gone, ""}, [&](Conversation& talk) {
    Reply<std::string> reply;
    for (const char* name : {"URI", "DocURL"}) {
      talk.ask(area, Bus::getAttributeValue, g_variant_new("(s)", name), [&](Code code, GVariant* values) {
        reply.code = code;
        if (reply.value.empty()) reply.value = Values::text(values);
      });
      talk.finish();
      if (!reply.value.empty()) break;
    }
    return reply;
  });
}

std::vector<std::string> BusAccessibility::actionNames(Conversation& talk, const Element& element) {
  std::vector<std::string> names;
  if (!element) return names;
  talk.ask(element, Bus::getActions, nullptr, [&](Code, GVariant* values) { names = Values::firstTexts(values); });
  talk.finish();
  // Chromium leaves the names out of its list.
  for (size_t i = 0; i < names.size(); i++) {
    if (!names[i].empty()) continue;
    talk.ask(element, Bus::getActionName, g_variant_new("(i)", int(i)),
             [&names, i](Code, GVariant* values) { names[i] = Values::text(values); });
  }
  talk.finish();
  return names;
}

std::optional<int> BusAccessibility::actionNumber(Conversation& talk, const Element& element, std::string_view action) {
  std::vector<std::string> names = actionNames(talk, element);
  for (std::string& each : names) each = Base::lower(each);
  auto number = [&](std::string_view name) -> std::optional<int> {
    auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? std::nullopt : std::optional(int(found - names.begin()));
  };
  std::string role = readOne(talk, element, Detail::glance).properties.role;
  bool field = isField(role);
  if (action == "AXConfirm") return field ? number("activate") : std::nullopt;
  if (action != "AXPress") return std::nullopt;
  for (std::string_view each : pressNames) {
    if (field && each == "activate") continue;
    if (auto found = number(each)) return found;
  }
  return std::nullopt;
}

std::vector<std::string> BusAccessibility::actions(const Element& element) {
  return with<std::vector<std::string>>({}, [&](Conversation& talk) {
    std::vector<std::string> all;
    for (const char* each : {"AXPress", "AXConfirm"}) {
      if (actionNumber(talk, element, each)) all.emplace_back(each);
    }
    return all;
  });
}

Code BusAccessibility::perform(const Element& element, std::string_view action) {
  return with(Code::gone, [&](Conversation& talk) {
    Reading reading = readOne(talk, element, Detail::glance);
    if (reading.properties.code != Code::ok) return reading.properties.code;
    // Programs answer that they pressed what is switched off.
    if (!reading.properties.enabled.value_or(true)) return Code::notTaken;
    auto number = actionNumber(talk, element, action);
    if (!number) return Code::noAction;
    Code code = Hands(talk, element).act(Bus::doAction, g_variant_new("(i)", *number));
    if (code == Code::ok && reading.properties.role == "AXButton") awaitClick(talk, element);
    return code;
  });
}

}  // namespace

const std::string& Properties::label() const {
  if (!title.empty()) return title;
  return description.empty() ? placeholder : description;
}

Properties Accessibility::read(const Element& element) { return read(std::vector{element}).front(); }

std::unique_ptr<Accessibility> makeAccessibility(double timeout, Windows& windows) {
  return std::make_unique<BusAccessibility>(timeout, windows);
}

}  // namespace Desktop
