#pragma once

#include <algorithm>
#include <deque>
#include <functional>
#include <iterator>
#include <utility>
#include <vector>

#include "Base/Threads/Monitor.h"

namespace PlimCore {

/// A list of the newest records, newest first, that threads share. The save hook is told after each change, one change
/// after the other; readers never wait for it, and it may read the list but not add.
template <class T>
class NewestFirst {
 public:
  using Save = std::function<void()>;

  /// Keeps at most `kept` records, of `saved` the first.
  explicit NewestFirst(size_t kept, std::vector<T> saved = {}, Save save = {})
      : kept_(kept),
        save_(std::move(save)),
        list_(std::make_move_iterator(saved.begin()),
              std::make_move_iterator(saved.begin() + static_cast<std::ptrdiff_t>(std::min(kept, saved.size())))) {}

  std::vector<T> all() const {
    Base::Monitor::Hold hold(reading_);
    return {list_.begin(), list_.end()};
  }

  T newest() const {
    Base::Monitor::Hold hold(reading_);
    return list_.front();
  }

  void add(T record) {
    Base::Monitor::Hold order(changing_);
    {
      Base::Monitor::Hold hold(reading_);
      list_.push_front(std::move(record));
      if (list_.size() > kept_) list_.pop_back();
    }
    if (save_) save_();
  }

 private:
  const size_t kept_;
  const Save save_;
  Base::Monitor changing_;  // taken before reading_
  mutable Base::Monitor reading_;
  std::deque<T> list_ GUARDED_BY(reading_);
};

}  // namespace PlimCore
