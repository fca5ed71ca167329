#pragma once

#include "PlimCore/Actions/KeyCombo.h"

namespace PlimCore {

struct Action;

/// What a key does in any program, as far as they agree on it. Of one that is not known nothing is said: it may do
/// anything.
struct KeyMeaning {
  bool hasKey = false;   ///< there is one: items of menus without a shortcut tell nothing at all
  bool moves = false;    ///< goes on in a text or a list, and changes nothing
  bool edits = false;    ///< does nothing but work in a text, or lead on from it
  bool deletes = false;  ///< what is selected, or stands at the caret
  bool copies = false;   ///< what is selected
  bool pastes = false;   ///< what was copied
  bool pastesSelected = false;
  bool neverPastes = false;  ///< in no program
  bool presses = false;      ///< what has the keyboard, as a button or a choice
  bool enters = false;       ///< ends a line, or sends a form
  bool cancels = false;
  bool leavesField = false;   ///< hands the keyboard on to the next one
  bool leavesWindow = false;  ///< the desktop brings another to the front, or may
  bool leavesPage = false;    ///< a browser takes it for itself, and pages never get it
  bool opensTools = false;    ///< those of a browser, in which scripts run

  bool operator==(const KeyMeaning&) const = default;
};

KeyMeaning meaningOf(const KeyCombo& combo);
/// Of the key that the step presses; of all else nothing is said.
KeyMeaning meaningOf(const Action& action);

}  // namespace PlimCore
