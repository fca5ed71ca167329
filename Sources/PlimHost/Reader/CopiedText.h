#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "Desktop/Accessibility/Element.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "PlimMCP/Runner/Observer.h"

namespace PlimCore {
class SecretFilter;
}

namespace plim_host {

class AXReader;

/// What agents copy, and what they may know of the clipboard. Where a text came from decides that, never what it says:
/// an agent could copy guesses, and read which one is right.
namespace CopiedText {

/// Puts an agent's text on the clipboard, which reads to agents as it was `written`. What holds a secret goes to
/// programs with a window, and to none that an agent's command runs; `taken` hears which take it, and must not wait.
void put(AXReader& reader, Desktop::Clipboard& clipboard, const std::string& text, const std::string& written,
         const std::function<void(int32_t pid)>& taken);
/// Conceals the field into which that program pastes what agents are not to read.
void hidePaste(AXReader& reader, PlimCore::SecretFilter& filter, int32_t pid);
/// To be told before an agent's step that copies what is selected in a field. Where agents can read that, they can read
/// the copy too, whatever else its program holds.
void copies(AXReader& reader, const Desktop::Element& field);
PlimMCP::Copied read(AXReader& reader, Desktop::Clipboard& clipboard);
/// Whether what can be pasted now is not for agents to read: a secret that one copied, or what a program copied while
/// it showed something that is concealed, unless an agent copied it where they can read it. Of a program for passwords
/// it is all that this copied.
bool isHidden(AXReader& reader, Desktop::Clipboard& clipboard, Desktop::Clipboard::Selection which);
/// Throws a PlimCore::AgentError where an agent's command could read such a text, copied or selected.
void checkCommand(AXReader& reader, Desktop::Clipboard& clipboard, std::string_view command);

}  // namespace CopiedText

}  // namespace plim_host
