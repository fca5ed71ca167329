#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Desktop {

/// What programs mark a secret with, so that clipboard histories leave it out.
inline constexpr const char* secretMark = "x-kde-passwordManagerHint";

/// A copy as its program gives it when asked for one kind.
struct CopyForm {
  std::string kind, type;
  uint8_t unit = 8;                                                      ///< bits
  std::shared_ptr<std::string> bytes = std::make_shared<std::string>();  ///< several kinds may have the same
};
/// All kinds in which the selection of that name can be had. None when its program does not give them, or not in time.
std::vector<CopyForm> readForms(std::string_view selection);

/// Asks the program that holds the selection of that name for its text. Missing when there is none, when it is marked
/// as a secret, or no answer comes for some seconds.
std::optional<std::string> readClipboard(std::string_view selection);

}  // namespace Desktop
