#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Base/Threads/Monitor.h"
#include "System/Net/Stream.h"

namespace PlimLink {

/// A plain TCP connection whose peer speaks in lines of text at first. What comes behind them may be anything.
class TCPStream {
 public:
  /// Throws NetError when there is no connection in so many seconds.
  TCPStream(const std::string& host, uint16_t port, double seconds);

  void send(std::string_view bytes, const System::Limit& limit = {}) { stream_->write(bytes, limit); }
  /// The next line, without its line feed; missing once the peer has ended. Throws NetError, also when more than `max`
  /// bytes have come without a line feed. What a limit interrupts is read on by the next call.
  std::optional<std::string> line(size_t max, const System::Limit& limit = {});

  /// Moves bytes both ways until the server has said all that it wanted, or either connection breaks. What the client
  /// sent behind its lines goes first. `ended` is called before the server hears that the client has ended, and may
  /// wait for as long as that is to be kept from it, or until the server has ended.
  static void join(TCPStream& client, TCPStream& server,
                   const std::function<void(const Base::Answer<bool>& serverEnded)>& ended = {});

 private:
  void pump(TCPStream& into, const std::function<void()>& ended = {});
  void close() { stream_->close(); }

  std::unique_ptr<System::Stream> stream_;
  std::string buffer_;  ///< that came and nobody took
};

}  // namespace PlimLink
