#pragma once

#include <cstdint>
#include <map>
#include <optional>

#include "Base/Threads/Monitor.h"

namespace PlimMCP {

/// How far the last cards of sign-ins got, to tell an agent why nobody answered. Any thread may use it.
class CardReaches {
 public:
  struct Reach {
    int64_t connected = 0;  ///< devices, when the card was handed out
    int64_t pushed = 0;     ///< notifications that were sent for it
    bool shown = false;
    bool operator==(const Reach&) const = default;
  };

  void set(int64_t card, Reach reach);
  std::optional<Reach> reach(int64_t card) const;

 private:
  static constexpr size_t kept = 64;

  mutable Base::Monitor monitor_;
  std::map<int64_t, Reach> seen_ GUARDED_BY(monitor_);
};

}  // namespace PlimMCP
