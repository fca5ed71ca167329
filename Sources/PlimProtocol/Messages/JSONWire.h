#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"

/// The JSON of the device link: sorted keys, no white space, "/" as "\/", dates as seconds since 2001, bytes as Base64,
/// empty optionals left out.
namespace PlimProtocol::JSONWire {

/// "{}" when the value holds a number that JSON has no form for.
std::string text(const Base::JSON& json);

template <class T>
std::string encode(const T& value) {
  return text(Base::toJSON(value));
}

/// Nothing when the bytes are no such record; its reader then drops the message.
template <class T>
std::optional<T> decode(std::string_view bytes) {
  try {
    return Base::fromJSON<T>(Base::JSON::parse(bytes));
  } catch (const Base::JSONError&) {
    return std::nullopt;
  }
}

}  // namespace PlimProtocol::JSONWire

namespace PlimProtocol {

/// For fields that are true or left out, never false.
constexpr std::optional<bool> onlyTrue(bool value) { return value ? std::optional(true) : std::nullopt; }

}  // namespace PlimProtocol
