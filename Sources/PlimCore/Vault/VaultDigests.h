#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Text/Pattern.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Secrets/KnownTexts.h"

namespace PlimCore {

struct HostPolicy;

/// Finds the vault's values in texts without holding one: it knows of each only what KnownTexts does. Values that could
/// be guessed are known, but not looked for: whoever wrote guesses would read which one is covered. Any thread may
/// call.
class VaultDigests {
 public:
  /// Texts of fewer than `minChars` characters are never known; `noteWordMin` is the shortest word of a note that is.
  VaultDigests(size_t minChars, size_t noteWordMin);
  explicit VaultDigests(const HostPolicy& policy);

  /// Replaces what is known under a key.
  void set(const std::string& key, const std::vector<std::string>& values);
  void remove(const std::string& key) { set(key, {}); }
  /// Says that what lies under the key is no secret, though it may look like one.
  void setOpen(const std::string& key, const std::string& value);
  void move(const std::string& key, const std::string& to);
  /// Forgets the keys with that prefix that are not in `only`.
  void keep(std::string_view prefix, const std::set<std::string>& only);

  bool holds(std::string_view text) const { return !keysOf(text).empty(); }
  bool isEmpty() const { return known()->isEmpty(); }
  /// Whether the whole text was said to be no secret.
  bool isOpen(std::string_view text) const;
  /// Where known values stand, in order and without overlaps.
  std::vector<Base::Range> ranges(std::string_view text) const;
  /// All that is looked for now; it does not change any more.
  std::shared_ptr<const KnownTexts> known() const;
  /// Every key under which a text is known.
  std::vector<std::string> keysOf(std::string_view text) const;

  const size_t minChars;
  const size_t noteWordMin;

 private:
  struct Known {
    std::map<KnownTexts::Entry, bool> entries;  ///< with whether it could be guessed
    std::vector<LooseTexts::Form> loose;
  };

  const uint64_t salt_;
  mutable Base::Monitor monitor_;
  std::map<std::string, Known> byKey_ GUARDED_BY(monitor_);
  std::map<std::string, KnownTexts::Entry> open_ GUARDED_BY(monitor_);  // by key too
  mutable std::shared_ptr<const KnownTexts> all_ GUARDED_BY(monitor_);  // missing after a change, until somebody asks
};

}  // namespace PlimCore
