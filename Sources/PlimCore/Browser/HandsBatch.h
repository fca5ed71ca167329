#pragma once

#include <cstdint>
#include <vector>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// Commands for the extension in the person's own browser.
struct HandsBatch {
  int64_t seq = 0;                 ///< of the newest one; the extension asks for what comes after it
  std::vector<Base::Data> events;  ///< the oldest first, each a JSON text
  bool operator==(const HandsBatch&) const = default;
};
BASE_JSON(HandsBatch);

}  // namespace PlimCore
