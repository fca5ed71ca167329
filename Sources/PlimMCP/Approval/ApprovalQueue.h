#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "PlimCore/Actions/Actor.h"
#include "PlimWords/Phrase.h"

/// Besides the person's devices, a service outside of plim can put an agent's step to the person.
namespace PlimMCP {

struct QueuedAsk {
  std::string what;    ///< what the agent wants to do
  std::string change;  ///< what would change
  std::string why;
  double lives = 0;  ///< seconds until the queue ends it by itself

  bool operator==(const QueuedAsk&) const = default;
};

/// An ask that the queue accepted.
struct QueuedTicket {
  struct Network {
    std::string conv;
    int64_t seq;
    bool operator==(const Network&) const = default;
  };
  /// On this machine. The body is what was sent, in case the seat forgets the ask.
  struct Seat {
    std::string id;
    std::string body;
    bool operator==(const Seat&) const = default;
  };

  std::variant<Network, Seat> place;
  std::optional<std::string> observationID;  ///< a UUID that all observations of the ask share

  static QueuedTicket network(std::string conv, int64_t seq) { return {Network{std::move(conv), seq}, {}}; }
  static QueuedTicket seat(std::string id, std::string body) { return {Seat{std::move(id), std::move(body)}, {}}; }

  QueuedTicket observed(std::string id) const { return {place, std::move(id)}; }
  /// For logs.
  std::string name() const;

  bool operator==(const QueuedTicket&) const = default;
};

enum class QueuedVerdict {
  waiting,  ///< or it could not be read this time
  yes,
  no,
  over  ///< it ended without a usable answer
};

/// A new ask was opened, or the person had said yes to the same before and that yes is good for this one.
struct QueuedPost {
  std::optional<QueuedTicket> ticket;  ///< of the new ask

  static QueuedPost asked(QueuedTicket ticket) { return {std::move(ticket)}; }
  static QueuedPost reused() { return {}; }
  bool isReused() const { return !ticket; }
  bool operator==(const QueuedPost&) const = default;
};

/// A question that is not about a step: a notice, or one choice among some.
struct PersonTicket {
  std::string conv;
  int64_t seq = 0;
  bool operator==(const PersonTicket&) const = default;
};

struct PersonOption {
  std::string id;
  std::string label;
  bool operator==(const PersonOption&) const = default;
};

struct PersonReading {
  enum class State { waiting, chose, over };

  State state = State::waiting;
  std::string option;  ///< the id of the chosen one

  static PersonReading waiting() { return {}; }
  static PersonReading chose(std::string option) { return {State::chose, std::move(option)}; }
  static PersonReading over() { return {State::over, {}}; }
  bool operator==(const PersonReading&) const = default;
};

/// No operation throws: without a result, the person's devices are the way to answer. Any thread may call.
class ApprovalQueue {
 public:
  virtual ~ApprovalQueue() = default;

  /// In which the person reads what comes there.
  virtual PlimWords::Lang language() const { return PlimWords::Lang::ko; }

  /// With `reuse`, a yes that the person gave to the same ask before may answer it.
  virtual std::optional<QueuedPost> post(const QueuedAsk& ask, const std::optional<PlimCore::AgentSession>& session,
                                         bool reuse) = 0;
  virtual QueuedVerdict verdict(const QueuedTicket& ticket) = 0;
  /// `returned`: whoever asked has gone meanwhile.
  virtual void withdraw(const QueuedTicket& ticket, const std::string& note, bool returned) = 0;

  virtual std::optional<PersonTicket> notify(const std::string& text, const std::string& title);
  virtual std::optional<PersonTicket> choose(const std::string& text, const std::string& title,
                                             const std::vector<PersonOption>& options);
  virtual PersonReading reading(const PersonTicket& ticket);
  virtual void finish(const PersonTicket& ticket, const std::string& note);
};

}  // namespace PlimMCP
