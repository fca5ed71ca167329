#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "PlimCore/Filter/RuleFilter.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// The secret filter of the running host: a filter by the rules of secrets.json, made anew when that file changes.
/// While the file cannot be read, the rules last read from it go on. What was seen, held and approved outlives each
/// change.
class FileFilter : public PlimCore::SecretFilter,
                   public PlimCore::GivenCodes,
                   public PlimCore::PasskeySource,
                   public PlimCore::KeyFileHolder {
 public:
  /// Parts that are missing are made by the settings; without a store the vault is empty and keeps nothing.
  explicit FileFilter(const PlimCore::Policy& policy, PlimCore::RuleFilter::Parts parts = {},
                      const Base::Clock& clock = Base::monotonicClock());

  /// The present filter, after a look at the file when the last was a while ago.
  std::shared_ptr<PlimCore::RuleFilter> now() const;
  const PlimCore::RuleFilter::Parts& parts() const { return parts_; }

  bool isBlind() const override { return now()->isBlind(); }
  std::string hide(std::string_view text, const PlimCore::TextSource& from) const override;
  std::vector<Base::Range> spans(std::string_view text, const PlimCore::TextSource& from) const override;
  std::vector<Base::Range> runs(std::string_view read, const PlimCore::TextSource& from) const override;
  std::string veil(std::string_view text) const override;
  std::vector<PlimCore::HiddenSecret> hidden(std::string_view text) const override;
  std::shared_ptr<const void> fetch(const PlimCore::Action& action) override { return now()->fetch(action); }
  PlimCore::Resolved resolve(const PlimCore::Action& action, const PlimCore::SecretUse& use) override;
  void pasted(const PlimCore::SignInPlace& at) override { now()->pasted(at); }
  PlimCore::Reveal reveal(const PlimCore::SecretRef& ref) const override;
  /// Also keeps it in the file. Throws NotRevealable, or what the writing threw; then the value stays hidden.
  PlimCore::ShownValue showForGood(const PlimCore::SecretRef& ref) override;
  std::optional<std::string> seenAs(const PlimCore::SecretRef& ref) const override;
  bool held(const PlimCore::Action& action, const PlimCore::Actor& by, const PlaceOf& at) override;
  std::vector<PlimCore::VaultLeave> leaving(const PlimCore::Action& action, PlimCore::AgentDoor door,
                                            const PlaceOf& at) override;
  void approved(const PlimCore::Action& action, const PlimCore::Actor& by, const PlaceOf& at) override;

  PlimCore::SecretRef give(const std::string& code, const PlimCore::SignInPlace& at) override;
  void drop(const PlimCore::SecretRef& given) override;
  std::string account(const std::string& text, const PlimCore::SecretUse& use) override;
  PlimCore::PasskeyKey passkey(const std::string& name, const std::string& credential,
                               const PlimCore::SecretUse& use) override;
  std::optional<std::string> hold(const std::string& keyFile) override;

 private:
  void look() const HOLDING(monitor_);

  const PlimCore::Policy& policy_;
  const PlimCore::RuleFilter::Parts parts_;
  const Base::Clock& clock_;
  mutable Base::Monitor monitor_;
  mutable std::shared_ptr<PlimCore::RuleFilter> current_ GUARDED_BY(monitor_);
  mutable std::optional<double> looked_ GUARDED_BY(monitor_);
  mutable bool isFromFile_ GUARDED_BY(monitor_) = false;
  /// Of the file that it is from; missing when there was none.
  mutable std::optional<Base::Date> stamp_ GUARDED_BY(monitor_);
  /// What counts of a file that could not be read as a whole since the host began.
  mutable std::optional<PlimCore::SecretRulesFile> readable_ GUARDED_BY(monitor_);
  mutable std::string problem_ GUARDED_BY(monitor_);  ///< the last one that the log told
};

}  // namespace plim_host
