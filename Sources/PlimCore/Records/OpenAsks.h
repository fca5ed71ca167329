#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct CorePolicy;

/// A question to the person that a restart of the host would forget.
struct OpenAsk {
  std::string id;
  double opened = 0;  ///< since 1970

  bool operator==(const OpenAsk&) const = default;
};
BASE_JSON(OpenAsk);

namespace OpenAsks {
/// Why a restart has to wait, as the text to print; missing when it may go ahead.
std::optional<std::string> restartWaits(std::vector<OpenAsk> asks, double now, const CorePolicy& policy);
}  // namespace OpenAsks

}  // namespace PlimCore
