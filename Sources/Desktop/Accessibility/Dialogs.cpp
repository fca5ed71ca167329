#include "Desktop/Accessibility/Dialogs.h"

#include <atspi/atspi-constants.h>

#include <algorithm>

#include "Desktop/Accessibility/Reading.h"

namespace Desktop {
namespace {

/// How far below a dialog its own buttons lie, within plain boxes alone.
constexpr int depthOfButtons = 5;

constexpr uint32_t dialogs[] = {ATSPI_ROLE_DIALOG, ATSPI_ROLE_ALERT, ATSPI_ROLE_FILE_CHOOSER, ATSPI_ROLE_COLOR_CHOOSER,
                                ATSPI_ROLE_FONT_CHOOSER};
constexpr uint32_t boxes[] = {ATSPI_ROLE_FILLER, ATSPI_ROLE_PANEL};

std::vector<Reading> readAll(Conversation& conversation, const std::vector<Element>& elements) {
  std::vector<Reading> all;
  for (const Element& each : elements) {
    read(conversation, each, Detail::contents, [&](Reading& reading) { all.push_back(std::move(reading)); });
  }
  conversation.finish();
  return all;
}

}  // namespace

bool isActing(Conversation& conversation, const Element& window) {
  if (!habitsOf(conversation, window).tellsArmedButtons) return false;
  std::vector<Element> level = {window};
  for (int depth = 0; depth < depthOfButtons && !level.empty(); depth++) {
    std::vector<Element> below;
    for (const Reading& each : readAll(conversation, level)) {
      if (each.role == ATSPI_ROLE_PUSH_BUTTON && each.states.has(ATSPI_STATE_ARMED)) return true;
      const bool open =
          depth == 0 ? std::ranges::count(dialogs, each.role) > 0 : std::ranges::count(boxes, each.role) > 0;
      if (open) below.insert(below.end(), each.children.begin(), each.children.end());
    }
    level = std::move(below);
  }
  return false;
}

}  // namespace Desktop
