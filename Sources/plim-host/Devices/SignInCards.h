#pragma once

#include "PlimMCP/Approval/SignInCard.h"

namespace plim_host {

struct Host;
struct PlimCard;

/// Somebody who wants to come in, to have an agent key or to move a secret, as devices and this desktop show it.
PlimCard shownCard(const Host& host, const PlimMCP::SignInCard& card);

}  // namespace plim_host
