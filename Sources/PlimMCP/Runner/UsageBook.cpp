#include "PlimMCP/Runner/UsageBook.h"

#include <cmath>

namespace PlimMCP {

void UsageBook::add(const std::string& caller, const Call& call, double now) {
  Base::Monitor::Hold hold(monitor_);
  Totals& totals = totals_.try_emplace(caller, Totals{.since = now}).first->second;
  totals.calls += 1;
  totals.failed += call.failed;
  totals.bytes += call.bytes;
  totals.images += call.images;
}

std::optional<UsageBook::Totals> UsageBook::totals(const std::string& caller) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = totals_.find(caller);
  return found == totals_.end() ? std::nullopt : std::optional(found->second);
}

Base::JSON UsageBook::json(const std::string& caller, const std::optional<Totals>& totals, double now) {
  if (!totals) return {{"caller", caller}, {"calls", 0}};
  return {{"caller", caller},
          {"calls", totals->calls},
          {"failed", totals->failed},
          {"bytes", totals->bytes},
          {"images", totals->images},
          {"minutes", std::round((now - totals->since) / 60)},
          {"note", "this caller's calls before this one, since plim-host started; bytes / 4 is about the text tokens"}};
}

}  // namespace PlimMCP
