#include "System/QUIC/Datagrams.h"

#include <utility>

namespace System::QUIC {

void Datagrams::add(std::vector<std::string> all, uint32_t group) {
  if (!all.empty()) open_[group] = all.size();
  for (std::string& each : all) waiting_.push_back({std::move(each), group});
}

bool Datagrams::left(uint64_t number) {
  Datagram datagram = std::move(waiting_.front());
  waiting_.pop_front();
  if (datagram.group != newest_) {
    newest_ = datagram.group;
    for (auto& [sent, each] : flying_) each.bytes = {};
  }
  const bool isFirst = !datagram.isAgain;
  flying_[number] = std::move(datagram);
  return isFirst;
}

bool Datagrams::drop() {
  const bool isFirst = !waiting_.front().isAgain;
  open_.erase(waiting_.front().group);
  waiting_.pop_front();
  return isFirst;
}

std::optional<Datagrams::Ended> Datagrams::arrived(uint64_t number) {
  const auto found = flying_.extract(number);
  return found ? settle(found.mapped().group, true) : std::nullopt;
}

std::optional<Datagrams::Ended> Datagrams::lost(uint64_t number) {
  auto found = flying_.extract(number);
  if (!found) return std::nullopt;
  Datagram& datagram = found.mapped();
  if (datagram.group != newest_) return settle(datagram.group, false);
  datagram.isAgain = true;
  waiting_.push_front(std::move(datagram));
  return std::nullopt;
}

std::optional<Datagrams::Ended> Datagrams::settle(uint32_t group, bool arrived) {
  const auto found = open_.find(group);
  if (found == open_.end() || (arrived && --found->second > 0)) return std::nullopt;
  open_.erase(found);
  return Ended{group, arrived};
}

void Datagrams::clear() {
  waiting_.clear();
  flying_.clear();
  open_.clear();
}

}  // namespace System::QUIC
