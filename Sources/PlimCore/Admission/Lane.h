#pragma once

#include <compare>
#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Shared/Errors.h"

namespace PlimCore {

/// What one agent does in a lane comes one after the other; different lanes go on side by side.
struct AgentLane {
  enum class Kind {
    tab,    ///< one tab of the agent browser
    own,    ///< one agent's work that touches neither the screen nor a known tab
    screen  ///< shared by all agents
  };

  Kind kind = Kind::screen;
  std::string name;  ///< the tab, or the holder

  static AgentLane tab(std::string id) { return {Kind::tab, std::move(id)}; }
  static AgentLane own(const std::optional<std::string>& holder) { return {Kind::own, holder.value_or("")}; }
  static AgentLane screen() { return {}; }

  /// `tab` is the one that the call names; `holder` stands for the agent.
  static AgentLane of(const Action& action, const std::optional<std::string>& inApp,
                      const std::optional<std::string>& tab, const std::optional<std::string>& holder);

  std::string description() const;
  std::string shortText() const;

  auto operator<=>(const AgentLane&) const = default;
};

/// The lane stayed busy for longer than the call could wait; nothing was sent.
struct LaneBusy : AgentError {
  /// What runs in the lane: an action's name, and since how many seconds.
  struct Running {
    std::string action;
    double seconds = 0;
  };
  LaneBusy(AgentLane lane, std::optional<Running> running, double waited);

  AgentLane lane;
  std::optional<Running> running;
  double waited;  ///< seconds
};

}  // namespace PlimCore
