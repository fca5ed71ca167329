#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "PlimHost/Approval/QueueLine.h"
#include "PlimHost/Approval/SeatRoute.h"
#include "PlimMCP/Approval/ApprovalQueue.h"

namespace plim_host {

/// The approval queue as the person set it up in approval-queue.json. An ask goes to the queue's seat on this machine
/// when there is one, else over the network.
class ApprovalQueueNet : public PlimMCP::ApprovalQueue {
 public:
  explicit ApprovalQueueNet(QueueLine::Services services) : line_(std::move(services)), seat_(line_) {}

  PlimWords::Lang language() const override;
  std::optional<PlimMCP::QueuedPost> post(const PlimMCP::QueuedAsk& ask,
                                          const std::optional<PlimCore::AgentSession>& session, bool reuse) override;
  PlimMCP::QueuedVerdict verdict(const PlimMCP::QueuedTicket& ticket) override;
  void withdraw(const PlimMCP::QueuedTicket& ticket, const std::string& note, bool returned) override;

  std::optional<PlimMCP::PersonTicket> notify(const std::string& text, const std::string& title) override;
  std::optional<PlimMCP::PersonTicket> choose(const std::string& text, const std::string& title,
                                              const std::vector<PlimMCP::PersonOption>& options) override;
  PlimMCP::PersonReading reading(const PlimMCP::PersonTicket& ticket) override;
  void finish(const PlimMCP::PersonTicket& ticket, const std::string& note) override;

 private:
  using Network = PlimMCP::QueuedTicket::Network;

  std::optional<QueueLine::Reply> send(const ApprovalQueueSettings& settings, const std::string& path,
                                       std::optional<std::string> body = {}) const;
  std::optional<PlimMCP::QueuedPost> postNetwork(const ApprovalQueueSettings& settings,
                                                 const PlimMCP::ApprovalWire::Letter& letter,
                                                 const std::string& requestID);
  std::optional<PlimMCP::QueuedPost> earlierAsk(const ApprovalQueueSettings& settings,
                                                const std::optional<PlimMCP::QueuedTicket>& ticket, bool mayCount);
  PlimMCP::QueuedVerdict verdict(const ApprovalQueueSettings& settings, const Network& ask,
                                 const std::optional<std::string>& requestID);
  std::optional<PlimMCP::PersonTicket> personSend(Base::JSON::Object fields);

  QueueLine line_;
  SeatRoute seat_;
};

}  // namespace plim_host
