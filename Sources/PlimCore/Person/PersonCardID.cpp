#include "PlimCore/Person/PersonCardID.h"

namespace PlimCore {
namespace {

/// Of the smallest number, which has no opposite, itself.
int64_t negated(int64_t number) { return static_cast<int64_t>(0 - static_cast<uint64_t>(number)); }

}  // namespace

int64_t PersonCardID::wire() const {
  if (auto* prompt = std::get_if<Prompt>(&value)) return prompt->number;
  if (auto* signIn = std::get_if<SignIn>(&value)) return negated(signIn->number);
  if (auto* confirm = std::get_if<Confirm>(&value)) return negated(confirm->number);
  return unlockWire;
}

PersonCardID PersonCardID::of(int64_t wire) {
  if (wire == unlockWire) return {Unlock{}};
  if (wire >= 0) return {Prompt{wire}};
  if (wire > -confirmBase) return {SignIn{negated(wire)}};
  return {Confirm{negated(wire)}};
}

}  // namespace PlimCore
