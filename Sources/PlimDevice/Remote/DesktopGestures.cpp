#include "PlimDevice/Remote/DesktopGestures.h"

namespace PlimCore {

namespace {

using Gesture = DesktopGestures::Gesture;

struct Row {
  Gesture gesture;
  DesktopAction opens;
  std::optional<Gesture> closedBy;  ///< missing when nothing stays open
};

constexpr Row rows[] = {
    {Gesture::swipeUp, DesktopAction::missionControl, Gesture::swipeDown},
    {Gesture::swipeDown, DesktopAction::appExpose, Gesture::swipeUp},
    {Gesture::swipeLeft, DesktopAction::nextSpace, std::nullopt},
    {Gesture::swipeRight, DesktopAction::previousSpace, std::nullopt},
    {Gesture::pinch, DesktopAction::apps, Gesture::spread},
    {Gesture::spread, DesktopAction::showDesktop, Gesture::pinch},
};

}  // namespace

DesktopAction DesktopGestures::action(Gesture gesture) {
  for (const Row& row : rows) {
    if (open_ == row.opens && row.closedBy == gesture) {
      open_.reset();
      return row.opens;
    }
  }
  const Row& row = rows[static_cast<size_t>(gesture)];
  open_ = row.closedBy ? std::optional(row.opens) : std::nullopt;
  return row.opens;
}

}  // namespace PlimCore
