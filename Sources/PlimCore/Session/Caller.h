#pragma once

#include <optional>
#include <string>

#include "Base/Threads/Bound.h"

/// On whose behalf the running call works, for layers that nobody hands it to.
namespace PlimCore {

/// An agent's conversation as it names it.
struct AgentSession {
  std::string conv;
  std::string phone;

  /// Only both make a session.
  static std::optional<AgentSession> of(std::optional<std::string> conv, std::optional<std::string> phone);
  bool operator==(const AgentSession&) const = default;

  static const Base::Bound<AgentSession> current;
};

/// The calling agent's name.
namespace CallerName {
extern const Base::Bound<std::string> current;
}

}  // namespace PlimCore
