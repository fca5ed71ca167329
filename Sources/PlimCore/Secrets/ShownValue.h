#pragma once

#include <cstdint>
#include <string>

namespace PlimCore {

/// A value that the person lets agents see from now on. It tells the value again without holding it.
struct ShownValue {
  std::string digest;  ///< 16 hexadecimal digits
  int64_t chars = 0;
  std::string hint;

  bool operator==(const ShownValue&) const = default;
};

}  // namespace PlimCore
