#pragma once

#include <functional>
#include <optional>
#include <stop_token>
#include <string>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "PlimHost/Review/ReviewAlerts.h"
#include "PlimHost/Review/ReviewDevices.h"
#include "PlimVault/Service/HTTPVaultServer.h"
#include "PlimWords/Phrase.h"
#include "System/Crypto/P256.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Links a device that runs an app in review mode: the person types a code there that this machine shows, and both meet
/// in a mailbox of the rendezvous service.
class ReviewPair {
 public:
  /// References outlive the pairing.
  struct Services {
    const PlimCore::Policy& policy;
    ReviewDevices& devices;
    const System::HTTPS::Caller& web;
    ReviewAlerts& alerts;
    const Base::Clock& clock;
    const Base::WallClock& wall;
    std::function<void(const std::string&)> log;
    PlimWords::Lang lang;                ///< the person's
    std::optional<std::string> machine;  ///< the name that the person gave it
  };

  explicit ReviewPair(Services services) : services_(std::move(services)), server_(services_.policy, services_.web) {}
  ~ReviewPair();

  /// Shows a new code and returns; one that was shown before counts no more. `host` is the host key's fingerprint, by
  /// which the rendezvous service knows this machine; missing when it does not.
  void start(const std::optional<std::string>& host);

 private:
  struct Ended;
  struct Meeting {
    PlimCore::ReviewCode code;
    System::P256Key key;  ///< this machine's
    PlimCore::ReviewInvite invite;
    std::stop_token cancelled;
  };

  std::optional<System::P256Key> key();
  void pair(const Meeting& meeting);
  PlimCore::ReviewDevice meet(const Meeting& meeting);
  void post(const std::string& invite, const std::string& id);
  std::optional<Base::Data> answer(const std::string& id);
  bool confirmed(const PlimCore::ReviewHello& hello, double until, const std::stop_token& cancelled);
  PlimCore::ReviewDevice add(const PlimCore::ReviewHello& hello);
  ReviewAlert window(const PlimWords::Phrase& text, const std::string& code = {}) const;
  void alert(const PlimWords::Phrase& text, const std::string& code = {});

  const Services services_;
  PlimVault::HTTPVaultServer server_;
  Base::Monitor monitor_;  // held while the windows change, so that an old pairing never closes a new code
  std::stop_source waiting_ GUARDED_BY(monitor_);  // ends the pairing under way
  Base::Tasks pairings_{"plim.review"};
};

}  // namespace plim_host
