#include "PlimHost/Reader/CopiedText.h"

#include <algorithm>

#include "Base/Time/Clock.h"
#include "Desktop/Accessibility/Accessibility.h"
#include "Desktop/Apps/Apps.h"
#include "Desktop/Windows/Windows.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimHost/Reader/AXReader.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/WorkedTexts.h"

namespace plim_host::CopiedText {

using Selection = Desktop::Clipboard::Selection;

void put(AXReader& reader, Desktop::Clipboard& clipboard, const std::string& text, const std::string& written,
         const std::function<void(int32_t pid)>& taken) {
  Desktop::Clipboard::With with{.note = written};
  if (PlimCore::SecretRef::any(written)) {
    with.secret = true;
    with.mayHave = [&services = reader.services(), taken](int32_t pid) {
      const std::vector<Desktop::Window> all = services.windows.windows(false);
      const bool may = std::ranges::count(all, pid, &Desktop::Window::pid) > 0 && !services.isAgents(pid);
      if (may) taken(pid);
      return may;
    };
  }
  clipboard.setText(text, std::move(with));
}

void hidePaste(AXReader& reader, PlimCore::SecretFilter& filter, int32_t pid) {
  const std::optional<Desktop::App> app = reader.services().apps.ofPid(pid);
  if (app && app->terminal) return;  // work in a terminal goes on
  if (app) {
    const std::optional<FocusedField> field = focusedField(reader, app->id);
    if (const auto at = field ? field->place() : std::nullopt) filter.pasted(*at);
    filter.pasted(PlimCore::SignInPlace::app(app->id));
  }
  Desktop::Accessibility& accessibility = reader.accessibility();
  const std::optional<Desktop::Element> application = accessibility.application(pid);
  constexpr double step = 0.05;
  constexpr int tries = 40;  // a menu gives the keyboard back to the field once it has gone
  for (int i = 0; application && i < tries; i++) {
    if (const std::optional<Desktop::Element> field = accessibility.focused(*application).value) {
      accessibility.conceal(*field);
      if (accessibility.readContents(*field).concealed) return;
    }
    Base::pause(Base::monotonicClock(), step);
  }
}

void copies(AXReader& reader, const Desktop::Element& field) {
  constexpr double longest = 1;  // that a program takes to copy
  const std::optional<int32_t> pid = reader.accessibility().pid(field);
  std::optional<std::string> text = pid ? openSelection(reader, field) : std::nullopt;
  const double now = Base::monotonicClock().now();
  if (text) reader.noteCopy({*pid, *std::move(text), now, now + longest});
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
  if (!copy) return false;
  // It copies passwords without showing them, and few say that the copy is a secret.
  const std::optional<Desktop::App> app = reader.services().apps.ofPid(copy->pid);
  if (app && app->keepsPasswords) return true;
  if (which == Selection::selected && selectsPartOfValue(reader, copy->pid)) return true;
  if (!reader.accessibility().concealed(copy->pid, copy->at)) return false;
  const std::optional<AXReader::OpenCopy> open = which == Selection::copied ? reader.openCopy() : std::nullopt;
  const bool isOpen = open && open->pid == copy->pid && open->from <= copy->at && copy->at <= open->to;
  // A program may copy something else than what is selected.
  return !isOpen || clipboard.text() != open->text;
}

}  // namespace plim_host::CopiedText
