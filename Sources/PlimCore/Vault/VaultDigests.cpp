#include "PlimCore/Vault/VaultDigests.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/PasswordStrength.h"
#include "PlimCore/Settings/HostPolicy.h"

namespace PlimCore {

VaultDigests::VaultDigests(size_t minChars, size_t noteWordMin)
    : minChars(minChars), noteWordMin(noteWordMin), salt_(Base::randomNumber()) {}

VaultDigests::VaultDigests(const HostPolicy& policy)
    : VaultDigests(static_cast<size_t>(policy.vaultDigestMinChars), static_cast<size_t>(policy.vaultNoteWordMinChars)) {
}

void VaultDigests::set(const std::string& key, const std::vector<std::string>& values) {
  Known its;
  for (const std::string& each : values) {
    if (Base::characters(each) < minChars || each.size() < KnownTexts::shortest) continue;
    its.entries.emplace(KnownTexts::entry(each, salt_), PasswordStrength::canBeGuessed(each));
    std::ranges::move(LooseTexts::formsOf(each, salt_), std::back_inserter(its.loose));
  }
  Base::Monitor::Hold hold(monitor_);
  open_.erase(key);
  if (its.entries.empty()) {
    byKey_.erase(key);
  } else {
    byKey_[key] = std::move(its);
  }
  all_.reset();
}

void VaultDigests::setOpen(const std::string& key, const std::string& value) {
  set(key, {});
  if (value.size() < KnownTexts::shortest) return;
  const KnownTexts::Entry entry = KnownTexts::entry(value, salt_);
  Base::Monitor::Hold hold(monitor_);
  open_[key] = entry;
}

bool VaultDigests::isOpen(std::string_view text) const {
  Base::Monitor::Hold hold(monitor_);
  if (open_.empty() || text.size() < KnownTexts::shortest) return false;
  const KnownTexts::Entry entry = KnownTexts::entry(text, salt_);
  return std::ranges::any_of(open_, [&](const auto& each) { return each.second == entry; });
}

void VaultDigests::move(const std::string& key, const std::string& to) {
  Base::Monitor::Hold hold(monitor_);
  auto entries = byKey_.extract(key);
  byKey_.erase(to);
  if (!entries.empty()) {
    entries.key() = to;
    byKey_.insert(std::move(entries));
  }
  open_.erase(to);
  if (auto open = open_.extract(key)) {
    open.key() = to;
    open_.insert(std::move(open));
  }
  all_.reset();
}

void VaultDigests::keep(std::string_view prefix, const std::set<std::string>& only) {
  Base::Monitor::Hold hold(monitor_);
  auto isGone = [&](const auto& each) { return each.first.starts_with(prefix) && !only.contains(each.first); };
  std::erase_if(byKey_, isGone);
  std::erase_if(open_, isGone);
  all_.reset();
}

std::vector<Base::Range> VaultDigests::ranges(std::string_view text) const {
  std::vector<Base::Range> ranges;
  for (const KnownTexts::Found& each : known()->find(text)) ranges.push_back(each.range);
  std::ranges::sort(ranges, {}, &Base::Range::from);
  return ranges;
}

std::shared_ptr<const KnownTexts> VaultDigests::known() const {
  Base::Monitor::Hold hold(monitor_);
  if (!all_) {
    std::vector<KnownTexts::Entry> entries;
    std::vector<LooseTexts::Form> loose;
    for (const auto& [key, its] : byKey_) {
      for (const auto& [entry, canBeGuessed] : its.entries) {
        if (!canBeGuessed) entries.push_back(entry);
      }
      loose.insert(loose.end(), its.loose.begin(), its.loose.end());
    }
    all_ = std::make_shared<const KnownTexts>(entries, salt_, loose);
  }
  return all_;
}

std::vector<std::string> VaultDigests::keysOf(std::string_view text) const {
  std::vector<std::string> keys;
  if (text.size() < KnownTexts::shortest) return keys;
  const KnownTexts::Entry entry = KnownTexts::entry(text, salt_);
  Base::Monitor::Hold hold(monitor_);
  for (const auto& [key, its] : byKey_) {
    if (its.entries.contains(entry)) keys.push_back(key);
  }
  return keys;
}

}  // namespace PlimCore
