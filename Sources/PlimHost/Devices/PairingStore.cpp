#include "PlimHost/Devices/PairingStore.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "Base/Text/Coding.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Log/StandingTrouble.h"
#include "System/Crypto/Digest.h"

namespace plim_host::PairingStore {
namespace {

Base::JSONFile<Devices> list() { return PlimCore::PlimFolder::file<Devices>("devices.json", true); }
Base::JSONFile<Devices> oldList() { return PlimCore::PlimFolder::file<Devices>("forgotten-devices.json", true); }
Base::JSONFile<Offer> offerFile() { return PlimCore::PlimFolder::file<Offer>("pairing-offer.json", true); }

}  // namespace

Devices devices() { return list().read().value_or(Devices()); }

Devices known() { return list().loadClosed(logStanding); }

Devices change(const std::function<void(Devices&)>& change) { return list().change(Devices(), change); }

Devices add(const Devices& known, const std::function<void(Devices&)>& change) {
  const auto start = [&] {
    try {
      return devices();
    } catch (const Base::FileError& error) {
      if (error.number != EACCES) throw;
      logLine(error.what());
    } catch (const Base::JSONError& error) {
      logLine(list().name() + ": " + error.what());
    }
    Base::setAside(list().path());
    logLine(list().name() + " is set aside, and a new list begins");
    return known;
  };
  return list().changeFrom(start, change);
}

void forget(const std::string& key) {
  const auto isIt = [&](const auto& each) { return each.key == key; };
  change([&](Devices& all) {
    const auto device = std::ranges::find_if(all, isIt);
    if (device == all.end()) return;
    oldList().changeKept(logLine, [&](Devices& old) {
      std::erase_if(old, isIt);
      old.push_back(*device);
    });
    all.erase(device);
  });
}

Devices forgotten() {
  const Devices paired = known();
  Devices all = oldList().loadClosed(logStanding);
  std::erase_if(all, [&](const auto& each) {
    return std::ranges::find(paired, each.key, &PlimCore::DeviceRoster::Device::key) != paired.end();
  });
  return all;
}

void dropForgotten(const std::string& key) {
  if (forgotten().empty()) return;
  oldList().changeKept(logLine,
                       [&](Devices& all) { std::erase_if(all, [&](const auto& each) { return each.key == key; }); });
}

std::optional<Base::Date> devicesChanged() {
  const Base::JSONFile<Devices> file = list();
  return access(file.path().c_str(), R_OK) == 0 ? file.changed() : std::nullopt;
}

std::string keptCode(const std::string& code) { return Base::hex(System::sha256(code)); }

std::optional<Offer> offer() {
  try {
    return offerFile().read();
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

void save(const Offer& offer) { offerFile().write({keptCode(offer.code), offer.until}); }

void removeOffer() { offerFile().remove(); }

}  // namespace plim_host::PairingStore
