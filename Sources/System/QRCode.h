#pragma once

#include <string>
#include <vector>

namespace System {

/// A QR code that survives the loss of 15 percent of its area.
struct QRCode {
  int side = 0;            ///< in modules, without the light border that readers need around it
  std::vector<bool> dark;  ///< row by row

  /// Throws std::runtime_error for a text that is too long.
  static QRCode of(const std::string& text);
};

}  // namespace System
