#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>

#include "Base/Threads/Bound.h"
#include "Base/Time/Clock.h"
#include "System/Net/Listener.h"

namespace System {

/// One connection's side of a protocol.
class Conversation {
 public:
  /// How it goes on.
  struct Next {
    bool ends = false;
    /// The moment on the server's clock by which the peer has to say more, or the connection is closed.
    double by = std::numeric_limits<double>::infinity();
  };

  virtual ~Conversation() = default;
  /// Something has come, or the peer has ended. Takes all of it with `readNow` and may answer, for as long as that
  /// takes: the running call is stopped when the peer hangs up meanwhile. A NetError ends the connection.
  virtual Next heard(Stream& stream) = 0;
};

/// Holds many conversations with few threads: each has one only while it is heard and answered.
class Server {
 public:
  /// Gets a sentence, and what it is about: "connection" for one that broke, "listener" when none can be taken.
  using Log = std::function<void(std::string_view about, const std::string& problem)>;

  /// A quarter of the descriptors that the process may have, and no more than 1000.
  static size_t mostConnections();

  /// `greet` begins the conversation with a new peer. Beyond `most` connections each new one takes the place of the one
  /// that has been silent the longest, so that nobody can take up all descriptors of the process. While none is silent,
  /// new ones wait.
  Server(std::unique_ptr<Listener> listener, std::function<std::unique_ptr<Conversation>()> greet, Log log,
         const Base::Clock& clock = Base::monotonicClock(), size_t most = mostConnections());
  /// Closes all connections, stops what is being answered and waits for it.
  ~Server();

  uint16_t port() const;
  size_t connections() const;

  /// Bound while something is answered: stops when the server ends, and not yet when the peer hangs up.
  static const Base::Bound<std::stop_token> ending;

 private:
  class Engine;
  std::unique_ptr<Engine> engine_;
};

}  // namespace System
