#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"

namespace PlimCore {

/// Finds the vault's values in texts without holding one: it knows of each only its length and a salted digest, which
/// mean nothing outside of this process. Any thread may call.
class VaultDigests {
 public:
  struct Digest {
    uint64_t hash = 0;
    size_t count = 0;  ///< bytes of the text
    auto operator<=>(const Digest&) const = default;
  };

  /// Texts of fewer than `minChars` characters are never known; `noteWordMin` is the shortest word of a note that is.
  VaultDigests(size_t minChars, size_t noteWordMin);

  Digest digest(std::string_view text) const;
  /// Replaces what is known under a key.
  void set(const std::string& key, const std::vector<std::string>& values);
  void remove(const std::string& key) { set(key, {}); }
  void move(const std::string& key, const std::string& to);
  /// Forgets the keys with that prefix that are not in `only`.
  void keep(std::string_view prefix, const std::set<std::string>& only);

  bool holds(std::string_view text) const;
  bool isEmpty() const;
  /// Where known values stand, in order and without overlaps.
  std::vector<Base::Range> ranges(std::string_view text) const;

  const size_t minChars;
  const size_t noteWordMin;

 private:
  class Index;

  std::shared_ptr<const Index> index() const;
  void rebuild();  // under mutex_

  const uint64_t salt_;
  mutable std::mutex mutex_;
  std::map<std::string, std::set<Digest>> byKey_;
  std::shared_ptr<const Index> all_;  // swapped whole
};

}  // namespace PlimCore
