#pragma once

#include <optional>
#include <string>

#include "Base/Threads/Task.h"
#include "PlimHost/Approval/QueueLine.h"
#include "PlimHost/Approval/QueueSeat.h"
#include "PlimMCP/Approval/ApprovalQueue.h"

namespace plim_host {

/// Asks that go to the queue's seat on this machine. One that was made there is read and withdrawn there. Any thread
/// may use it.
class SeatRoute {
 public:
  using Seat = PlimMCP::QueuedTicket::Seat;

  /// The line outlives it.
  explicit SeatRoute(QueueLine& line) : line_(line) {}

  /// Missing when the seat refuses the ask. One that the seat could not be asked at all counts as made: reading it
  /// asks again.
  std::optional<PlimMCP::QueuedPost> post(const ApprovalQueueSettings& settings, const QueueSeat::Door& door,
                                          const PlimMCP::ApprovalWire::Letter& letter, const std::string& requestID);
  PlimMCP::QueuedVerdict verdict(const ApprovalQueueSettings& settings, const Seat& ask,
                                 const std::optional<std::string>& requestID);
  void withdraw(const ApprovalQueueSettings& settings, const Seat& ask, const std::string& note, bool returned,
                const std::optional<std::string>& requestID);

 private:
  struct Withdrawal {
    std::string id;
    std::string note;
    bool returned = false;
    int64_t tries = 1;
    std::optional<std::string> requestID;
  };

  std::optional<QueueLine::Reply> send(const ApprovalQueueSettings& settings, const QueueSeat::Door& door,
                                       const std::string& method, const std::string& path,
                                       std::optional<std::string> body = {}) const;
  PlimMCP::QueuedPost earlierYes(const ApprovalQueueSettings& settings, const QueueSeat::Door& door,
                                 const PlimMCP::QueuedTicket& ticket, const std::string& requestID);
  bool refusesAsk(const ApprovalQueueSettings& settings, const QueueLine::Reply& reply, const std::string& failure);
  PlimMCP::QueuedVerdict askAgain(const ApprovalQueueSettings& settings, const QueueSeat::Door& door, const Seat& ask,
                                  const std::optional<std::string>& requestID);
  void withdraw(const ApprovalQueueSettings& settings, const QueueSeat::Door& door, const Withdrawal& withdrawal);

  QueueLine& line_;
  Base::Tasks givingUp_{"withdraw ask"};
};

}  // namespace plim_host
