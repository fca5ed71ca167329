#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace System::QUIC {

/// The datagrams of a connection that have not left yet, or of which the peer has not said that they arrived. On a way
/// that loses some, each of the newest group leaves more than once where there is room for it.
class Datagrams {
 public:
  struct Ended {
    uint32_t group;
    bool arrived;
    bool operator==(const Ended&) const = default;
  };

  void add(std::vector<std::string> group, uint32_t number);

  /// The next one to send; missing when there is none.
  const std::string* next();
  /// It has left under a number, which grows. True for the first time.
  bool left(uint64_t number);
  /// No packet can hold it: its group is dropped. Gives the bytes that had not left.
  size_t drop();
  /// Whether what comes next has left before, and may wait for anything else.
  bool isSpare() const { return waiting_.empty(); }

  // What became of one that has left; with the group that this ended.
  std::optional<Ended> arrived(uint64_t number);
  std::optional<Ended> lost(uint64_t number);

  void clear();

 private:
  struct Piece {
    std::string bytes;
    int flying = 0;  ///< so many have left, and nobody knows yet what became of them
    bool hasLeft = false, hasArrived = false;
  };
  struct Group {
    std::vector<Piece> pieces;
    size_t missing = 0;  ///< so many have not arrived
    bool isSpread = false;
  };
  struct Place {
    uint32_t group;
    size_t piece;
  };

  Piece* pieceAt(const Place& place);
  Piece* landed(uint64_t number, Place& place, double wasLost);
  void spread();

  std::map<uint32_t, Group> groups_;   ///< that have not ended; only the newest has its bytes
  std::deque<Place> waiting_, spare_;  ///< the spare ones leave once nothing else waits
  std::map<uint64_t, Place> flying_;
  uint32_t newest_ = 0;  ///< group of which one has left
  double loss_ = 0;      ///< the share that got lost of late
};

}  // namespace System::QUIC
