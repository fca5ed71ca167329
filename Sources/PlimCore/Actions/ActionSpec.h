#pragma once

#include <span>
#include <string_view>

#include "PlimCore/Actions/Action.h"

namespace PlimCore {

enum class Risk {
  normal,             ///< runs without asking, unless something else about it asks
  needsConfirmation,  ///< each needs a yes
  disabledByDefault   ///< off until a setting turns it on
};

enum class ActionStanding {
  mayPass,  ///< an automatic approval may answer the card
  person    ///< the person answers it each time
};

/// What is fixed about one kind of action. The summary is the description of its tool.
struct ActionSpec {
  ActionName name;
  std::string_view summary;
  Risk risk;
  ActionStanding standing;
};

/// In the order of ActionName.
std::span<const ActionSpec> actionSpecs();
const ActionSpec& specFor(ActionName name);
/// The risk of this very action: a key or menu item that ends work needs a yes.
Risk riskOf(const Action& action);

}  // namespace PlimCore
