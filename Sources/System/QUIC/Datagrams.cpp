#include "System/QUIC/Datagrams.h"

#include <utility>

namespace System::QUIC {
namespace {

constexpr double hardlyAny = 0.006;  // below, losses are left to be repaired when they happen
constexpr double fewEnough = 0.005;  // a group may so rarely miss one
constexpr int mostCopies = 4;
constexpr double memory = 1.0 / 200;  // the weight of the last datagram

}  // namespace

void Datagrams::add(std::vector<std::string> group, uint32_t number) {
  if (group.empty()) return;
  Group& made = groups_[number] = {.pieces = std::vector<Piece>(group.size()), .missing = group.size()};
  for (size_t i = 0; i < group.size(); i++) {
    made.pieces[i].bytes = std::move(group[i]);
    waiting_.push_back({number, i});
  }
}

Datagrams::Piece* Datagrams::pieceAt(const Place& place) {
  const auto found = groups_.find(place.group);
  return found == groups_.end() ? nullptr : &found->second.pieces[place.piece];
}

const std::string* Datagrams::next() {
  if (waiting_.empty() && spare_.empty()) spread();
  for (std::deque<Place>* places : {&waiting_, &spare_}) {
    while (!places->empty()) {
      const Piece* piece = pieceAt(places->front());
      if (piece && !piece->hasArrived) return &piece->bytes;
      places->pop_front();
    }
  }
  return nullptr;
}

/// All of the newest group have left: they do once more, as often as the way loses some.
void Datagrams::spread() {
  const auto newest = groups_.find(newest_);
  if (loss_ < hardlyAny || newest == groups_.end() || std::exchange(newest->second.isSpread, true)) return;
  const size_t count = newest->second.pieces.size();
  double missing = loss_ * double(count);
  for (int copies = 1; copies < mostCopies && missing > fewEnough; copies++, missing *= loss_) {
    for (size_t i = 0; i < count; i++) spare_.push_back({newest_, i});
  }
}

bool Datagrams::left(uint64_t number) {
  std::deque<Place>& places = waiting_.empty() ? spare_ : waiting_;
  const Place place = places.front();
  places.pop_front();
  if (place.group != newest_) {
    const auto before = groups_.find(std::exchange(newest_, place.group));
    if (before != groups_.end()) {
      for (Piece& each : before->second.pieces) each.bytes = {};
    }
    spare_.clear();
  }
  flying_.emplace(number, place);
  Piece& piece = *pieceAt(place);
  piece.flying++;
  return !std::exchange(piece.hasLeft, true);
}

size_t Datagrams::drop() {
  size_t bytes = 0;
  const auto group = groups_.extract((waiting_.empty() ? spare_ : waiting_).front().group);
  for (const Piece& each : group.mapped().pieces) bytes += each.hasLeft ? 0 : each.bytes.size();
  return bytes;
}

Datagrams::Piece* Datagrams::landed(uint64_t number, Place& place, double wasLost) {
  const auto found = flying_.extract(number);
  if (!found) return nullptr;
  loss_ += (wasLost - loss_) * memory;
  place = found.mapped();
  Piece* piece = pieceAt(place);
  if (piece) piece->flying--;
  return piece;
}

std::optional<Datagrams::Ended> Datagrams::arrived(uint64_t number) {
  Place place;
  Piece* piece = landed(number, place, 0);
  if (!piece || std::exchange(piece->hasArrived, true)) return std::nullopt;
  piece->bytes = {};
  if (--groups_.at(place.group).missing > 0) return std::nullopt;
  groups_.erase(place.group);
  return Ended{place.group, true};
}

std::optional<Datagrams::Ended> Datagrams::lost(uint64_t number) {
  Place place;
  const Piece* piece = landed(number, place, 1);
  if (!piece || piece->hasArrived || piece->flying > 0) return std::nullopt;
  if (place.group == newest_) {
    waiting_.push_front(place);
    return std::nullopt;
  }
  groups_.erase(place.group);
  return Ended{place.group, false};
}

void Datagrams::clear() {
  groups_.clear();
  waiting_.clear();
  spare_.clear();
  flying_.clear();
}

}  // namespace System::QUIC
