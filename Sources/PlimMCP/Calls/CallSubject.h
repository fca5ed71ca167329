#pragma once

#include <optional>
#include <string>

#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// What is known about a call before it runs.
struct CallSubject {
  std::optional<std::string> about = {};  ///< its most telling arguments, on one line
  std::optional<std::string> shell = {};  ///< the command of a shell call
  std::optional<std::string> app = {};
  std::optional<std::string> site = {};
  std::optional<std::string> summary = {};  ///< the agent's account of it, as cards show it

  static CallSubject of(const CoreRunner& runner, const Call& call);
  bool operator==(const CallSubject&) const = default;
};

}  // namespace PlimMCP
