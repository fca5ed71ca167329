#pragma once

#include <memory>

#include "Base/Threads/Monitor.h"
#include "System/QUIC/QUIC.h"

namespace PlimLink {

/// How much a peer may send: no more than is dealt with, but for one message that is longer than what fits at a time.
/// Any thread.
class PeerRoom : public std::enable_shared_from_this<PeerRoom> {
 public:
  explicit PeerRoom(std::shared_ptr<System::QUIC::Connection> connection) : connection_(std::move(connection)) {}

  /// A whole message of that size has come. The peer gets its room back when the result is let go.
  std::shared_ptr<void> keep(size_t size);
  /// So many bytes of the next message have come.
  void began(size_t bytes);
  /// Long messages are welcome from now on.
  void trust();

 private:
  void settle(size_t kept, size_t owed);

  const std::shared_ptr<System::QUIC::Connection> connection_;
  Base::Monitor monitor_;
  size_t kept_ GUARDED_BY(monitor_) = 0;   // of whole messages
  size_t begun_ GUARDED_BY(monitor_) = 0;  // of the next message
  size_t given_ GUARDED_BY(monitor_) = 0;  // of those, for which the peer has its room back already
  bool trusted_ GUARDED_BY(monitor_) = false;
};

}  // namespace PlimLink
