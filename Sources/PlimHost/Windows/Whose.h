#pragma once

#include <optional>

#include "PlimCore/Session/Activity.h"

namespace plim_host {

/// For whom a window came up, or came to the front.
enum class Whose {
  person,
  agent,
  unknown,  ///< until the person does something there
};

/// What is known of a window that has the keyboard instead of the one where the person worked last, their own.
struct WindowFacts {
  /// Who asked for it, as far as the window tells.
  enum class Asked {
    byCommand,  ///< of an agent
    byPress,    ///< the person's last click or Return
    byKey,      ///< that too, in a program that tells the last key pressed there, whoever asked
    byNone,     ///< of these, as what is opened from a terminal
    other,      ///< it may be any of them
  };
  Asked asked = Asked::other;
  std::optional<PlimCore::Deed> last = {};  ///< what the person did last, while they are at work

  // The person.
  bool isChosen = false;      ///< their last click or shortcut was just now
  bool mayBeStarted = false;  ///< it can be what they started before they rested, and no agent has begun anything since
  bool isOpened = false;      ///< it is the first window of a program that they have just started
  bool isPointedAt = false;   ///< they moved the pointer into it, which the keyboard may follow
  bool isBlocking = false;    ///< their own waits until it is closed
  bool isLeft = false;        ///< their own does not show
  bool isInTerminal = false;  ///< their own runs what they type as commands
  bool isSameProgram = false;  ///< as their own
  // The window.
  bool isOurs = false;
  bool isHandsOff = false;  ///< agents never act there
  bool isDialog = false;    ///< and no document
  bool isNext = false;      ///< the manager chose it, as the person's own was closed
  // Agents.
  bool isUncalled = false;   ///< what a command asked for, and the person did not go there
  bool isOfStep = false;     ///< one is in the midst of a step there, and the person has just clicked into their own
  bool isOfNew = false;      ///< the first window of a program that a command of theirs has just started
  bool isOfCommand = false;  ///< the only window of a program that a command started
  bool hasWorked = false;    ///< one has lately worked in its program, or in what started that
  bool hasRun = false;       ///< a command runs, or has just run

  /// Whatever the person pressed, it was not for this.
  bool isUnasked() const { return isUncalled || isNext || isOfNew || isOfStep; }
};

/// It looks at nothing else.
Whose whoseIs(const WindowFacts& window);

}  // namespace plim_host
