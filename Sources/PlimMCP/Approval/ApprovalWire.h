#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "PlimMCP/Approval/ApprovalQueue.h"

/// How asks travel to the approval queue: over the network to its service, or to its seat, a program on this machine.
namespace PlimMCP::ApprovalWire {

struct Reply {
  int status = 0;  ///< 0 when none came
  std::string body = {};
};

/// An ask as it is sent.
struct Letter {
  QueuedAsk ask;
  std::optional<PlimCore::AgentSession> session;
  bool reuse = false;
  std::string to;     ///< the person's number
  std::string until;  ///< ISO 8601
  std::string id;
  std::optional<std::string> number;  ///< the host's own; the seat always wants it
};
std::string postBody(const Letter& letter);
std::string withdrawBody(const std::string& note, bool returned);

/// What came of an ask.
struct Posted {
  std::optional<QueuedPost> post;
  std::string failure;                 ///< why there is none
  std::optional<QueuedTicket> reused;  ///< the earlier ask whose answer counts, when the reply names it
};
Posted post(const Reply& reply);
/// `id` and `sent` are what was sent.
Posted seatPost(const Reply& reply, const std::string& id, const std::string& sent);

/// Whether the reply says by this member that it is about something else, as a service that mixes them up would.
bool isAboutAnother(const Reply& reply, std::string_view member, const std::string& own);

QueuedVerdict verdict(const Reply& reply);

struct SeatRead {
  QueuedVerdict verdict = QueuedVerdict::waiting;
  bool reused = false;
  bool forgotten = false;           ///< the seat does not know the ask any more
  std::optional<std::string> code;  ///< why it ended
  bool operator==(const SeatRead&) const = default;
};
SeatRead seatRead(const Reply& reply);

/// What to do about a reply that did not bring what was wanted.
enum class Then { retry, wait, fix, reopen, stop };
Then then(const Reply& reply);
/// The number that the service says is closed.
std::optional<std::string> closedNumber(const Reply& reply);
/// The seat says that the person does not own the host's number. Gives who does, or an empty text.
std::optional<std::string> notOwner(const Reply& reply);
/// The error that the body names.
std::optional<std::string> errorName(const std::string& body);

/// Letters, digits, "-" and "_" alone.
bool isPathPart(std::string_view text);
/// The seat's address from the file in which it announces itself; missing unless it is on this machine.
std::optional<std::string> seatURL(const std::string& file);
/// Why the settings of the queue cannot be used; missing when they can.
std::optional<std::string> unusable(const std::string& url, const std::string& number);

}  // namespace PlimMCP::ApprovalWire
