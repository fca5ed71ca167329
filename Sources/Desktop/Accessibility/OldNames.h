#pragma once

#include "Desktop/Accessibility/Conversation.h"

namespace Desktop {

/// Thunar does not tell GTK that its list of files was sorted anew, be it by a new name or by a click on a heading:
/// each row goes on under the name of the file that lay there before, while a click reaches the one that lies there
/// now.
///
/// Has such a program name its rows anew, which stay selected and scrolled to as they are. `noAttribute` for all other
/// programs and lists, `noAnswer` when the names may still be old.
///
/// Who selects several rows from the keyboard could not go on from the first one then: with `sparesMany` nothing
/// happens where several are selected.
Code renewNames(Conversation& conversation, const Element& inside, bool sparesMany);

}  // namespace Desktop
