#pragma once

#include <optional>
#include <set>
#include <string>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// A key with modifiers, as it was written: "cmd", "shift", "option" and "ctrl" are the usual names.
struct KeyCombo {
  std::string key;
  std::set<std::string> modifiers;

  /// The key and modifiers that the keyboard needs: "plus" and "+" are "=" with shift.
  KeyCombo spelled() const;
  /// The one way of writing it, whatever names were used: "Control" and "Esc" are "cmd" and "escape".
  KeyCombo usual() const;

  bool operator==(const KeyCombo&) const = default;
};
BASE_JSON(KeyCombo);

/// The one name of a key, or its sign, for any that toolkits and people use: "Page_Up" and "pgup" are "pageup".
std::string keyName(std::string_view written);

/// What ends an application or the person's login: it needs their yes.
namespace EndingInput {
bool ends(const KeyCombo& combo);
bool ends(std::string_view menuItem);

/// What closes a window. That ends the application too when it has no other.
bool closes(const KeyCombo& combo);
bool closes(std::string_view menuItem);
}  // namespace EndingInput

/// Plain keys that can be carried out on an element without the keyboard.
enum class QuietKey { confirm, cancel, selectAll, deleteBack };
std::optional<QuietKey> quietKey(const KeyCombo& combo);

}  // namespace PlimCore
