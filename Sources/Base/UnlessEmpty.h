#pragma once

#include <optional>
#include <utility>

namespace Base {

/// The text or list; missing when there is nothing in it.
template <class T>
std::optional<T> unlessEmpty(T value) {
  return value.empty() ? std::nullopt : std::optional(std::move(value));
}

}  // namespace Base
