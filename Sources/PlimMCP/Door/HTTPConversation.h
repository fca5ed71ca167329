#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "PlimMCP/Door/HTTPDoor.h"
#include "System/Net/Server.h"

namespace PlimMCP {

/// Reads one request after the other from a connection and writes the door's answer to each.
class HTTPConversation : public System::Conversation {
 public:
  using Log = std::function<void(const std::string&)>;

  /// A request that stays half sent ends the connection: its head has so many seconds, its body as many more and one
  /// for each `slowest` bytes.
  static constexpr double patience = 30;
  static constexpr double slowest = 65536;

  HTTPConversation(std::shared_ptr<const HTTPDoor> door, Log log, const Base::Clock& clock)
      : door_(std::move(door)), log_(std::move(log)), clock_(clock) {}

  Next heard(System::Stream& stream) override;

 private:
  enum class State { reading, ending, ended };

  void answerAll(System::Stream& stream);
  std::optional<HTTPRequest> next(System::Stream& stream);
  void begin(HTTPRequest::Ready head, System::Stream& stream);
  void answer(const HTTPRequest& request, System::Stream& stream);
  HTTPResponse ask(const HTTPRequest& request) const;
  void send(const HTTPResponse& response, System::Stream& stream);
  void sendLast(HTTPResponse response, System::Stream& stream);

  const std::shared_ptr<const HTTPDoor> door_;
  const Log log_;
  const Base::Clock& clock_;
  State state_ = State::reading;
  std::string buffer_;  ///< what has come of the next request; of its body alone once `head_` is set
  std::optional<HTTPRequest::Ready> head_;  ///< the request whose body is still coming
  std::optional<double> by_;                ///< when the request that has begun must be whole
};

/// Serves the door to all who connect. `log` gets one line at a time.
std::unique_ptr<System::Server> serveHTTP(std::unique_ptr<System::Listener> listener,
                                          std::shared_ptr<const HTTPDoor> door, HTTPConversation::Log log,
                                          const Base::Clock& clock = Base::monotonicClock());

}  // namespace PlimMCP
