#include "PlimHost/Input/DesktopShortcuts.h"

#include <algorithm>
#include <array>
#include <span>

namespace plim_host::DesktopShortcuts {
namespace {

constexpr uint16_t unbound = 65535;
constexpr uint64_t modifierBits = 0xFF0000;

/// What the system uses for a shortcut that its table does not list.
constexpr std::array<Desktop::HotKey, 10> standard = {{{32, true, 126, 0x840000},
                                                       {33, true, 125, 0x840000},
                                                       {36, true, 103, 0x800000},
                                                       {79, true, 123, 0x840000},
                                                       {81, true, 124, 0x840000},
                                                       {108, true, 160, 0x800000},
                                                       {110, true, 160, 0x900000},
                                                       {115, true, 160, 0x840000},
                                                       {160, false, unbound, 0},
                                                       {173, true, 131, 0x800000}}};

/// The numbers of an action's shortcuts, the one to prefer first.
std::vector<int> preferred(PlimCore::DesktopAction action) {
  switch (action) {
    case PlimCore::DesktopAction::missionControl:
      return {108, 32};
    case PlimCore::DesktopAction::appExpose:
      return {115, 33};
    case PlimCore::DesktopAction::nextSpace:
      return {81};
    case PlimCore::DesktopAction::previousSpace:
      return {79};
    case PlimCore::DesktopAction::apps:
      return {173, 160};
    case PlimCore::DesktopAction::showDesktop:
      return {36, 110};
  }
  return {};
}

const Desktop::HotKey* find(std::span<const Desktop::HotKey> table, int id) {
  auto found = std::ranges::find(table, id, &Desktop::HotKey::id);
  return found == table.end() ? nullptr : &*found;
}

}  // namespace

std::optional<Desktop::HotKey> shortcutFor(PlimCore::DesktopAction action, const std::vector<Desktop::HotKey>& table) {
  for (int id : preferred(action)) {
    const Desktop::HotKey* key = find(table, id);
    if (!key) key = find(standard, id);
    if (!key || !key->enabled || key->keyCode == unbound) continue;
    Desktop::HotKey chosen = *key;
    chosen.modifiers &= modifierBits;
    return chosen;
  }
  return std::nullopt;
}

}  // namespace plim_host::DesktopShortcuts
