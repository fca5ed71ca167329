#include "Fakes/PlainFilter.h"

std::string PlainFilter::hide(std::string_view text, const PlimCore::TextSource&) const {
  std::string shown(text);
  for (const auto& [value, reference] : secrets_) shown = Base::replaced(shown, value, reference);
  return shown;
}

std::vector<Base::Range> PlainFilter::spans(std::string_view text, const PlimCore::TextSource&) const {
  std::vector<Base::Range> found;
  for (const auto& [value, reference] : secrets_) {
    size_t at = text.find(value);
    if (at != text.npos) found.push_back({at, at + value.size()});
  }
  return found;
}

std::vector<Base::Range> PlainFilter::runs(std::string_view read, const PlimCore::TextSource& from) const {
  return spans(read, from);
}

PlimCore::Resolved PlainFilter::resolve(const PlimCore::Action& action, const PlimCore::SecretUse&) {
  return {action, {}};
}

std::vector<PlimCore::VaultLeave> PlainFilter::leaving(const PlimCore::Action&, PlimCore::AgentDoor, const PlaceOf&) {
  return {};
}
