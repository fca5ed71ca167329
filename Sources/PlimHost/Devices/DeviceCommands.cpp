#include "PlimHost/Devices/DeviceCommands.h"

#include <fmt/format.h>

#include <cstdio>

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/PairingStore.h"

namespace plim_host::DeviceCommands {
namespace {

using PlimCore::DeviceRoster;

int refused(const std::string& text) {
  fmt::print(stderr, "{}\n", text);
  return 2;
}

std::string_view shortKey(const DeviceRoster::Device& device) { return Base::first(device.key, 12); }

std::string line(const DeviceRoster::Device& device) {
  return fmt::format("{}  {}  paired {}, {}", shortKey(device), device.name, Base::localText(device.pairedAt),
                     device.lastSeen ? "last seen " + Base::localText(*device.lastSeen) : "never seen since pairing");
}

/// The devices; missing, and the person told why, when they cannot be read.
std::optional<PairingStore::Devices> readDevices() {
  try {
    return PairingStore::devices();
  } catch (const std::exception& error) {
    refused(std::string("devices file unreadable: ") + error.what());
    return std::nullopt;
  }
}

}  // namespace

int list(const std::vector<std::string>&) {
  const std::optional<PairingStore::Devices> devices = readDevices();
  if (!devices) return 2;
  if (devices->empty()) fmt::print("No device is paired. Pair one with: plim-host pair\n");
  for (const DeviceRoster::Device& each : *devices) fmt::print("{}\n", line(each));
  return 0;
}

int forget(const std::vector<std::string>& arguments) {
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  if (arguments.empty()) {
    return refused(fmt::format("usage: plim-host forget <name or the first {}+ digits of its key>",
                               policy.deviceKeyPrefixMinimum));
  }
  const std::string& name = arguments[0];
  std::optional<PairingStore::Devices> devices = readDevices();
  if (!devices) return 2;
  const PairingStore::Devices found = DeviceRoster(std::move(*devices), policy).matching(name);
  if (found.empty()) {
    return refused("No paired device is called \"" + name +
                   "\" or has a key starting with it. plim-host devices lists them.");
  }
  if (found.size() > 1) {
    std::string text = "More than one device matches \"" + name + "\"; give its key instead:";
    for (const DeviceRoster::Device& each : found) text += "\n" + line(each);
    return refused(text);
  }
  try {
    PairingStore::change([&](PairingStore::Devices& all) {
      std::erase_if(all, [&](const DeviceRoster::Device& each) { return each.key == found[0].key; });
    });
  } catch (const std::exception& error) {
    return refused(std::string("devices file: ") + error.what());
  }
  fmt::print("Forgot {} ({}). A running plim-host closes its session within a second.\n", found[0].name,
             shortKey(found[0]));
  return 0;
}

}  // namespace plim_host::DeviceCommands
