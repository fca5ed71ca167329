#include "PlimMCP/Approval/ApprovalQueue.h"

namespace PlimMCP {

std::string QueuedTicket::name() const {
  if (auto* network = std::get_if<Network>(&place)) return network->conv + "/" + std::to_string(network->seq);
  return std::get<Seat>(place).id;
}

// A queue that puts no questions to the person.

std::optional<PersonTicket> ApprovalQueue::notify(const std::string&, const std::string&) { return std::nullopt; }
std::optional<PersonTicket> ApprovalQueue::choose(const std::string&, const std::string&,
                                                  const std::vector<PersonOption>&) {
  return std::nullopt;
}
PersonReading ApprovalQueue::reading(const PersonTicket&) { return PersonReading::over(); }
void ApprovalQueue::finish(const PersonTicket&, const std::string&) {}

}  // namespace PlimMCP
