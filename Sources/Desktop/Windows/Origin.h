#pragma once

#include <cstdint>
#include <optional>

/// What a window tells of why it came up.
namespace Desktop {

/// When the person pressed what led to it, on the monotonic clock; missing where nobody did or its program says
/// nothing.
std::optional<double> askedForAt(uint32_t window);
/// Whether it is one that asks or tells something, and no document.
bool isDialog(uint32_t window);

}  // namespace Desktop
