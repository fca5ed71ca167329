#pragma once

#include "PlimMCP/Approval/PhoneCard.h"

namespace plim_host {

struct Host;
struct PlimCard;

/// An agent's step, a tool's choice or a question of the host, as devices and this desktop show it.
PlimCard shownCard(const Host& host, const PlimMCP::PhoneCard& card);

}  // namespace plim_host
