#include "PlimCore/Outline/MenuEntry.h"

#include "Base/Text/Text.h"
#include "PlimCore/Actions/KeyCombo.h"

namespace PlimCore {

std::string MenuEntry::shortcutText(std::string_view key, int modifiers) {
  std::string text;
  if (!(modifiers & 8)) text += "cmd+";
  if (modifiers & 4) text += "ctrl+";
  if (modifiers & 2) text += "option+";
  if (modifiers & 1) text += "shift+";
  return text + Base::lower(keyName(key));
}

}  // namespace PlimCore
