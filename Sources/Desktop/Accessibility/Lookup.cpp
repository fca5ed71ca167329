#include "Desktop/Accessibility/Lookup.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Values.h"
#include "Desktop/Accessibility/Walk.h"

namespace Desktop::Lookup {

namespace {

/// What holds the focused element may call itself focused too.
std::optional<Element> innermostFocused(Conversation& conversation, const Element& window) {
  std::optional<Element> found;
  for (const Tree::Node& node : walk(conversation, {{window, Point()}}, {}).nodes) {
    if (node.properties.focused) found = node.element;
  }
  return found;
}

}  // namespace

std::optional<int32_t> pidOf(Conversation& conversation, const Element& element) {
  if (!element) return std::nullopt;
  const std::string& program = element.program();
  Line& line = conversation.line();
  if (auto known = line.pid(program)) return known;
  conversation.ask(Element("org.freedesktop.DBus", "/org/freedesktop/DBus"),
                   {"org.freedesktop.DBus", "GetConnectionUnixProcessID"}, g_variant_new("(s)", program.c_str()),
                   [&](Code, GVariant* values) {
                     if (auto number = Values::number(values)) line.setPid(program, int32_t(*number));
                   });
  conversation.finish();
  return line.pid(program);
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

Reply<std::vector<Reading>> children(Conversation& conversation, const Element& element) {
  Reply<std::vector<Reading>> reply{Code::gone, {}};
  std::vector<Element> all;
  conversation.ask(element, Bus::getChildren, nullptr, [&](Code code, GVariant* values) {
    reply.code = code;
    all = Values::elements(values);
  });
  conversation.finish();
  reply.value.resize(all.size());
  for (size_t i = 0; i < all.size(); i++) {
    Desktop::read(conversation, all[i], Detail::glance, [&, i](Reading& each) { reply.value[i] = std::move(each); });
  }
  conversation.finish();
  std::erase_if(reply.value, [](const Reading& each) { return !each.shown; });
  return reply;
}

Reply<std::optional<Element>> focusedWindow(Conversation& conversation, const Element& application) {
  auto [code, windows] = children(conversation, application);
  for (const Reading& each : windows) {
    if (each.states.has(ATSPI_STATE_ACTIVE)) return {code, each.element};
  }
  return {code, std::nullopt};
}

Reply<std::optional<Element>> focused(Conversation& conversation, const Element& application) {
  auto [code, window] = focusedWindow(conversation, application);
  if (code != Code::ok) return {code, std::nullopt};
  if (auto last = conversation.line().lastFocused(application.program())) {
    Reading reading = read(conversation, *last, Detail::glance);
    // In a program behind nothing says that it is focused, and this will be when the program comes to the front.
    if (reading.shown && (reading.properties.focused || !window)) return {code, last};
  }
  auto found = window ? innermostFocused(conversation, *window) : std::nullopt;
  if (found) conversation.line().setLastFocused(*found);
  return {code, found};
}

}  // namespace Desktop::Lookup
