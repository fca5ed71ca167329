#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace System::QUIC {

/// The datagrams of a connection that have not left yet, or of which the peer has not said that they arrived.
class Datagrams {
 public:
  struct Ended {
    uint32_t group;
    bool arrived;
    bool operator==(const Ended&) const = default;
  };

  void add(std::vector<std::string> all, uint32_t group);

  bool empty() const { return waiting_.empty(); }
  /// The next one to send; there is one.
  const std::string& next() const { return waiting_.front().bytes; }
  /// It has left under a number. True for the first time.
  bool left(uint64_t number);
  /// It is dropped, since no packet can hold it. True when it had not left before.
  bool drop();

  // What became of one that has left; with the group that this ended.
  std::optional<Ended> arrived(uint64_t number);
  std::optional<Ended> lost(uint64_t number);

  void clear();

 private:
  struct Datagram {
    std::string bytes;
    uint32_t group = 0;
    bool isAgain = false;
  };

  std::optional<Ended> settle(uint32_t group, bool arrived);

  std::deque<Datagram> waiting_;
  std::map<uint64_t, Datagram> flying_;  ///< by number; only those of the newest group have their bytes
  std::map<uint32_t, size_t> open_;      ///< how many datagrams of a group have not arrived
  uint32_t newest_ = 0;                  ///< group of which one has left
};

}  // namespace System::QUIC
