#include "PlimHost/Capture/TextBook.h"

#include <algorithm>
#include <cstring>

#include "PlimCore/Shared/Errors.h"

namespace plim_host {

bool looksTheSame(const Desktop::Picture& a, const Desktop::Picture& b) {
  constexpr int caretWidth = 12, caretHeight = 80;
  if (a.width() != b.width() || a.height() != b.height()) return false;
  int left = a.width(), right = -1, top = -1, bottom = -1;
  for (int y = 0; y < a.height(); y++) {
    const uint8_t* one = a.pixels() + static_cast<size_t>(y) * a.stride();
    const uint8_t* other = b.pixels() + static_cast<size_t>(y) * b.stride();
    if (std::memcmp(one, other, static_cast<size_t>(a.width()) * 4) == 0) continue;
    if (top < 0) top = y;
    bottom = y;
    for (int x = 0; x < a.width(); x++) {
      if (std::memcmp(one + x * 4, other + x * 4, 4) == 0) continue;
      left = std::min(left, x);
      right = std::max(right, x);
    }
    if (right - left >= caretWidth || bottom - top >= caretHeight) return false;
  }
  return true;
}

TextBook::Page TextBook::page(uint32_t window, const std::function<Desktop::Picture()>& look,
                              const std::function<Page()>& read) {
  constexpr size_t kept = 3;
  {
    Base::Monitor::Hold hold(monitor_);
    if (!hold.wait([&]() HOLDING(monitor_) { return !isReading_; })) throw PlimCore::AgentError("the call was stopped");
    isReading_ = true;
  }
  struct Done {
    TextBook& book;
    ~Done() {
      Base::Monitor::Hold hold(book.monitor_);
      book.isReading_ = false;
      hold.changed();
    }
  } const done{*this};
  Desktop::Picture now = look();
  const auto known = std::ranges::find(entries_, window, &Entry::window);
  if (known != entries_.end() && looksTheSame(known->picture, now)) return known->page;
  if (known != entries_.end()) entries_.erase(known);
  entries_.push_front({window, std::move(now), read()});
  if (entries_.size() > kept) entries_.pop_back();
  return entries_.front().page;
}

}  // namespace plim_host
