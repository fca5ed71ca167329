#include "Desktop/X11/Properties.h"

#include <cstring>

namespace Desktop::X11 {

Property::Property(Connection& connection, xcb_window_t window, std::string_view name)
    : connection_(&connection),
      cookie_(
          xcb_get_property(connection, false, window, connection.atom(name), XCB_GET_PROPERTY_TYPE_ANY, 0, 1 << 20)) {}

Property::~Property() {
  if (cookie_.sequence) xcb_discard_reply(*connection_, cookie_.sequence);
}

Owned<xcb_get_property_reply_t> Property::take() {
  return X11_TAKE(*connection_, get_property, std::exchange(cookie_, {}));
}

std::vector<uint32_t> Property::numbers() {
  auto answer = take();
  if (!answer || answer->format != 32) return {};
  std::vector<uint32_t> numbers(answer->value_len);
  if (!numbers.empty()) std::memcpy(numbers.data(), xcb_get_property_value(answer.get()), numbers.size() * 4);
  return numbers;
}

std::optional<uint32_t> Property::number() {
  std::vector<uint32_t> all = numbers();
  return all.empty() ? std::nullopt : std::optional(all.front());
}

std::optional<std::string> Property::bytes() {
  auto answer = take();
  if (!answer || answer->type == XCB_ATOM_NONE) return std::nullopt;
  return std::string(static_cast<const char*>(xcb_get_property_value(answer.get())),
                     xcb_get_property_value_length(answer.get()));
}

}  // namespace Desktop::X11
