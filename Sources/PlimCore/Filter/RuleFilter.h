#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Filter/VaultHolds.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/SecretFinder.h"
#include "PlimCore/Secrets/SecretRules.h"
#include "PlimCore/Secrets/SeenSecrets.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultDigests.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimCore/Vault/VaultUses.h"

namespace PlimCore {

/// The secret filter by the person's rules. The rules never change: a changed rules file makes a new filter over the
/// same parts. docs/secret-filter.md tells what it hides.
class RuleFilter : public SecretFilter, public GivenCodes, public PasskeySource, public KeyFileHolder {
 public:
  /// The current one-time code of a seed as the vault keeps it; nothing when the seed does not read.
  using OneTimeCode = std::function<std::optional<std::string>(const std::string& seed)>;

  /// What every filter of a run shares. All but the first two may be missing.
  struct Parts {
    std::shared_ptr<SecretStore> store;
    std::shared_ptr<SeenSecrets> seen;
    std::shared_ptr<VaultDigests> digests;
    std::shared_ptr<VaultGate> gate;
    std::shared_ptr<VaultUses> uses;
    std::shared_ptr<VaultHolds> holds;
    OneTimeCode code;
    std::function<int64_t()> writes = {};  ///< how often the store changed so far; missing where nobody counts
    std::function<bool()> isBlind = {};    ///< whether it cannot be read
  };

  /// Throws BadPattern.
  RuleFilter(const CorePolicy& policy, const SecretRulesFile& file, Parts parts);
  /// The built-in rules over an empty vault.
  static std::shared_ptr<RuleFilter> standard(const CorePolicy& policy);

  bool isBlind() const override { return parts_.isBlind && parts_.isBlind(); }
  std::string hide(std::string_view text, const TextSource& from) const override;
  std::vector<Base::Range> spans(std::string_view text, const TextSource& from) const override;
  std::vector<Base::Range> runs(std::string_view read, const TextSource& from) const override;
  std::string veil(std::string_view text) const override;
  std::vector<HiddenSecret> hidden(std::string_view text) const override;

  std::shared_ptr<const void> fetch(const Action& action) override;
  Resolved resolve(const Action& action, const SecretUse& use) override;
  void pasted(const SignInPlace& at) override;
  Reveal reveal(const SecretRef& ref) const override;
  ShownValue showForGood(const SecretRef& ref) override;
  std::optional<std::string> seenAs(const SecretRef& ref) const override;

  bool held(const Action& action, const Actor& by, const PlaceOf& at) override;
  std::vector<VaultLeave> leaving(const Action& action, AgentDoor door, const PlaceOf& at) override;
  void approved(const Action& action, const Actor& by, const PlaceOf& at) override;

  SecretRef give(const std::string& code, const SignInPlace& at) override;
  void drop(const SecretRef& given) override { parts_.seen->drop(given); }
  std::string account(const std::string& text, const SecretUse& use) override;
  PasskeyKey passkey(const std::string& name, const std::string& credential, const SecretUse& use) override;
  std::optional<std::string> hold(const std::string& keyFile) override;

  /// A vault value for the host's own use. Throws SecretUnknown or VaultLocked.
  std::string own(const std::string& name);

 private:
  SecretFinds find(std::string_view text, const TextSource& from, bool isRead) const;
  SecretFinds withoutShown(std::string_view text, SecretFinds finds) const;
  std::string covered(std::string_view text, const SecretFinds& finds, const TextSource& from) const;
  SecretRef reference(const SecretFind& find, std::string_view value, const TextSource& from) const;
  bool isShown(std::string_view value) const;
  void noteWritten(const Action& action);
  void notePut(SecretRef::Kind kind, const std::string& value, const Action& action, const SecretUse::Agent& agent);

  /// The vault item that a reference stands for, under the name it has now; nothing for references to other values.
  std::optional<VaultItem> itemOf(const SecretRef& ref, const std::vector<KeptSecret>& items) const;
  std::string value(const SecretRef& ref, const Action& action, const SecretUse& use);
  std::string kept(const SecretRef& ref, const Action& action, const SecretUse& use);
  std::string part(const SecretRef& ref, const VaultItem& item) const;
  void pass(const SecretRef& named, const SecretUse& use);

  struct Fetched;
  const Fetched* fetched() const;
  std::vector<KeptSecret> items() const;
  std::optional<std::string> stored(const std::string& name) const;

  const SecretFinder finder_;
  const bool isStrict_;
  const RevealMode reveal_;
  const Parts parts_;
  mutable Base::Monitor monitor_;
  std::vector<ShownValue> shown_ GUARDED_BY(monitor_);
};

}  // namespace PlimCore
