#pragma once

#include <string>

#include "PlimMCP/Approval/SignInCard.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "plim-host/Loop/Event.h"

/// The cards of those who want to come in, to have an agent key or to move a secret.
namespace plim_host {

struct Host;

Event signInAsked(PlimMCP::SignInCard card);
/// It ran out, or was answered elsewhere.
Event signInGone(int64_t id);
void signInChosen(Host& host, int64_t id, const PlimProtocol::PromptChoice& choice, const std::string& who);

}  // namespace plim_host
