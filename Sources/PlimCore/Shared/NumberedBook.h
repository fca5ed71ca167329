#pragma once

#include <algorithm>
#include <functional>
#include <limits>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"

namespace PlimCore {

/// Records with ids such as "c1", "c2", newest first, that threads share. The hook is told of each change, in the order
/// of the changes; it may read the book but not change it. What it throws undoes the change and goes to the caller.
template <class T>
class NumberedBook {
 public:
  using Changed = std::function<void(const std::vector<T>& all, const std::vector<T>& dropped)>;

  /// Keeps at most `kept` records, of `saved` the first. New ids follow the highest of all saved.
  NumberedBook(char letter, size_t kept, std::vector<T> saved, Changed changed)
      : letter_(letter), kept_(kept), changed_(std::move(changed)), list_(std::move(saved)) {
    for (const T& each : list_) next_ = std::max(next_, numberAfter(each.id));
    cut();
  }

  /// Each new id gets a higher number than `taken` gives then. It may read the book but not change it.
  void goOnAfter(std::function<int64_t()> taken) {
    Base::Monitor::Hold order(changing_);
    taken_ = std::move(taken);
  }

  std::vector<T> all() const {
    Base::Monitor::Hold hold(reading_);
    return list_;
  }
  /// Those that `holds`, oldest first.
  template <class Holds>
  std::vector<T> oldestFirst(Holds holds) const {
    std::vector<T> found;
    Base::Monitor::Hold hold(reading_);
    std::copy_if(list_.rbegin(), list_.rend(), std::back_inserter(found), holds);
    return found;
  }

  T add(T record) {
    Base::Monitor::Hold order(changing_);
    if (taken_) next_ = std::max(next_, following(taken_()));
    record.id = letter_ + std::to_string(next_);
    next_ = following(next_);
    std::vector<T> dropped;
    {
      Base::Monitor::Hold hold(reading_);
      list_.insert(list_.begin(), record);
      dropped = cut();
    }
    tell(dropped, [&] {
      list_.erase(list_.begin());
      std::ranges::move(dropped, std::back_inserter(list_));
    });
    return record;
  }

  /// The changed record; missing when there is none of that id.
  template <class Change>
  std::optional<T> change(const std::string& id, Change change) {
    Base::Monitor::Hold order(changing_);
    auto found = std::find_if(list_.begin(), list_.end(), [&](const T& each) { return each.id == id; });
    if (found == list_.end()) return std::nullopt;
    T before = *found;
    {
      Base::Monitor::Hold hold(reading_);
      change(*found);
    }
    tell({}, [&] { *found = std::move(before); });
    return *found;
  }

 private:
  template <class Undo>
  void tell(const std::vector<T>& dropped, Undo undo) {
    try {
      if (changed_) changed_(list_, dropped);
    } catch (...) {
      Base::Monitor::Hold hold(reading_);
      undo();
      throw;
    }
  }

  static int64_t numberAfter(std::string_view id) {
    size_t first = Base::first(id, 1).size();
    return following(Base::wholeNumber(id.substr(first)).value_or(0));
  }
  static int64_t following(int64_t number) {
    return number < std::numeric_limits<int64_t>::max() ? number + 1 : number;
  }

  std::vector<T> cut() {
    if (list_.size() <= kept_) return {};
    auto end = list_.begin() + static_cast<std::ptrdiff_t>(kept_);
    std::vector<T> dropped(std::make_move_iterator(end), std::make_move_iterator(list_.end()));
    list_.erase(end, list_.end());
    return dropped;
  }

  const char letter_;
  const size_t kept_;
  const Changed changed_;
  Base::Monitor changing_;  // taken before reading_
  mutable Base::Monitor reading_;
  std::vector<T> list_;  // read under either lock, changed under both
  int64_t next_ GUARDED_BY(changing_) = 1;
  std::function<int64_t()> taken_ GUARDED_BY(changing_);
};

}  // namespace PlimCore
