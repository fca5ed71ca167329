#pragma once

#include <optional>
#include <string>

#include "PlimCore/Actions/KeyMeaning.h"

namespace PlimCore {

/// An item of a menu that a step chooses. It is what its shortcut is, in whatever language its program speaks.
struct MenuChoice {
  std::string title;
  std::optional<KeyCombo> shortcut = {};  ///< missing where it tells none

  KeyMeaning meaning() const { return shortcut ? meaningOf(*shortcut) : KeyMeaning(); }
  /// As `EndingInput` says of its title or of its shortcut, since a program can call anything so.
  bool ends() const { return EndingInput::ends(title) || (shortcut && EndingInput::ends(*shortcut)); }
  bool closes() const { return EndingInput::closes(title) || (shortcut && EndingInput::closes(*shortcut)); }
};

}  // namespace PlimCore
