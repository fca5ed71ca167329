#include "PlimHost/Secrets/FileFilter.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Secrets/SecretsFile.h"

namespace plim_host {

using namespace PlimCore;

namespace {

RuleFilter::Parts completed(RuleFilter::Parts parts, const Policy& policy) {
  if (!parts.store) {
    MemoryStore empty;
    parts.store = std::make_shared<ReadOnceStore>(empty);
  }
  if (!parts.seen) parts.seen = std::make_shared<SeenSecrets>(static_cast<size_t>(policy.agentSecretsKept));
  if (!parts.digests) parts.digests = std::make_shared<VaultDigests>(policy);
  if (!parts.gate)
    parts.gate = std::make_shared<VaultGate>(policy.vaultLockOn, policy.vaultLockIdle, Base::bootClock());
  if (!parts.uses)
    parts.uses = std::make_shared<VaultUses>(static_cast<size_t>(policy.vaultUsesKept), Base::systemWallClock());
  if (!parts.holds) parts.holds = std::make_shared<VaultHolds>(policy.vaultHold, Base::bootClock());
  return parts;
}

std::string summary(const SecretRulesFile& rules) {
  std::vector<std::string> names;
  for (const SecretPattern& each : rules.patterns.value_or(std::vector<SecretPattern>())) names.push_back(each.name);
  return fmt::format("secrets: built-in rule at {} + {} pattern(s){}{}, reveal {}, {} shown for good",
                     Base::textOf(rules.level.value_or(SecretLevel::normal)), names.size(), names.empty() ? "" : ": ",
                     Base::joined(names, ", "), Base::textOf(rules.reveal.value_or(RevealMode::ask)),
                     rules.shown ? rules.shown->size() : 0);
}

}  // namespace

FileFilter::FileFilter(const Policy& policy, RuleFilter::Parts parts, const Base::Clock& clock)
    : policy_(policy),
      parts_(completed(std::move(parts), policy)),
      clock_(clock),
      current_(std::make_shared<RuleFilter>(policy, SecretRulesFile(), parts_)) {}

std::shared_ptr<RuleFilter> FileFilter::now() const {
  Base::Monitor::Hold hold(monitor_);
  const double now = clock_.now();
  if (!looked_ || now - *looked_ >= policy_.agentSecretRulesCheck) {
    looked_ = now;
    look();
  }
  return current_;
}

void FileFilter::look() const {
  const std::optional<Base::Date> changed = SecretsFile::file().changed();
  if (isFromFile_ && stamp_ == changed) return;
  SecretsFile::Loaded loaded = SecretsFile::load();
  if (!loaded.rules) {
    // It may become readable without a change of its date, so that the next look tries again.
    loaded.problem += isFromFile_       ? "; the rules last read from it go on"
                      : loaded.readable ? "; what can be read of it counts, and the stricter choice for the rest"
                                        : "; only the built-in rule hides secrets, at normal";
    if (!isFromFile_ && loaded.readable && loaded.readable != readable_) {
      readable_ = loaded.readable;
      current_ = std::make_shared<RuleFilter>(policy_, *readable_, parts_);
    }
  }
  if (!loaded.problem.empty() && loaded.problem != problem_) logLine("secrets: " + loaded.problem);
  problem_ = loaded.problem;
  if (!loaded.rules) return;
  stamp_ = changed;
  isFromFile_ = true;
  current_ = std::make_shared<RuleFilter>(policy_, *loaded.rules, parts_);
  logLine(summary(*loaded.rules));
}

ShownValue FileFilter::showForGood(const SecretRef& ref) {
  const std::shared_ptr<RuleFilter> filter = now();
  const Reveal reveal = filter->reveal(ref);
  const Reveal::Ask* ask = reveal.as<Reveal::Ask>();
  if (!ask) throw NotRevealable(ref);
  SecretsFile::show(ShownValue::of(ask->value));
  return filter->showForGood(ref);
}

std::string FileFilter::hide(std::string_view text, const TextSource& from) const { return now()->hide(text, from); }
std::vector<Base::Range> FileFilter::spans(std::string_view text, const TextSource& from) const {
  return now()->spans(text, from);
}
std::vector<Base::Range> FileFilter::runs(std::string_view read, const TextSource& from) const {
  return now()->runs(read, from);
}
std::string FileFilter::veil(std::string_view text) const { return now()->veil(text); }
std::vector<HiddenSecret> FileFilter::hidden(std::string_view text) const { return now()->hidden(text); }
Resolved FileFilter::resolve(const Action& action, const SecretUse& use) { return now()->resolve(action, use); }
Reveal FileFilter::reveal(const SecretRef& ref) const { return now()->reveal(ref); }

std::optional<std::string> FileFilter::seenAs(const SecretRef& ref) const { return now()->seenAs(ref); }
bool FileFilter::held(const Action& action, const Actor& by, const PlaceOf& at) { return now()->held(action, by, at); }
std::vector<VaultLeave> FileFilter::leaving(const Action& action, AgentDoor door, const PlaceOf& at) {
  return now()->leaving(action, door, at);
}
void FileFilter::approved(const Action& action, const Actor& by, const PlaceOf& at) { now()->approved(action, by, at); }

SecretRef FileFilter::give(const std::string& code, const SignInPlace& at) { return now()->give(code, at); }
void FileFilter::drop(const SecretRef& given) { now()->drop(given); }
std::string FileFilter::account(const std::string& text, const SecretUse& use) { return now()->account(text, use); }
PasskeyKey FileFilter::passkey(const std::string& name, const std::string& credential, const SecretUse& use) {
  return now()->passkey(name, credential, use);
}
std::optional<std::string> FileFilter::hold(const std::string& keyFile) { return now()->hold(keyFile); }

}  // namespace plim_host
