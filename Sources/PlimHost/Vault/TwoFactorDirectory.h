#pragma once

#include <memory>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimFill/Health/TwoFactorSites.h"

namespace PlimCore {
struct Policy;
}
namespace System::HTTPS {
class Caller;
}

namespace plim_host {

/// The public list of sites that offer one-time codes, fetched once a day at most. Any thread may call.
class TwoFactorDirectory {
 public:
  TwoFactorDirectory(const PlimCore::Policy& policy, const System::HTTPS::Caller& web, const Base::Clock& clock)
      : policy_(policy), web_(web), clock_(clock) {}

  /// Waits for the list when there is none of today; gives an older one when it does not come, or nothing.
  std::shared_ptr<const PlimFill::TwoFactorSites> sites();

 private:
  const PlimCore::Policy& policy_;
  const System::HTTPS::Caller& web_;
  const Base::Clock& clock_;
  Base::Monitor monitor_;
  std::shared_ptr<const PlimFill::TwoFactorSites> held_ GUARDED_BY(monitor_);
  double fetched_ GUARDED_BY(monitor_) = 0;
};

}  // namespace plim_host
