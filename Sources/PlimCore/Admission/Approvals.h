#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "Base/JSON/Record.h"

namespace PlimCore {

struct AskChoice;
struct BrowserSettings;
struct ShellSettings;

/// What passes without a card.
enum class AutoApproval {
  off,
  askSecrets,  ///< what only wants a yes; a card that would let a hidden value out still asks
  handsOnly    ///< everything but what the person must do themselves
};
constexpr auto textsOf(AutoApproval) {
  return Base::texts<AutoApproval>(
      {{AutoApproval::off, "off"}, {AutoApproval::askSecrets, "ask_secrets"}, {AutoApproval::handsOnly, "hands_only"}});
}

/// What a card asks of the person.
enum class CardNeed {
  yes,
  valueOut  ///< a yes lets a hidden value out
};

/// The answer that a standing approval would give to a card.
struct AutoAnswer {
  CardNeed need = CardNeed::yes;
  size_t button = 0;
  bool operator==(const AutoAnswer&) const = default;
};

namespace AutoApprove {
/// Whether a card may pass by itself.
bool takes(CardNeed need, AutoApproval mode, bool faceID);
/// The button to press on a card of the agent browser; missing when none of the choices is an answer that goes on.
std::optional<AutoAnswer> block(std::span<const AskChoice> choices);
}  // namespace AutoApprove

/// The content of approvals.json.
struct ApprovalSettings {
  AutoApproval auto_ = AutoApproval::off;
  bool operator==(const ApprovalSettings&) const = default;
};
BASE_JSON(ApprovalSettings);

/// One word for how far agents are trusted, in place of several settings.
enum class AgentTrust {
  careful,
  trusting,
  custom  ///< settings that are neither
};
constexpr auto textsOf(AgentTrust) {
  return Base::texts<AgentTrust>(
      {{AgentTrust::careful, "careful"}, {AgentTrust::trusting, "trusting"}, {AgentTrust::custom, "custom"}});
}
/// Sets what the word stands for and leaves the rest; `custom` changes nothing.
void apply(AgentTrust trust, ShellSettings& shell, ApprovalSettings& approvals, BrowserSettings& browser);
AgentTrust trustOf(const ShellSettings& shell, const ApprovalSettings& approvals, const BrowserSettings& browser);

}  // namespace PlimCore
