#pragma once

#include <functional>
#include <mutex>
#include <utility>
#include <vector>

namespace PlimCore {

/// A list of the newest records, newest first, that threads share. Each new state goes to the save hook, in the order
/// of the changes; readers never wait for the hook, and the hook may not add.
template <class T>
class NewestFirst {
 public:
  using Save = std::function<void(const std::vector<T>&)>;

  /// Keeps at most `kept` records, of `saved` the first.
  explicit NewestFirst(size_t kept, std::vector<T> saved = {}, Save save = {})
      : kept_(kept), save_(std::move(save)), list_(std::move(saved)) {
    cut();
  }

  std::vector<T> all() const {
    std::lock_guard hold(reading_);
    return list_;
  }

  void add(T record) {
    std::lock_guard order(changing_);
    {
      std::lock_guard hold(reading_);
      list_.insert(list_.begin(), std::move(record));
      cut();
    }
    if (save_) save_(list_);
  }

 private:
  void cut() {
    if (list_.size() > kept_) list_.erase(list_.begin() + static_cast<std::ptrdiff_t>(kept_), list_.end());
  }

  const size_t kept_;
  const Save save_;
  std::mutex changing_;  // taken before reading_
  mutable std::mutex reading_;
  std::vector<T> list_;  // read under either lock, changed under both
};

}  // namespace PlimCore
