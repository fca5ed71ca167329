#pragma once

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

Reply<std::vector<MenuItem>> menuItems(Conversation& conversation, const Element& menu);
MenuItem menuItem(Conversation& conversation, const Element& item);

/// That of a window. Of an application that of the focused window, or of another when it has none; `noAttribute` when
/// no window has one.
Reply<std::optional<Element>> menuBar(Conversation& conversation, const Element& of);

struct Shortcut {
  std::string key;
  int modifiers = 0;  ///< as in MenuItem
  bool operator==(const Shortcut&) const = default;
};
/// Reads a key binding as programs write it: "Ctrl+Shift+S", or "o;<Alt>f:o;<Primary>o", where the third part counts.
Shortcut shortcutIn(std::string_view binding);

}  // namespace Desktop
