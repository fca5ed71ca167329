#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <vector>

namespace PlimCore {

struct CorePolicy;

/// The keys that a device holds down, by their USB numbers.
class HeldKeys {
 public:
  struct Modifiers {
    bool control = false, shift = false, option = false, command = false;

    /// Whether other keys are shortcuts with them.
    bool makeShortcuts() const { return control || option || command; }
    bool operator==(const Modifiers&) const = default;
  };
  struct Stroke {
    uint16_t usage = 0;
    bool down = false;
    Modifiers modifiers;  ///< held once the stroke has taken effect
    bool operator==(const Stroke&) const = default;
  };

  const std::set<uint16_t>& down() const { return down_; }
  Modifiers modifiers() const;
  /// Missing for the release of a key that was not held.
  std::optional<Stroke> key(uint16_t usage, bool down);
  /// The other keys first, so that none is let go without its modifiers.
  std::vector<Stroke> releaseAll();

 private:
  std::set<uint16_t> down_;
};

/// Counts the presses of a double or triple click. Times are seconds on one monotonic clock.
class ClickCount {
 public:
  explicit ClickCount(const CorePolicy& policy) : policy_(policy) {}

  /// `fresh`: the press begins a new count in any case.
  int64_t down(double x, double y, double now, bool fresh);
  /// Missing before the first press.
  std::optional<int64_t> current() const { return last_ ? std::optional(last_->count) : std::nullopt; }

 private:
  struct Press {
    double at, x, y;
    int64_t count;
  };

  const CorePolicy& policy_;
  std::optional<Press> last_;
};

}  // namespace PlimCore
