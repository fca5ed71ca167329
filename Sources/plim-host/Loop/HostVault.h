#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/SharedWork.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimHost/Person/ListFile.h"
#include "PlimHost/Vault/HealthCheck.h"

namespace Desktop {
class Session;
}
namespace PlimCore {
class SwitchStore;
struct Policy;
}  // namespace PlimCore
namespace PlimVault {
class E2EStore;
}
namespace System {
class Keychain;
namespace HTTPS {
class Caller;
}
}  // namespace System

namespace plim_host {

struct Host;

/// Whether agents may see anything: not before it was looked whether the vault can be read, and not while its key waits
/// for the person's password. Any thread may call.
class VaultSight {
 public:
  /// Waits for the first look.
  bool isBlind() const;
  /// Whether that is news.
  bool set(bool isBlind);

 private:
  mutable Base::Monitor monitor_;
  std::optional<bool> isBlind_ GUARDED_BY(monitor_);
};

/// What the person keeps, built once: filter, sink and tools all work on the same store.
struct HostVault {
  /// Told of changes; they return at once.
  struct Told {
    std::function<void(bool open)> lock;
    std::function<void()> used;
    std::function<void()> changed;                                     ///< an item was kept, changed or removed
    std::function<void(const std::vector<std::string>&)> joined = {};  ///< names of devices that others let in
  };
  /// `lookEvery`: seconds until it is read again when that failed, or when other devices can write there.
  HostVault(const PlimCore::Policy& policy, const System::HTTPS::Caller& web, Told told, double lookEvery = 60);

  /// Locks the vault when the screen locks and before the machine sleeps.
  void lockWith(Desktop::Session& session) const;
  /// Turns the lock on where the person's settings do by now, whichever program wrote them.
  void lockAsChosen(const PlimCore::Policy& policy) const;
  /// For the secret filter.
  PlimCore::RuleFilter::Parts parts() const;

  const std::shared_ptr<const System::Keychain> keychain;  ///< of the person who runs the host
  const std::shared_ptr<VaultSight> sight = std::make_shared<VaultSight>();
  const std::shared_ptr<PlimCore::VaultDigests> digests;
  const std::shared_ptr<PlimCore::SeenSecrets> seen;  ///< what else agents do not read
  std::shared_ptr<PlimVault::E2EStore> shared;        ///< the vault that devices share; missing while it is off
  const std::shared_ptr<PlimCore::SwitchStore> store;
  std::atomic<int64_t> writes = 0;  ///< of this program, so far
  /// Reads it for the rows. Whoever asks for that has something to do on the loop once they are shown.
  Base::SharedWork<std::function<void(Host&)>> showing;
  HealthCheck health;
  const std::shared_ptr<PlimCore::VaultGate> gate;
  const std::shared_ptr<PlimCore::VaultHolds> holds;
  const ListFile<PlimCore::VaultUse> usesFile;
  const std::shared_ptr<PlimCore::VaultUses> uses;
  ListWriter<PlimCore::VaultUse> usesWriter;  ///< ends before the uses, which it reads for the last time then
  Base::Task reading;                         ///< of all values, so that the filter knows them
};

}  // namespace plim_host
