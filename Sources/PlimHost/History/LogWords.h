#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "PlimCore/Person/PinComment.h"
#include "PlimCore/Person/PlimNeeds.h"
#include "PlimCore/Records/CardAnswers.h"

/// The person's records in a few words.
namespace plim_host::LogWords {

constexpr size_t shortText = 80;

/// The first line as it stands on a card, cut to so many characters; "…" stands for what was left out.
std::string shortened(std::string_view written, size_t limit = shortText);
/// "3/7 09:05", seconds since 1970.
std::string time(double at);
/// Missing doors are the person's.
std::string who(const std::optional<PlimCore::AgentDoor>& door, const std::optional<std::string>& client,
                PlimWords::Lang lang);

/// Where the person answered: on a device, by its name, or in the panel of this machine.
std::string where(const std::string& device, PlimWords::Lang lang);

/// What an agent did or wanted to.
std::string title(const PlimCore::AgentAsk& ask, PlimWords::Lang lang);
std::string title(const PlimCore::CardAsk& asked, PlimWords::Lang lang);
std::string outcome(PlimCore::AgentDeed::Outcome outcome, PlimWords::Lang lang);
std::string ending(const PlimCore::CardAnswer& card, PlimWords::Lang lang);

// A record in one line, with its time.

std::string line(const PlimCore::PinComment& comment, PlimWords::Lang lang);
std::string line(const PlimCore::PlimNeed& need, PlimWords::Lang lang);
std::string line(const PlimCore::CardAnswer& card, PlimWords::Lang lang);
std::string line(const PlimCore::AgentDeed& deed, PlimWords::Lang lang);

}  // namespace plim_host::LogWords
