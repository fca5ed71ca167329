#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

#include "Base/JSON/JSON.h"
#include "Base/Threads/Monitor.h"

namespace PlimMCP {

/// What each caller's tool calls came to since the host started. Any thread may use it.
class UsageBook {
 public:
  struct Totals {
    int64_t calls = 0;
    int64_t failed = 0;
    int64_t bytes = 0;   ///< of the results as JSON
    int64_t images = 0;  ///< in the results
    double since = 0;    ///< the time of the first call on the runner's clock
    bool operator==(const Totals&) const = default;
  };
  struct Call {
    bool failed = false;
    int64_t bytes = 0;
    int64_t images = 0;
  };

  void add(const std::string& caller, const Call& call, double now);
  std::optional<Totals> totals(const std::string& caller) const;

  /// The totals as the caller reads them.
  static Base::JSON json(const std::string& caller, const std::optional<Totals>& totals, double now);

 private:
  mutable Base::Monitor monitor_;
  std::map<std::string, Totals> totals_ GUARDED_BY(monitor_);
};

}  // namespace PlimMCP
