#include "PlimHost/Reader/CopiedText.h"

#include <algorithm>

#include "Desktop/Windows/Windows.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimHost/Reader/AXReader.h"
#include "System/Processes/Programs.h"

namespace plim_host::CopiedText {

using Selection = Desktop::Clipboard::Selection;

void put(AXReader& reader, Desktop::Clipboard& clipboard, const std::string& text, const std::string& written) {
  Desktop::Clipboard::With with{.note = written};
  if (PlimCore::SecretRef::any(written)) {
    with.secret = true;
    with.mayHave = [&windows = reader.services().windows](int32_t pid) {
      const std::vector<Desktop::Window> all = windows.windows(false);
      return std::ranges::count(all, pid, &Desktop::Window::pid) > 0 && !System::isInAgentShell(pid);
    };
  }
  clipboard.setText(text, std::move(with));
}

PlimMCP::Copied read(AXReader& reader, Desktop::Clipboard& clipboard) {
  if (auto written = clipboard.note()) return {.text = std::move(written), .isWritten = true};
  const int64_t number = clipboard.changeCount();
  std::optional<std::string> text = clipboard.text();
  // Asked last, as another text can come in between.
  if (text && isHidden(reader, clipboard, Selection::copied)) return {.isHidden = true};
  return {.text = std::move(text), .number = number};
}

bool isHidden(AXReader& reader, Desktop::Clipboard& clipboard, Selection which) {
  if (which == Selection::copied) {
    if (const auto written = clipboard.note()) return PlimCore::SecretRef::any(*written);
  }
  const std::optional<Desktop::Clipboard::Copy> copy = clipboard.lastCopy(which);
  return copy && reader.accessibility().concealed(copy->pid, copy->at);
}

}  // namespace plim_host::CopiedText
