#include "PlimHost/Approval/SeatRoute.h"

#include <algorithm>

#include "PlimCore/Settings/Policy.h"

namespace plim_host {

using PlimMCP::ApprovalObservation;
using PlimMCP::QueuedPost;
using PlimMCP::QueuedTicket;
using PlimMCP::QueuedVerdict;
using Reply = QueueLine::Reply;
using Route = ApprovalObservation::Route;
namespace Wire = PlimMCP::ApprovalWire;

std::optional<Reply> SeatRoute::send(const ApprovalQueueSettings& settings, const QueueSeat::Door& door,
                                     const std::string& method, const std::string& path,
                                     std::optional<std::string> body) const {
  if (door.isGone()) {
    line_.unanswered(path, path + " not sent: " + door.process());
    return std::nullopt;
  }
  const auto isTrusted = [&] {
    if (door.isTrusted(line_.services().isAgents)) return true;
    line_.unanswered(path, path + ": nobody listens at the seat's door, or a program that an agent started");
    return false;
  };
  if (!isTrusted()) return std::nullopt;
  std::optional<Reply> reply = line_.send(settings, {method, door.url + "/" + path, path, std::move(body)});
  return reply && isTrusted() ? reply : std::nullopt;  // somebody else may have taken the port in between
}

std::optional<QueuedPost> SeatRoute::post(const ApprovalQueueSettings& settings, const QueueSeat::Door& door,
                                          const Wire::Letter& letter, const std::string& requestID) {
  const int64_t tries = line_.services().policy.agentQueueSendTries;
  const std::string body = Wire::postBody(letter);
  bool answered = false;
  for (int64_t sent = 1; sent <= std::max<int64_t>(tries, 1); sent++) {
    if (sent > 1) line_.pause();
    std::optional<Reply> came = send(settings, door, "POST", "asks", body);
    const Reply reply = came.value_or(Reply());
    line_.services().observe(requestID, Route::seat, ApprovalObservation::submission(Route::seat, reply, letter.id));
    Wire::Posted posted = Wire::seatPost(reply, letter.id, body);
    if (posted.post) return letter.reuse ? earlierYes(settings, door, *posted.post->ticket, requestID) : *posted.post;
    if (came && refusesAsk(settings, reply, posted.failure)) return std::nullopt;
    answered = answered || came;
    if (Wire::then(reply) != Wire::Then::retry) return std::nullopt;
  }
  if (!answered) {
    line_.log("the seat's door did not answer ask " + letter.id + " in " + std::to_string(tries) + " sends (" +
              QueueSeat::look(line_.services().seatFiles).process() + "); keeping it on the seat, reading it again");
    return QueuedPost::asked(QueuedTicket::seat(letter.id, body));
  }
  line_.log("ask " + letter.id + " not made after " + std::to_string(tries) +
            " tries; withdrawing it by its id; the card is the only way to answer");
  givingUp_.start([this, settings, door, id = letter.id, requestID] {
    withdraw(settings, door, {.id = id, .note = "plim: 묻기를 확인하지 못했어요", .requestID = requestID});
  });
  return std::nullopt;
}

/// The seat may have answered with a yes that the person gave before. An ask that is only open is none.
QueuedPost SeatRoute::earlierYes(const ApprovalQueueSettings& settings, const QueueSeat::Door& door,
                                 const QueuedTicket& ticket, const std::string& requestID) {
  const std::string& id = std::get<Seat>(ticket.place).id;
  std::optional<Reply> reply = send(settings, door, "GET", "asks/" + id);
  if (!reply || Wire::isAboutAnother(*reply, "id", id)) return QueuedPost::asked(ticket);
  line_.observeEnd(requestID, Route::seat, *reply);
  Wire::SeatRead read = Wire::seatRead(*reply);
  return read.reused && read.verdict == QueuedVerdict::yes ? QueuedPost::reused() : QueuedPost::asked(ticket);
}

/// Whether no further try would help.
bool SeatRoute::refusesAsk(const ApprovalQueueSettings& settings, const Reply& reply, const std::string& failure) {
  if (std::optional<std::string> owner = Wire::notOwner(reply)) {
    line_.halt(
        settings, settings.human,
        "the seat says " + settings.human + " is not the owner of " + settings.number + " (it is " + *owner + ")");
    return true;
  }
  line_.log("ask refused by the seat: " + failure);
  return line_.refusesAll(settings, reply, true);
}

QueuedVerdict SeatRoute::verdict(const ApprovalQueueSettings& settings, const Seat& ask,
                                 const std::optional<std::string>& requestID) {
  QueueSeat::Door door = QueueSeat::look(line_.services().seatFiles);
  if (door.state != QueueSeat::Door::State::open) return QueuedVerdict::waiting;
  std::optional<Reply> reply = send(settings, door, "GET", "asks/" + ask.id);
  if (!reply || Wire::isAboutAnother(*reply, "id", ask.id)) return QueuedVerdict::waiting;
  line_.observeEnd(requestID, Route::seat, *reply);
  if (line_.refusesAll(settings, *reply, false)) return QueuedVerdict::over;
  Wire::SeatRead read = Wire::seatRead(*reply);
  if (read.forgotten) return askAgain(settings, door, ask, requestID);
  if (read.code) line_.log("ask " + ask.id + " is over: " + *read.code);
  return read.verdict;
}

QueuedVerdict SeatRoute::askAgain(const ApprovalQueueSettings& settings, const QueueSeat::Door& door, const Seat& ask,
                                  const std::optional<std::string>& requestID) {
  line_.log("the seat forgot ask " + ask.id + "; asking it again");
  Reply reply = send(settings, door, "POST", "asks", ask.body).value_or(Reply());
  if (requestID) {
    line_.services().observe(*requestID, Route::seat, ApprovalObservation::submission(Route::seat, reply, ask.id));
  }
  return line_.refusesAll(settings, reply, true) ? QueuedVerdict::over : QueuedVerdict::waiting;
}

void SeatRoute::withdraw(const ApprovalQueueSettings& settings, const Seat& ask, const std::string& note, bool returned,
                         const std::optional<std::string>& requestID) {
  QueueSeat::Door door = QueueSeat::look(line_.services().seatFiles);
  if (door.state != QueueSeat::Door::State::open) {
    line_.log("ask " + ask.id + " not withdrawn: no seat door");
    return;
  }
  withdraw(settings, door, {ask.id, note, returned, line_.services().policy.agentQueueSendTries, requestID});
}

void SeatRoute::withdraw(const ApprovalQueueSettings& settings, const QueueSeat::Door& door, const Withdrawal& it) {
  const std::string body = Wire::withdrawBody(it.note, it.returned);
  for (int64_t sent = 1; sent <= std::max<int64_t>(it.tries, 1); sent++) {
    if (sent > 1) line_.pause();
    std::optional<Reply> reply = send(settings, door, "POST", "asks/" + it.id + "/withdraw", body);
    if (!reply) continue;
    line_.observeEnd(it.requestID, Route::seat, *reply);
    if (reply->status == 200 || line_.refusesAll(settings, *reply, false)) return;
    if (Wire::then(*reply) != Wire::Then::retry) return line_.logNotWithdrawn(it.id, *reply);
  }
  line_.log("ask " + it.id + " not withdrawn after " + std::to_string(it.tries) + " tries");
}

}  // namespace plim_host
