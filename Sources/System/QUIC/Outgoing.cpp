#include "System/QUIC/Outgoing.h"

#include <algorithm>
#include <cstddef>

namespace System::QUIC {

void Outgoing::add(std::string bytes, uint64_t slot) {
  if (bytes.empty()) return;
  if (slot) {
    const auto waiting = messages_.begin() + static_cast<std::ptrdiff_t>(begun_ + (partly_ ? 1 : 0));
    const auto same = std::find_if(waiting, messages_.end(), [&](const Message& each) { return each.slot == slot; });
    if (same != messages_.end()) {
      same->bytes = std::move(bytes);
      return;
    }
  }
  messages_.push_back({std::move(bytes), slot});
}

std::vector<std::string_view> Outgoing::next(size_t most) const {
  std::vector<std::string_view> pieces;
  for (size_t i = begun_; i < messages_.size() && pieces.size() < most; i++) {
    pieces.push_back(std::string_view(messages_[i].bytes).substr(i == begun_ ? partly_ : 0));
  }
  return pieces;
}

void Outgoing::left(size_t count) {
  partly_ += count;
  while (begun_ < messages_.size() && partly_ >= messages_[begun_].bytes.size()) {
    partly_ -= messages_[begun_].bytes.size();
    begun_++;
  }
}

void Outgoing::confirmed(size_t count) {
  confirmed_ += count;
  while (begun_ > 0 && confirmed_ >= messages_.front().bytes.size()) {
    confirmed_ -= messages_.front().bytes.size();
    messages_.pop_front();
    begun_--;
  }
}

void Outgoing::clear() {
  messages_.clear();
  begun_ = partly_ = confirmed_ = 0;
}

}  // namespace System::QUIC
