#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/JSON/JSON.h"

namespace PlimCore {
struct KeyCombo;
}

namespace PlimBrowserEngine {

/// A key as pages are told of it.
struct PageKey {
  std::string key;   ///< "Enter", "a"
  std::string code;  ///< "Enter", "KeyA"
  int64_t number;    ///< of the old key events
  std::string text;  ///< what it types; empty for none
  bool shifted = false;

  /// By the one name that keys have here; missing when pages know no such key.
  static std::optional<PageKey> named(std::string_view name, bool shift);
  /// The key that types a sign, a line break or a tab; missing when none does.
  static std::optional<PageKey> typing(char sign);
  Base::JSON::Object event(std::string_view type, int64_t modifiers) const;
};

/// As the browser counts them: alt 1, control 2, meta 4, shift 8. "cmd" is control here, as shortcuts are written.
int64_t modifiersOf(const PlimCore::KeyCombo& combo);
/// The keys that are held down for these modifiers, each with its own.
std::vector<std::pair<int64_t, PageKey>> heldFor(int64_t modifiers);

}  // namespace PlimBrowserEngine
