#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Base/Text/Coding.h"
#include "Base/Time/Clock.h"
#include "PlimMCP/Keys/RecordStore.h"
#include "PlimMCP/Keys/Tokens.h"

namespace PlimMCP {

/// What the books of keys have in common. A book reads its store for every question, so a key that was cut off
/// elsewhere is refused at once. Any thread may use it.
template <class Key, class Store = RecordStore<Key>>
class CredentialBook {
 public:
  /// Both outlive the book.
  CredentialBook(const Base::WallClock& clock, Store& store) : clock_(clock), store_(store) {}

  Store& store() const { return store_; }
  std::vector<Key> all() const { return store_.load(); }
  /// The key with that secret.
  std::optional<Key> holder(const std::string& value) const {
    const std::string hash = tokenHash(value);
    for (Key& key : store_.load()) {
      if (Base::sameInConstantTime(key.hash, hash)) return std::move(key);
    }
    return std::nullopt;
  }
  /// Whether that very key is still good.
  bool has(const Key& key) const {
    return std::ranges::any_of(all(), [&](const Key& each) { return each.id == key.id && each.hash == key.hash; });
  }
  /// False when the book could not be written; then it is as it was.
  bool cut(const std::string& id) const {
    return store_.change(
        [&](std::vector<Key>& keys) { std::erase_if(keys, [&](const Key& key) { return key.id == id; }); });
  }

 protected:
  const Base::WallClock& clock_;
  Store& store_;
};

}  // namespace PlimMCP
