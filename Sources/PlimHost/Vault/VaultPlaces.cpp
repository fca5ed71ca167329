#include "PlimHost/Vault/VaultPlaces.h"

#include <ranges>

#include "PlimCore/Filter/Around.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/DigestingStore.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimFill/SignIn/LoginMerge.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Vault/VaultFile.h"
#include "PlimHost/VaultInput/VaultInputSetup.h"
#include "PlimVault/Keychain/KeychainMoveNotes.h"
#include "PlimVault/Keychain/KeychainStore.h"

namespace plim_host {
namespace {

using PlimCore::SecretStore;
using PlimVault::KeychainStore;
using PlimWords::Phrase;
using PlimWords::phrase;
using Place = PlimCore::SwitchStore::Place;

Place unavailable(const std::string& id, const Phrase& title, const std::string& why) {
  return {id, title, std::make_shared<UnavailableVault>(title, [why] { throw std::runtime_error(why); })};
}

/// The separate vault while its key waits for the person's password. It opens with the first use after that.
class LateInputVault : public SecretStore, public PlimCore::SecretCreationStore {
 public:
  explicit LateInputVault(Phrase place) : place_(std::move(place)) {}

  Phrase place() const override { return place_; }
  std::vector<PlimCore::KeptSecret> items() override { return opened().items(); }
  std::optional<std::string> value(const std::string& name) override { return opened().value(name); }
  std::map<std::string, std::string> allValues() override { return opened().allValues(); }
  void doAsOne(const Steps& steps) override { opened().doAsOne(steps); }

  bool supportsSecretCreation() const override { return true; }
  PlimCore::SecretCreationReceipt createSecret(const std::string& value, const PlimCore::VaultItem& item,
                                               const std::string& storeID, const std::string& operationID) override {
    return opened().createSecret(value, item, storeID, operationID);
  }
  std::optional<PlimCore::SecretCreationReceipt> creationEvidence(const std::string& name, const std::string& storeID,
                                                                  const std::string& operationID) override {
    return opened().creationEvidence(name, storeID, operationID);
  }

 private:
  KeychainStore& opened() {
    Base::Monitor::Hold hold(monitor_);
    if (!store_) store_ = VaultInputSetup::read().value().store;
    return *store_;
  }

  const Phrase place_;
  Base::Monitor monitor_;
  std::shared_ptr<KeychainStore> store_ GUARDED_BY(monitor_);
};

/// The separate vault for what agents have the person type, when it is registered or the person chose it.
void addInput(std::vector<Place>& places, const std::string& chosen) {
  using PlimVault::PinnedKeychain::Failure;
  const std::string id = VaultFile::input;
  const Phrase title = phrase("독립 입력 금고");
  std::exception_ptr why = std::make_exception_ptr(Failure(Failure::Kind::changed));
  try {
    const double patience = PlimCore::Policy::standard().vaultInputReadSeconds;
    if (const auto found = VaultInputSetup::read(patience)) {
      return places.push_back({id, phrase("%@ · %@", title, found->manifest.keychain.path), found->store});
    }
  } catch (const Failure& failure) {
    why = std::current_exception();
    if (failure.kind == Failure::Kind::locked)
      return places.push_back({id, title, std::make_shared<LateInputVault>(title)});
    logLine("vault: independent input registration unavailable: " + std::string(failure.what()));
  } catch (const std::exception& error) {
    logLine("vault: independent input registration unavailable: " + std::string(error.what()));
    why = std::current_exception();
  }
  if (chosen != id) return;
  const Phrase unusable = phrase("%@ · %@", title, phrase("설정 확인 필요"));
  places.push_back(
      {id, unusable, std::make_shared<UnavailableVault>(unusable, [why] { std::rethrow_exception(why); })});
}

/// The vault that devices share, when there is one or the person chose it.
void addShared(std::vector<Place>& places, const VaultSources& sources, const std::string& chosen) {
  const std::string id = VaultFile::shared;
  const Phrase title = phrase("plim 금고");
  std::string why = "this host has none";
  try {
    if (sources.shared) return places.push_back({id, title, sources.shared()});
  } catch (const std::exception& error) {
    why = error.what();
    logLine("vault: plim's own vault is off: " + why);
  }
  if (chosen == id) places.push_back(unavailable(id, title, "plim's own vault is off: " + why));
}

}  // namespace

std::shared_ptr<PlimCore::SwitchStore> vaultStore(const VaultSources& sources,
                                                  const std::shared_ptr<PlimCore::VaultDigests>& digests) {
  std::vector<Place> places = {{VaultFile::here, phrase("이 Mac"), std::make_shared<KeychainStore>(sources.keychain)}};
  std::string chosen = "vault.json";  // an id of its own while the file tells none
  try {
    chosen = VaultFile::place();
  } catch (const std::exception& error) {
    logLine("vault.json: " + std::string(error.what()) + "; the vault cannot be used until the host starts again");
    places.push_back(
        unavailable(chosen, phrase("%@ · %@", chosen, phrase("설정 확인 필요")), "vault.json cannot be read"));
  }
  if (chosen == "icloud") {
    places.push_back(unavailable(chosen, phrase("iCloud 키체인"), "there is no iCloud keychain on this computer"));
  }
  addInput(places, chosen);
  addShared(places, sources, chosen);
  for (Place& place : places) {
    place.store = std::make_shared<PlimCore::DigestingStore>(std::move(place.store), digests, place.id);
  }
  return std::make_shared<PlimCore::SwitchStore>(
      std::move(places), chosen,
      PlimCore::SwitchStore::Services{
          std::make_shared<PlimVault::KeychainMoveNotes>(sources.keychain),
          [](const auto& later, const auto& earlier) -> std::optional<PlimCore::StoredItem> {
            if (!PlimFill::LoginMerge::isOne(later, earlier)) return std::nullopt;
            return PlimFill::LoginMerge::merged({earlier}, later, PlimCore::Policy::standard().vaultPreviousMax);
          }});
}

void refreshDigests(const PlimCore::SwitchStore& vault) {
  if (auto* store = dynamic_cast<PlimCore::DigestingStore*>(vault.current().store.get())) store->refresh();
}

void expectDigests(const PlimCore::SwitchStore& vault, SecretStore& copy) {
  if (auto* store = dynamic_cast<PlimCore::DigestingStore*>(vault.current().store.get())) store->expect(copy);
}

void hideUsedAccounts(PlimCore::SecretStore& vault, const std::vector<PlimCore::VaultUse>& uses,
                      PlimCore::SeenSecrets& seen) {
  using Use = PlimCore::VaultUse;
  const std::vector<PlimCore::KeptSecret> items = vault.items();
  for (const Use& each : std::views::reverse(uses)) {  // the newest last, as they came
    if (each.part != Use::Part::account || each.outcome != Use::Outcome::used || !each.door) continue;
    const PlimCore::KeptSecret* kept = named(items, each.name);
    const PlimCore::VaultKind::Login* login = kept ? kept->item.kind.login() : nullptr;
    if (!login || !each.place) continue;
    // The text says which place it was, but not of which kind.
    seen.putPersonal(login->account, PlimCore::Around::of(PlimCore::SignInPlace::app(*each.place)));
    if (const auto site = PlimCore::WebOrigin::of(*each.place)) {
      seen.putPersonal(login->account, PlimCore::Around::of(PlimCore::SignInPlace::page(*site)));
    }
  }
}

void foldPasskeys(PlimCore::SwitchStore& vault, const PlimCore::Policy& policy) {
  try {
    const int moved = PlimFill::PasskeyHome::fold(vault, policy);
    if (moved > 0) logLine("vault: " + std::to_string(moved) + " passkey(s) moved into their logins");
  } catch (const std::exception& error) {
    logLine("vault: passkeys not moved into logins (" + std::string(error.what()) + "); they sign as they are");
  }
}

}  // namespace plim_host
