#include "System/QUIC/Outgoing.h"

#include <algorithm>
#include <cstddef>

namespace System::QUIC {

void Outgoing::add(std::string bytes, uint64_t slot, bool isLast) {
  if (bytes.empty()) return;
  if (slot && (replace(messages_, begun_ + (partly_ ? 1 : 0), bytes, slot) || replace(last_, 0, bytes, slot))) return;
  (isLast ? last_ : messages_).push_back({std::move(bytes), slot});
}

bool Outgoing::replace(std::deque<Message>& among, size_t from, std::string& bytes, uint64_t slot) {
  const auto same = std::find_if(among.begin() + static_cast<std::ptrdiff_t>(from), among.end(),
                                 [&](const Message& each) { return each.slot == slot; });
  if (same == among.end()) return false;
  same->bytes = std::move(bytes);
  return true;
}

std::vector<std::string_view> Outgoing::next(size_t most) {
  if (begun_ == messages_.size() && !last_.empty()) {
    messages_.push_back(std::move(last_.front()));
    last_.pop_front();
  }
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
  last_.clear();
  begun_ = partly_ = confirmed_ = 0;
}

}  // namespace System::QUIC
