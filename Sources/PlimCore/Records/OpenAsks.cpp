#include "PlimCore/Records/OpenAsks.h"

#include <fmt/format.h>

#include <algorithm>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

BASE_FIELDS(OpenAsk) {
  field("id", it.id);
  field("opened", it.opened);
}

std::optional<std::string> OpenAsks::restartWaits(std::vector<OpenAsk> asks, double now, const CorePolicy& policy) {
  std::erase_if(asks, [&](const OpenAsk& ask) { return now - ask.opened >= policy.handoffRestartWait; });
  if (asks.empty()) return std::nullopt;
  std::ranges::stable_sort(asks, std::greater(), &OpenAsk::opened);
  std::string text =
      "A person is being asked to move a value; restarting plim now forgets these asks and their callers get 404 "
      "unknown_ask:\n";
  for (const OpenAsk& ask : asks) {
    text += fmt::format("  {}, asked {} s ago\n", ask.id, static_cast<int64_t>(std::max(now - ask.opened, 0.0)));
  }
  return text + fmt::format(
                    "Run it again once they are answered (or {} min after they were asked), or with --now to restart "
                    "anyway.",
                    static_cast<int64_t>(policy.handoffRestartWait / 60));
}

}  // namespace PlimCore
