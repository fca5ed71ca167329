#pragma once

#include <cstdint>

#include "PlimCore/Shared/Errors.h"

namespace PlimCore {

/// An application or a window was asked to close and stays, mostly to ask something first.
struct StillOpen : AgentError {
  StillOpen(const std::string& message, std::string app, std::optional<uint32_t> window)
      : AgentError(message), app(std::move(app)), window(window) {}
  std::string app;
  std::optional<uint32_t> window;  ///< in which it asks, as far as that is known
};

}  // namespace PlimCore
