#pragma once

#include <optional>
#include <string>

#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Upkeep/HostPulse.h"
#include "PlimHost/Reports/ReportLine.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Tells a monitoring service regularly that the host runs, and first how the last run ended. Marks this run alive too.
class HostPulseSender {
 public:
  struct Services {
    const PlimCore::Policy& policy;
    const ReportLine& line;
    const Base::Clock& clock;
    const Base::WallClock& wall;
    std::optional<std::string> commit;  ///< of this build
  };

  /// Begins at once. `first` is the news of the last run; it is told until the service has it.
  HostPulseSender(Services services, std::optional<PlimCore::HostPulse::Beat> first);

 private:
  void run();
  /// False when the service did not get it.
  bool send(const PlimCore::HostPulse::Beat& beat);
  void sendRunning();

  /// Logs each problem once, until things work again.
  struct Problem {
    std::string sentence;
    std::string back;
    std::string last = {};
    void is(const std::string& text, const ReportLine& line);
    void solved(const ReportLine& line);
  };

  const Services services_;
  std::optional<PlimCore::HostPulse::Beat> news_;
  std::optional<PlimCore::BearerKey> key_;  ///< once read
  Problem beats_{"pulse: not sent: ", "pulse: back, monitor has the beat again"};
  Problem running_{"pulse: running commit not sent: ", "pulse: back, monitor has the running commit"};
  Base::Task task_;  // uses all above
};

}  // namespace plim_host
