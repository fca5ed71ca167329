#pragma once

#include <optional>
#include <string>

#include "PlimFill/Fill/FillMessages.h"
#include "PlimMCP/Approval/PhoneCard.h"
#include "PlimWords/Phrase.h"

/// How an ask of the programs that fill forms is told.
namespace plim_host::FillWords {

/// For the log.
std::string logged(const PlimFill::FillAsk& ask);
/// To the owner who is at the machine, and may read that an agent could have asked.
PlimWords::Phrase reason(const PlimFill::FillAsk& ask, bool mayBeAgents);

/// To the owner who is away from it, on their phone; missing where they have to be here.
std::optional<PlimMCP::PhoneCard> card(const PlimFill::FillAsk& ask, bool mayBeAgents);
inline constexpr int64_t yes = 1;  ///< the card's button that agrees

}  // namespace plim_host::FillWords
