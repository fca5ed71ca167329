#include "PlimHost/VaultInput/VaultInputSetup.h"

#include <thread>

#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace plim_host::VaultInputSetup {
namespace {

using PlimVault::PinnedKeychain::Failure;

Base::Path journalFolder() { return PlimCore::PlimFolder::path() / "vault-input-operations"; }

}  // namespace

BASE_FIELDS(Manifest) {
  field("v", it.v);
  field("keychain", it.keychain);
  field("journalID", it.journalID);
}

Base::JSONFile<Manifest> file() { return PlimCore::PlimFolder::file<Manifest>("vault-input.json"); }

PlimMCP::VaultInputJournal journal() { return PlimMCP::VaultInputJournal(journalFolder()); }

std::optional<Registered> read() {
  std::optional<Manifest> manifest = file().read();
  if (!manifest) return std::nullopt;
  if (manifest->v != 1) throw Failure(Failure::Kind::invalidIdentity);
  const PlimMCP::VaultInputJournal::Identity identity{manifest->keychain.storeID, manifest->journalID};
  if (journal().identity() != identity) throw Failure(Failure::Kind::changed);
  auto store = PlimVault::PinnedKeychain::open(manifest->keychain);
  return Registered{std::move(*manifest), std::move(store)};
}

std::optional<Registered> read(double seconds) {
  std::error_code unknown;  // counts as there
  if (!std::filesystem::exists(file().path(), unknown) && !unknown) return std::nullopt;
  using Outcome = std::pair<std::optional<Registered>, std::exception_ptr>;
  const auto outcome = std::make_shared<Base::Answer<Outcome>>();
  // Nothing can end a read that hangs, so nobody waits for the thread either.
  std::thread([outcome] {
    Outcome found;
    try {
      found.first = read();
    } catch (...) {
      found.second = std::current_exception();
    }
    outcome->settle(std::move(found));
  }).detach();
  const Base::Clock& clock = Base::monotonicClock();
  std::optional<Outcome> found = outcome->wait(clock, clock.now() + seconds);
  if (!found) {
    throw std::runtime_error("the keychain did not answer in " + std::to_string(static_cast<int64_t>(seconds)) +
                             " s (locked, or waiting for a prompt)");
  }
  if (found->second) std::rethrow_exception(found->second);
  return std::move(found->first);
}

void checkFree(const std::string& path) {
  if (!path.starts_with('/') || !std::filesystem::exists(path)) throw Failure(Failure::Kind::invalidPath);
  if (file().read() || std::filesystem::exists(journalFolder())) throw Failure(Failure::Kind::alreadyRegistered);
}

void registerKeychain(const std::string& path) {
  const Base::FileLock held(PlimCore::PlimFolder::path() / "vault-input-setup.lock");
  checkFree(path);
  Manifest manifest{.keychain = PlimVault::PinnedKeychain::register_(path)};
  manifest.journalID = journal().initialize(manifest.keychain.storeID).journalID;
  file().write(manifest);
}

}  // namespace plim_host::VaultInputSetup
