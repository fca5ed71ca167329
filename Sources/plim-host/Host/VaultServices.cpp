#include "plim-host/Host/VaultServices.h"

#include "Desktop/Session/Session.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/Vault/VaultPlaces.h"
#include "PlimVault/Keys/DeviceCodes.h"
#include "System/Keychain/Keychain.h"
#include "plim-host/Host/Host.h"
#include "plim-host/Options/Options.h"

namespace plim_host {
namespace {

using PlimCore::Policy;
using PlimCore::VaultDigests;
using PlimCore::VaultGate;
using PlimCore::VaultHolds;
using PlimCore::VaultUses;

constexpr double nextReading = 60;  // seconds after one that failed

std::shared_ptr<VaultGate> lockOf(const Policy& policy) {
  const VaultFile::Lock lock = VaultFile::lock(policy);
  return std::make_shared<VaultGate>(lock.on, lock.idle, Base::systemWallClock());
}

/// Until it has worked once: from then on the store keeps the digests in step itself.
void readValues(const PlimCore::SwitchStore& store) {
  std::string told;
  while (true) {
    try {
      return refreshDigests(store);
    } catch (const std::exception& error) {
      const std::string why = error.what();
      if (why != told) {
        logLine("vault: digests not read (" + why + "); a kept value shows only where it looks like a key");
      }
      told = why;
    }
    if (!Base::pause(Base::monotonicClock(), nextReading)) return;
  }
}

Event vaultUsed() { return {"vaultUsed", refreshOptions}; }

}  // namespace

VaultServices::VaultServices(const Policy& policy, Post post)
    : keychain(std::make_shared<System::Keychain>(System::Keychain::standardFile())),
      digests(std::make_shared<VaultDigests>(static_cast<size_t>(policy.vaultDigestMinChars),
                                             static_cast<size_t>(policy.vaultNoteWordMinChars))),
      store(vaultStore({keychain}, digests)),
      gate(lockOf(policy)),
      holds(std::make_shared<VaultHolds>(policy.vaultHold, Base::systemWallClock())),
      usesFile(PlimCore::PlimFolder::path() / "vault-uses.json", logLine),
      uses(std::make_shared<VaultUses>(static_cast<size_t>(policy.vaultUsesKept), Base::systemWallClock(),
                                       usesFile.load(),
                                       [this, post] {
                                         usesWriter.changed();
                                         post(vaultUsed());
                                       })),
      usesWriter(usesFile, [this] { return uses->all(); }),
      reading("plim.digests", [this] { readValues(*store); }) {
  gate->onChange([post](bool open) { post(vaultLockChanged(open)); });
}

void VaultServices::lockWith(Desktop::Session& session) const {
  session.onLock([gate = gate] { gate->close(); });
  session.onSleep([gate = gate](const Desktop::Session::SleepDelay&) { gate->close(); });
}

PlimCore::RuleFilter::Parts VaultServices::parts() const {
  return {.store = store,
          .seen = {},
          .digests = digests,
          .gate = gate,
          .uses = uses,
          .holds = holds,
          .code = PlimVault::codeNow};
}

Event vaultLockChanged(bool open) {
  return {"vaultLock", [open](Host& host) {
            logLine(std::string("vault: ") + (open ? "opened" : "locked"));
            if (!open) host.vault.holds->drop();
            refreshOptions(host);
          }};
}

}  // namespace plim_host
