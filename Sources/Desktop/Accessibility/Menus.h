#pragma once

#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

Reply<std::vector<MenuItem>> menuItems(Conversation& conversation, const Element& menu);

/// The menu bar of a window; missing when it has none near its top.
std::optional<Element> menuBarIn(Conversation& conversation, const Element& window);

struct Shortcut {
  std::string key;
  int modifiers = 0;  ///< as in MenuItem
  bool operator==(const Shortcut&) const = default;
};
/// Reads a key binding as programs write it: "Ctrl+Shift+S", or "o;<Alt>f:o;<Primary>o", where the third part counts.
Shortcut shortcutIn(std::string_view binding);

}  // namespace Desktop
