#pragma once

#include <memory>

#include "Base/Threads/Bound.h"

namespace PlimCore {

/// What became of the running step, beside what it changed. All that carries it out adds to the same one.
struct StepResult {
  bool behind = false;      ///< it was in an application that is not in front
  bool typed = false;       ///< keys were sent for it
  bool landed = false;      ///< its whole text was seen to go in
  bool brokenLine = false;  ///< its Return was put into a text of several lines without keys
  bool hidden = false;      ///< its field is one that the agent no longer reads
  bool opened = false;      ///< the same of a text, as the step changed a hidden value in it
  bool noDialog = false;    ///< the menu item was to bring up a dialog, and nothing came
  bool stays = false;       ///< a program that was to end goes on without a window

  /// Says so of the running step, and notes it in the record of its call.
  static void note(bool StepResult::*what);
  static const Base::Bound<std::shared_ptr<StepResult>> current;
};

}  // namespace PlimCore
