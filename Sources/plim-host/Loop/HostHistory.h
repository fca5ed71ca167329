#pragma once

#include <limits>

#include "Base/Threads/Timer.h"
#include "PlimHost/History/HistoryBook.h"

namespace plim_host {

/// The history as the host shows it.
struct HostHistory {
  /// What is kept now; any thread may call.
  std::function<HistoryBook::Logs()> logs = [] { return HistoryBook::Logs(); };
  /// The bytes of a comment's picture.
  std::function<std::optional<std::string>(const std::string& name)> picture = [](const std::string&) {
    return std::nullopt;
  };

  std::optional<Base::Timer::Alarm> refresh = {};  ///< once after several changes
  static constexpr double never = std::numeric_limits<double>::infinity();
  double restsAt = never;         ///< when a run that is shown as going on no longer counts so, in seconds since 1970
  Base::Timer::Alarm rests = {};  ///< at that moment
  // Of this desktop's own pane while it is open.
  std::optional<PlimProtocol::HistoryAsk> asked = {};
  std::optional<PlimProtocol::HistoryView> shown = {};
};

}  // namespace plim_host
