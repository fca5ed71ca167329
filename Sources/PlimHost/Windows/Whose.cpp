#include "PlimHost/Windows/Whose.h"

namespace plim_host {

using PlimCore::Deed;
using Asked = WindowFacts::Asked;

Whose whoseIs(const WindowFacts& its) {
  const bool isAtWork = its.last.has_value(), isCommands = its.asked == Asked::byCommand, isUnasked = its.isUnasked();
  if (its.last == Deed::picks && !isUnasked) return its.isChosen ? Whose::person : Whose::unknown;
  if (its.mayBeStarted && !isCommands) return Whose::unknown;

  const bool isPersons = its.asked == Asked::byPress || (its.asked == Asked::byKey && (its.isOpened || !its.hasRun));
  const Whose unlessAgents = isAtWork || its.isOpened || isPersons ? Whose::person : Whose::unknown;
  if (its.isOurs || its.isBlocking || its.isHandsOff || its.isPointedAt) return unlessAgents;
  if (isAtWork && its.isLeft) return Whose::person;
  if (isCommands) return Whose::agent;
  if (isPersons || (isUnasked && its.isSameProgram)) return unlessAgents;

  // A command asks a program that runs already for a document, perhaps at its end, and the window tells so in most.
  // What else asks the person something, as for a password, gets their answer, which must not stand in their letter;
  // unless they just write there.
  const bool mayBeAnswer = its.isDialog && its.last != Deed::writes;
  const bool mayBeCommands = its.hasRun && its.asked != Asked::byNone && !its.isOpened && !mayBeAnswer;
  if (!its.hasWorked && !its.isOfCommand && !mayBeCommands) return unlessAgents;
  const bool isConfirmed = its.last == Deed::confirms && !isUnasked && its.asked != Asked::byKey;
  return isConfirmed && (its.isSameProgram || its.isInTerminal) ? Whose::person : Whose::agent;
}

}  // namespace plim_host
