#include "PlimCore/Devices/DeviceRoster.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

BASE_FIELDS(DeviceRoster::Device) {
  field("key", it.key);
  field("name", it.name);
  field("pairedAt", it.pairedAt);
  field("lastSeen", it.lastSeen);
}

BASE_FIELDS(DeviceRoster::Offer) {
  field("code", it.code);
  field("until", it.until);
}

DeviceRoster::Device* DeviceRoster::find(std::string_view key) {
  auto found = std::ranges::find(devices_, key, &Device::key);
  return found == devices_.end() ? nullptr : &*found;
}

bool DeviceRoster::isPaired(std::string_view key) const {
  return std::ranges::find(devices_, key, &Device::key) != devices_.end();
}

DeviceRoster::Admission DeviceRoster::admit(const std::optional<std::string>& key, Path path) const {
  if (key && isPaired(*key)) return Admission::allow;
  return path == Path::home ? Admission::pairOnly : Admission::refuse;
}

const DeviceRoster::Offer& DeviceRoster::showQR(std::string code, Base::Date now) {
  return offer_.emplace(Offer{std::move(code), {now.since1970 + policy_.pairingCodeLifetime}});
}

std::optional<std::string> DeviceRoster::unusableName(std::string_view name) const {
  const size_t length = Base::characters(name);
  const auto most = static_cast<size_t>(policy_.deviceNameMost);
  if (length > most) {
    return "the name is " + std::to_string(length) + " characters long; at most " + std::to_string(most);
  }
  if (std::ranges::any_of(Base::codePoints(name), Base::isControl)) return "the name has a control character";
  return std::nullopt;
}

DeviceRoster::Pairing DeviceRoster::judge(const std::optional<Offer>& offer, const std::optional<std::string>& key,
                                          std::string_view code, Base::Date now) {
  if (!key) return Pairing::noKey;
  if (!offer || now >= offer->until) return Pairing::expired;
  return Base::sameInConstantTime(code, offer->code) ? Pairing::paired : Pairing::wrongCode;
}

DeviceRoster::Pairing DeviceRoster::pair(const std::optional<std::string>& key, const std::string& name,
                                         std::string_view code, Base::Date now) {
  if (key && unusableName(name)) return Pairing::badName;
  if (const Pairing verdict = judge(offer_, key, code, now); verdict != Pairing::paired) return verdict;
  offer_.reset();
  if (Device* known = find(*key)) {
    known->name = name;
  } else {
    devices_.push_back({*key, name, now, std::nullopt});
  }
  return Pairing::paired;
}

bool DeviceRoster::forget(std::string_view key) {
  auto found = std::ranges::find(devices_, key, &Device::key);
  if (found == devices_.end()) return false;
  devices_.erase(found);
  return true;
}

void DeviceRoster::seen(std::string_view key, Base::Date at) {
  if (Device* device = find(key)) device->lastSeen = at;
}

std::vector<DeviceRoster::Device> DeviceRoster::matching(std::string_view text) const {
  std::vector<Device> found;
  std::ranges::copy_if(devices_, std::back_inserter(found),
                       [&](const Device& each) { return Base::same(each.name, text); });
  const std::string start = Base::lower(text);
  if (!found.empty() || Base::characters(start) < static_cast<size_t>(policy_.deviceKeyPrefixMinimum)) return found;
  std::ranges::copy_if(devices_, std::back_inserter(found),
                       [&](const Device& each) { return each.key.starts_with(start); });
  return found;
}

}  // namespace PlimCore
