#pragma once

#include <map>
#include <string>

#include "Base/Text/Text.h"
#include "PlimCore/Secrets/SecretFilter.h"
#include "PlimCore/Secrets/ShownValue.h"
#include "PlimCore/Shared/SignInPlace.h"

/// A secret filter that knows a few values and nothing else.
class PlainFilter : public PlimCore::SecretFilter {
 public:
  PlainFilter() = default;
  explicit PlainFilter(std::map<std::string, std::string> secrets) : secrets_(std::move(secrets)) {}
  /// Before any text is read.
  void know(std::string value, std::string reference) { secrets_.emplace(std::move(value), std::move(reference)); }

  std::string hide(std::string_view text, const PlimCore::TextSource&) const override;
  std::vector<Base::Range> spans(std::string_view text, const PlimCore::TextSource&) const override;
  std::vector<Base::Range> runs(std::string_view read, const PlimCore::TextSource& from) const override;
  std::string veil(std::string_view text) const override { return hide(text, PlimCore::TextSource::result); }
  std::vector<PlimCore::HiddenSecret> hidden(std::string_view) const override { return {}; }
  PlimCore::Resolved resolve(const PlimCore::Action& action, const PlimCore::SecretUse&) override;
  PlimCore::Reveal reveal(const PlimCore::SecretRef&) const override { return {PlimCore::Reveal::Unknown{}}; }
  PlimCore::ShownValue showForGood(const PlimCore::SecretRef& ref) override { throw PlimCore::NotRevealable(ref); }
  std::optional<std::string> seenAs(const PlimCore::SecretRef&) const override { return std::nullopt; }
  bool held(const PlimCore::Action&, const PlimCore::Actor&, const PlaceOf&) override { return false; }
  std::vector<PlimCore::VaultLeave> leaving(const PlimCore::Action&, PlimCore::AgentDoor, const PlaceOf&) override;
  void approved(const PlimCore::Action&, const PlimCore::Actor&, const PlaceOf&) override {}

 private:
  std::map<std::string, std::string> secrets_;
};
