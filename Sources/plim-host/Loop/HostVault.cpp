#include "plim-host/Loop/HostVault.h"

#include "Desktop/Session/Session.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Approval/ApprovalsFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/E2EVault.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/Vault/VaultPlaces.h"
#include "PlimVault/Keychain/KeychainStore.h"
#include "PlimVault/Keychain/KeychainVaultDevice.h"
#include "PlimVault/Keys/DeviceCodes.h"
#include "PlimVault/Shared/E2EStore.h"
#include "System/Files/FolderWatch.h"
#include "System/Keychain/Keychain.h"
#include "System/Keychain/KeychainKeys.h"

namespace plim_host {
namespace {

using PlimCore::Policy;
using PlimCore::VaultDigests;
using PlimCore::VaultGate;
using PlimCore::VaultHolds;
using PlimCore::VaultUses;

std::shared_ptr<VaultGate> lockOf(const Policy& policy) {
  const VaultFile::Lock lock = VaultFile::lock(policy);
  return std::make_shared<VaultGate>(lock.on, lock.idle, Base::bootClock());
}

/// Whether a vault waits for the person's password.
bool isSealed(const System::Keychain& keychain) {
  try {
    keychain.items();
  } catch (const System::KeychainProblem&) {  // whoever reads it says why it cannot be read
  }
  return System::KeychainKeys::own().waits();
}

/// What the filter has to know of the vault; from then on the store keeps the digests in step itself. False when it
/// cannot be read; `told` is the reason that the log has. `begins`: nothing was read before.
bool readValues(const HostVault& vault, const Policy& policy, bool begins, std::string& told) {
  try {
    refreshDigests(*vault.store);
    if (begins) hideUsedAccounts(*vault.store, vault.uses->all(), *vault.seen);
  } catch (const std::exception& error) {
    if (told != error.what()) {
      told = error.what();
      logLine("vault: digests not read (" + told + "); " +
              (isSealed(*vault.keychain) ? "agents see nothing until it opens"
                                         : "what was kept there since it was read shows, unless it looks like a key"));
    }
    return false;
  }
  foldPasskeys(*vault.store, policy);
  return true;
}

/// The revisions of the vault's items there, and of what this machine saw of the shared vault's. Missing when it cannot
/// be read.
std::optional<std::vector<std::string>> revisionsIn(const System::Keychain& keychain) {
  std::vector<std::string> revisions;
  try {
    const auto items = keychain.items();  // they stay when another thread changes the keychain
    for (const System::KeychainItem& each : *items) {
      if (each.service == PlimVault::KeychainStore::service || PlimVault::KeychainVaultDevice::isMemory(each)) {
        revisions.push_back(each.revision);
      }
    }
  } catch (const std::exception&) {
    return std::nullopt;
  }
  return revisions;
}

bool isShared(const HostVault& vault) { return vault.shared && vault.store->current().id == VaultFile::shared; }

/// What this machine saw in the shared vault last is hidden before its server answers, and while it does not.
void expectValues(const HostVault& vault) {
  try {
    const std::unique_ptr<PlimCore::SecretStore> copy = vault.shared->lastSeen();
    expectDigests(*vault.store, *copy);
    hideUsedAccounts(*copy, vault.uses->all(), *vault.seen);
  } catch (const std::exception& error) {
    logLine("vault: what was in it last is not known (" + std::string(error.what()) + ")");
  }
}

/// Other devices write there and no file here tells of it. What is new shows in the keychain from then on. False where
/// it does not, as on a full disk; `items` are those of the last look.
bool lookAtShared(std::optional<std::vector<PlimCore::KeptSecret>>& items, const HostVault& vault) {
  try {
    const auto before = std::exchange(items, vault.shared->items());
    return !before || before == items || vault.shared->isNoted();
  } catch (const std::exception&) {  // whoever needs it will say why it cannot be read
    return true;
  }
}

/// Again after a failure, and whenever the keychain changes: another program may have kept something there, such as an
/// import. `changed` is told of that.
void followValues(const HostVault& vault, const Policy& policy, double lookEvery,
                  const std::function<void()>& changed) {
  if (isShared(vault)) {
    const bool isBlind = isSealed(*vault.keychain);
    expectValues(vault);
    vault.sight->set(isBlind);
  }
  const Base::Path folder = vault.keychain->file().parent_path();
  try {
    Base::makeFolders(folder, 0700);
  } catch (const std::exception&) {  // whatever keeps a value will say why it cannot
  }
  System::FolderWatch watch(folder);
  std::optional<std::vector<std::string>> items;
  std::optional<std::vector<PlimCore::KeptSecret>> shared;
  std::string told;
  int64_t known = vault.writes;
  // After a login the network may come a little later, and until then nothing is hidden.
  const System::Limit early = System::Limit::in(lookEvery);
  System::Limit next = System::Limit::in(lookEvery / 12);
  constexpr double forKey = 2;  // seconds until it is looked again whether the vault opened
  int tries = 10;               // to bring the key into the keyring, which may open a while after the login, or never
  for (bool isRead = false, isFirst = true; !Base::currentStop().stop_requested(); isFirst = false) {
    watch.begin();
    const bool isBlind = isSealed(*vault.keychain);  // before it is read: with the key that comes now nothing was yet
    const std::optional<std::vector<std::string>> now = revisionsIn(*vault.keychain);
    if (std::exchange(items, now) != now || !now || !isRead) {
      isRead = readValues(vault, policy, !isRead, told);
      const int64_t writes = vault.writes;
      if (std::exchange(known, writes) == writes && isRead && !isFirst) changed();
    }
    if (vault.sight->set(isBlind)) changed();
    watch.wait(isBlind ? System::Limit::in(forKey) : next);
    if (isBlind || !next.passed()) continue;
    if (tries > 0) tries = System::KeychainKeys::own().share() ? 0 : tries - 1;
    if (isRead && isShared(vault)) isRead = lookAtShared(shared, vault);
    next = System::Limit::in(isRead || early.passed() ? lookEvery : lookEvery / 12);
  }
}

}  // namespace

bool VaultSight::isBlind() const {
  Base::Monitor::Hold hold(monitor_);
  hold.wait([&]() HOLDING(monitor_) { return isBlind_.has_value(); });
  return isBlind_.value_or(true);
}

bool VaultSight::set(bool isBlind) {
  Base::Monitor::Hold hold(monitor_);
  const bool isNews = isBlind_.value_or(false) != isBlind;
  isBlind_ = isBlind;
  hold.changed();
  return isNews;
}

HostVault::HostVault(const Policy& policy, const System::HTTPS::Caller& web, Told told, double lookEvery)
    : keychain(std::make_shared<System::Keychain>(System::Keychain::standardFile())),
      digests(std::make_shared<VaultDigests>(policy)),
      seen(std::make_shared<PlimCore::SeenSecrets>(static_cast<size_t>(policy.agentSecretsKept))),
      store(vaultStore({keychain,
                        [&] {
                          return shared = E2EVault{policy, web, keychain, Desktop::computerName(), told.joined}.store();
                        }},
                       digests)),
      health(*store, policy, web),
      gate(lockOf(policy)),
      holds(std::make_shared<VaultHolds>(policy.vaultHold, Base::bootClock(),
                                         [] { return ApprovalsFile::load().auto_ == PlimCore::AutoApproval::off; })),
      usesFile(PlimCore::PlimFolder::path() / "vault-uses.json", logLine),
      uses(std::make_shared<VaultUses>(static_cast<size_t>(policy.vaultUsesKept), Base::systemWallClock(),
                                       usesFile.load(),
                                       [this, used = std::move(told.used)] {
                                         usesWriter.changed();
                                         used();
                                       })),
      usesWriter(usesFile, [this] { return uses->all(); }) {
  gate->onChange(std::move(told.lock));
  store->onWrite([this, changed = told.changed] {
    writes++;
    changed();
  });
  reading = Base::Task("plim.digests", [this, &policy, lookEvery, changed = std::move(told.changed)] {
    followValues(*this, policy, lookEvery, changed);
  });
}

void HostVault::lockWith(Desktop::Session& session) const {
  session.watch([gate = gate] { gate->close(); }, [gate = gate](const auto&) { gate->close(); });
}

void HostVault::lockAsChosen(const Policy& policy) const {
  if (const VaultFile::Lock lock = VaultFile::lock(policy); lock.on) gate->set(true, lock.idle);
}

PlimCore::RuleFilter::Parts HostVault::parts() const {
  return {.store = store,
          .seen = seen,
          .digests = digests,
          .gate = gate,
          .uses = uses,
          .holds = holds,
          .code = PlimVault::codeNow,
          .writes = [this] { return writes.load(); },
          .isBlind = [sight = sight] { return sight->isBlind(); }};
}

}  // namespace plim_host
