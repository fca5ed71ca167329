#pragma once

#include "PlimMCP/Approval/PhoneCard.h"
#include "PlimMCP/Pairing/PairRoutes.h"

namespace PlimCore {
struct Policy;
}

namespace PlimMCP {
class PhoneConfirmer;
}

/// The host's side of pairing with other machines of the person.
namespace plim_host::PairHost {

/// What the door needs. Everything that is handed in outlives the door.
PlimMCP::Pairing pairing(PlimMCP::PairStore& pairs, PlimMCP::PairWindow& window, const PlimMCP::KeyBook& keys,
                         PlimMCP::PhoneConfirmer& desk, const PlimCore::Policy& policy);

/// A button for each number, and a last one that refuses.
PlimMCP::PhoneCard phoneCard(const PlimMCP::PairCard& card);
/// What the pressed button means; without one nobody answered.
PlimMCP::PairAnswer answer(const PlimMCP::PairCard& card, std::optional<int64_t> button);

}  // namespace plim_host::PairHost
