#pragma once

#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/KeyMeaning.h"
#include "PlimCore/Secrets/SecretRef.h"

namespace PlimCore {

/// The secret references in the action's texts, in order.
std::vector<SecretRef> secretRefs(const Action& action);
inline bool carriesSecret(const Action& action) { return !secretRefs(action).empty(); }

/// The text of the action that may hold references; null for an action without any.
std::string* secretText(Action& action);

/// The action writes into a field, so that there is a place to ask for.
bool hasPlace(const Action& action);
/// The action presses a key, an item of a menu or what lies under the pointer.
bool pressesSomething(const Action& action);
/// The action could put in what is in the clipboard. Plain typing cannot. `meaning`: of the key that it presses, or of
/// the item of a menu that it chooses.
bool mayPaste(const Action& action, const KeyMeaning& meaning);
/// The action does more in a program than edit a text and move in it: it could save the text, or search what is
/// selected.
bool mayCarry(const Action& action, const KeyMeaning& meaning);

/// The action puts secrets in, so that it matters where it lands. A prompt of the desktop is no such place.
bool namesKept(const Action& action);
/// The text that an action puts in, as it stands there afterwards; empty when that cannot be told.
std::string writtenText(const Action& action);

}  // namespace PlimCore
