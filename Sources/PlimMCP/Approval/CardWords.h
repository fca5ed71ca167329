#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Secrets/SecretUse.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimMCP/Approval/PhoneCard.h"

namespace PlimCore {
class SecretFilter;
}

namespace PlimMCP {

/// An agent's step as the person is asked about it.
struct CardStep {
  PlimCore::Action action;
  PlimCore::Actor actor;
  std::optional<std::string> summary = {};         ///< the agent's account of it, fit for a card
  std::optional<PlimCore::SignInPlace> at = {};    ///< where it happens
  std::vector<PlimCore::VaultLeave> leaving = {};  ///< vault values that it would send out
  bool fileHides = false;                          ///< in the file that it would, something is hidden from agents
};

/// What a card says about each kind of step.
namespace CardWords {

/// The whole card: the first button is no, the second yes, a third always.
PhoneCard card(int64_t id, const CardStep& step);
/// Where the action puts a hidden value: "into the selected field of example.com".
PlimWords::Phrase into(const PlimCore::Action& action, const std::optional<PlimCore::SignInPlace>& at);
/// Puts on the card what the references of a command stand for that were hidden from an agent: it may have had them
/// written. They are for the card alone; neither the log nor the history nor a push has them.
void showSeen(PhoneCard& card, const PlimCore::Action& action, const PlimCore::SecretFilter& filter);
const PlimWords::Phrase& secretNote();
/// The text with the marks written out by which it would read in another order than it stands, and without most of a
/// long gap, below which the rest would be out of sight. What an agent, a page or a stranger gives goes through it
/// before a person reads it.
std::string straight(std::string text);
/// The same for all of a card.
void straighten(PhoneCard& card);

}  // namespace CardWords

namespace AgentCardText {

/// An agent's free text made fit for a card: without secrets, on one line and of at most `limit` characters and "…".
/// Missing when nothing is left.
std::optional<std::string> said(std::string_view text, const PlimCore::SecretFilter& filter, int64_t limit);

}  // namespace AgentCardText

}  // namespace PlimMCP
