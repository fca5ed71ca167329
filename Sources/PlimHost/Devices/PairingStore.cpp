#include "PlimHost/Devices/PairingStore.h"

#include "PlimCore/Files/PlimFolder.h"

namespace plim_host::PairingStore {
namespace {

Base::JSONFile<Devices> list() { return PlimCore::PlimFolder::file<Devices>("devices.json", true); }
Base::JSONFile<Offer> offerFile() { return PlimCore::PlimFolder::file<Offer>("pairing-offer.json", true); }

}  // namespace

Devices devices() { return list().read().value_or(Devices()); }

Devices change(const std::function<void(Devices&)>& change) { return list().change(Devices(), change); }

void forget(const std::string& key) {
  change([&](Devices& all) { std::erase_if(all, [&](const auto& each) { return each.key == key; }); });
}

std::optional<Base::Date> devicesChanged() { return list().changed(); }

std::optional<Offer> offer() {
  try {
    return offerFile().read();
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

void save(const Offer& offer) { offerFile().write(offer); }

void removeOffer() { offerFile().remove(); }

}  // namespace plim_host::PairingStore
