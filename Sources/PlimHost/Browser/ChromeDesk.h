#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/JSON.h"
#include "Base/Threads/Monitor.h"
#include "PlimHost/Browser/HandsFeed.h"

namespace plim_host {

/// Gives the extension in the person's own browser commands for one tab, and matches its answers to them. Any thread.
class ChromeDesk {
 public:
  ChromeDesk(HandsFeed& feed, const PlimCore::TimeSource& clock) : feed_(feed), clock_(clock) {}

  /// The answer as a JSON text; missing when none came within so many seconds.
  std::optional<std::string> run(const std::string& tab, const Base::JSON& op, double wait);
  /// An answer of the extension. What nobody waits for is dropped.
  void settle(std::string_view answer);

 private:
  using Open = std::shared_ptr<Base::Answer<std::string>>;

  HandsFeed& feed_;
  const PlimCore::TimeSource& clock_;
  Base::Monitor monitor_;
  std::map<std::string, Open, std::less<>> open_ GUARDED_BY(monitor_);  // by the command's id
};

}  // namespace plim_host
