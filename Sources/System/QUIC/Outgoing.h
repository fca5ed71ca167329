#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

namespace System::QUIC {

/// The bytes of a stream that the peer has not confirmed yet.
class Outgoing {
 public:
  /// Those with a slot take the place of one with the same that has not begun to leave. The last ones leave once
  /// nothing else waits.
  void add(std::string bytes, uint64_t slot, bool isLast);
  /// The next pieces to send, at most `most` of them. They stay where they are until they are confirmed.
  std::vector<std::string_view> next(size_t most);
  /// So many bytes of `next` have left.
  void left(size_t count);
  /// The peer has so many bytes more.
  void confirmed(size_t count);

  bool waits() const { return begun_ < messages_.size() || !last_.empty(); }
  bool empty() const { return messages_.empty() && last_.empty(); }
  void clear();

 private:
  struct Message {
    std::string bytes;
    uint64_t slot;
  };

  static bool replace(std::deque<Message>& among, size_t from, std::string& bytes, uint64_t slot);

  std::deque<Message> messages_, last_;
  size_t begun_ = 0;      ///< messages that have left whole
  size_t partly_ = 0;     ///< bytes that have left of the one behind them
  size_t confirmed_ = 0;  ///< bytes that the peer has of the first
};

}  // namespace System::QUIC
