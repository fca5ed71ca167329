#pragma once

#include <string>

#include "PlimMCP/Approval/PhoneCard.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "plim-host/Loop/Event.h"

/// The confirmer's cards on devices.
namespace plim_host {

struct Host;

Event confirmAsked(PlimMCP::PhoneCard card);
/// It was answered, or ran out.
Event confirmGone(int64_t id);
void confirmChosen(Host& host, int64_t id, const PlimProtocol::PromptChoice& choice, const std::string& who);

}  // namespace plim_host
