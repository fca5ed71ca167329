#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "PlimMCP/Door/ChunkedBody.h"
#include "PlimMCP/Door/HTTPDoor.h"
#include "System/Net/Server.h"

namespace PlimMCP {

/// Reads one request after the other from a connection and writes the door's answer to each.
class HTTPConversation : public System::Conversation {
 public:
  using Log = std::function<void(const std::string&)>;

  /// How much of HTTPLimits::fromStrangers the conversations of one server hold.
  using FromStrangers = std::shared_ptr<std::atomic<size_t>>;

  /// `ofStrangers` takes what anybody can cause who reaches the door.
  HTTPConversation(std::shared_ptr<const HTTPDoor> door, Log log, Log ofStrangers, const Base::Clock& clock,
                   FromStrangers fromStrangers)
      : door_(std::move(door)),
        log_(std::move(log)),
        ofStrangers_(std::move(ofStrangers)),
        clock_(clock),
        fromStrangers_(std::move(fromStrangers)) {}
  ~HTTPConversation() override { count(0); }

  Next heard(System::Stream& stream) override;

 private:
  enum class State { reading, ending, ended };

  void answerAll(System::Stream& stream);
  bool beginNext(System::Stream& stream);
  void begin(HTTPRequest::Ready head, System::Stream& stream);
  bool unchunk(System::Stream& stream);
  HTTPRequest takeRequest();
  void upload(System::Stream& stream);
  bool handOn(std::string_view bytes, System::Stream& stream);
  void answer(const HTTPRequest& request, System::Stream& stream);
  void answer(const HTTPRequest& request, HTTPResponse response, System::Stream& stream);
  HTTPResponse ask(const HTTPRequest& request) const;
  void send(const HTTPResponse& response, System::Stream& stream, bool withBody = true);
  void sendLast(HTTPResponse response, System::Stream& stream, bool withBody = true);
  void count(size_t bytes);
  void keepBounded(System::Stream& stream);

  const std::shared_ptr<const HTTPDoor> door_;
  const Log log_, ofStrangers_;
  const Base::Clock& clock_;
  const FromStrangers fromStrangers_;
  size_t counted_ = 0;  ///< of this one there
  State state_ = State::reading;
  std::string buffer_;  ///< what has come of the next request; of its body alone once `head_` is set
  std::optional<HTTPRequest::Ready> head_;  ///< the request whose body is still coming; `length` counts what is missing
  std::optional<ChunkedBody> chunks_;       ///< reads that body, while it comes in chunks …
  std::string body_;                        ///< … and this is what they held so far
  std::unique_ptr<Upload> upload_;          ///< takes that body, when it is a file
  bool isKnown_ = false;                    ///< the door has let its sender in
  std::optional<pid_t> peer_;               ///< the process that sends, once somebody asked; 0 where nobody can tell
  std::optional<double> by_;                ///< when the request that has begun must be whole
};

/// Serves the door to all who connect. `log` gets one line at a time.
std::unique_ptr<System::Server> serveHTTP(std::unique_ptr<System::Listener> listener,
                                          std::shared_ptr<const HTTPDoor> door, HTTPConversation::Log log,
                                          const Base::Clock& clock = Base::monotonicClock(),
                                          size_t mostConnections = System::Server::mostConnections());

}  // namespace PlimMCP
