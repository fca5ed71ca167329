#pragma once

#include <memory>
#include <mutex>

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
  std::mutex lock_;
  size_t kept_ = 0;   // of whole messages; guarded by lock_, as all below
  size_t begun_ = 0;  // of the next message
  size_t given_ = 0;  // of those, for which the peer has its room back already
  bool trusted_ = false;
};

}  // namespace PlimLink
