#pragma once

#include <bit>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

/// Numbers as bytes, the highest first, as protocols and picture files write them.
namespace Base {

template <std::unsigned_integral T>
void append(std::string& bytes, T number) {
  for (size_t shift = sizeof(T) * 8; shift > 0; shift -= 8) bytes += static_cast<char>(number >> (shift - 8));
}

inline void append(std::string& bytes, float number) { append(bytes, std::bit_cast<uint32_t>(number)); }

/// Cuts the number off the front; there must be enough bytes.
template <class T>
T take(std::string_view& bytes) {
  if constexpr (std::is_same_v<T, float>) {
    return std::bit_cast<float>(take<uint32_t>(bytes));
  } else {
    T number = 0;
    for (char byte : bytes.substr(0, sizeof(T))) number = static_cast<T>(number << 8 | static_cast<uint8_t>(byte));
    bytes.remove_prefix(sizeof(T));
    return number;
  }
}

}  // namespace Base
