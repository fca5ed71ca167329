#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Outline/AXFocus.h"

namespace PlimCore {

/// What is seen just before or just after an action.
struct Glance {
  AXFocus focus;
  std::optional<AXNode> target;   ///< the element that the action aims at, read afresh
  std::optional<int64_t> window;  ///< a digest of the focused window's controls
  bool behind = false;            ///< the target lies in another window than the focused one
  bool answered = true;           ///< false when the application did not tell all of this in time

  bool operator==(const Glance&) const = default;
};

/// Tells an agent when its click or key seems to have changed nothing, so that it looks before it repeats it.
namespace ActionCheck {

/// Only clicks and a few plain keys are checked.
bool applies(const Action& action);
/// The note for the agent; missing when something changed, or when that cannot be told.
std::optional<std::string> unchanged(const Action& action, const Glance& before, const Glance& after);
/// The two agree in everything that the check reads.
bool same(const Glance& a, const Glance& b);
/// The element is selected or on already.
bool alreadyOn(const AXNode& node);

}  // namespace ActionCheck

}  // namespace PlimCore
