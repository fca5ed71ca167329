#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// A value that the person lets agents see from now on. It tells the value again without holding it.
struct ShownValue {
  std::string digest;  ///< 16 hexadecimal digits
  int64_t chars = 0;
  std::string hint;  ///< its two ends, by which the person knows it

  static ShownValue of(std::string_view value);
  bool operator==(const ShownValue&) const = default;
};
BASE_JSON(ShownValue);

}  // namespace PlimCore
