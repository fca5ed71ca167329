#pragma once

#include <cstdint>
#include <string_view>

namespace Base {

/// FNV-1a of 64 bits: quick, the same everywhere, and no protection against anybody. It goes on from `hash`.
constexpr uint64_t hash(std::string_view text, uint64_t hash = 0xcbf29ce484222325) {
  for (char byte : text) hash = (hash ^ static_cast<uint8_t>(byte)) * 0x100000001b3;
  return hash;
}

}  // namespace Base
