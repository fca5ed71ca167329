#include "PlimHost/Devices/DeviceCommands.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <iostream>

#include "Base/Text/Text.h"
#include "Base/Time/LocalDate.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/LetIn.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Owner/TerminalOwner.h"
#include "PlimHost/Service/ServicesFile.h"
#include "PlimHost/Vault/E2EVault.h"
#include "PlimHost/Vault/VaultPlaces.h"
#include "PlimVault/Keychain/KeychainVaultDevice.h"
#include "System/HTTPS/Client.h"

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

/// The vault, and the one that devices share, where this machine is in one that can be asked.
class Vault {
 public:
  explicit Vault(const DeviceRoster::Device& device) {
    attempt("Whether it has a seat in the shared vault", [&] {
      if (!PlimVault::KeychainVaultDevice(keychain_).load()) return;
      shared = E2EVault{outside_.settings, web_, keychain_, std::nullopt}.store();
      seats = shared->seats();
    });
    if (std::ranges::none_of(Guards::loosenedBy(device.key, nullptr), Guards::concernsVault)) return;
    attempt("What it changed in the vault", [&] {
      store = vaultStore({keychain_, [this] { return shared; }},
                         std::make_shared<PlimCore::VaultDigests>(outside_.settings));
      items = store->items();
    });
  }

  LetIn letInBy(const DeviceRoster::Device& device) const {
    return LetIn::by(device, seats, items ? &*items : nullptr);
  }

 private:
  void attempt(const char* what, const std::function<void()>& work) {
    try {
      work();
    } catch (const std::exception& error) {
      fmt::print(stderr, "{} is not known: {}\n", what, error.what());
      isKnown = false;
    }
  }

  const ServicesFile::Outside outside_ = ServicesFile::load();
  const System::HTTPS::Client web_{outside_.authorities};
  const std::shared_ptr<const System::Keychain> keychain_ = keychainInTerminal();

 public:
  std::shared_ptr<PlimVault::E2EStore> shared;
  std::shared_ptr<PlimCore::SwitchStore> store;
  LetIn::Seats seats;
  std::optional<std::vector<PlimCore::KeptSecret>> items;
  bool isKnown = true;
};

/// Whether what a device let in is taken back; missing when nobody said so.
std::optional<bool> takesBack(const LetIn& letIn, const std::string& device,
                              const std::vector<std::string>& arguments) {
  const auto isSaid = [&](const char* flag) { return std::ranges::find(arguments, flag) != arguments.end(); };
  const std::vector<PlimWords::Phrase> names = letIn.names();
  if (names.empty()) return false;
  fmt::print("{} let in:\n", device);
  for (const PlimWords::Phrase& each : names) fmt::print("  {}\n", say(each, PlimWords::Lang::en));
  std::fflush(stdout);
  if (isSaid("--all") || isSaid("--keep")) return isSaid("--all");
  std::string answer;
  while (isatty(STDIN_FILENO)) {
    fmt::print("Take all of this back? (yes/no) ");
    std::fflush(stdout);
    if (!std::getline(std::cin, answer)) break;
    if (answer == "yes" || answer == "y") return true;
    if (answer == "no" || answer == "n") return false;
  }
  return std::nullopt;
}

/// Ends the pairing, if there still is one, and takes back what the device let in when the person says so.
int forget(const DeviceRoster::Device& device, bool isPaired, const std::vector<std::string>& arguments) {
  const Vault vault(device);
  const LetIn letIn = vault.letInBy(device);
  const std::optional<bool> isAll = takesBack(letIn, device.name, arguments);
  if (!isAll) return refused("Nothing is forgotten yet. Say --all to take this back too, or --keep to leave it.");
  try {
    if (isPaired) PairingStore::forget(device.key);
  } catch (const std::exception& error) {
    return refused(std::string("devices file: ") + error.what());
  }
  fmt::print("Forgot {} ({}).{}\n", device.name, shortKey(device),
             isPaired ? " A running plim-host closes its session within a second." : "");
  if (!*isAll && !letIn.names().empty()) {
    fmt::print("To take back later what it let in: plim-host forget {}\n", shortKey(device));
    return 0;
  }
  // From now on it lets nobody in; all that it did until then is there.
  const std::vector<PlimWords::Phrase> stayed = vault.letInBy(device).takeBack(vault.shared.get(), vault.store.get());
  for (const PlimWords::Phrase& each : stayed) {
    fmt::print(stderr, "Not taken back: {}\n", say(each, PlimWords::Lang::en));
  }
  if (!stayed.empty()) return 1;
  if (vault.isKnown) {
    Guards::drop(device.key);
    PairingStore::dropForgotten(device.key);
  }
  return 0;
}

}  // namespace

int list(const std::vector<std::string>&) {
  const std::optional<PairingStore::Devices> devices = readDevices();
  if (!devices) return 2;
  if (devices->empty()) fmt::print("No device is paired. Pair one with: plim-host pair\n");
  for (const DeviceRoster::Device& each : *devices) fmt::print("{}\n", line(each));
  for (const DeviceRoster::Device& each : PairingStore::forgotten()) {
    fmt::print("{0}  {1}  forgotten; plim-host forget {0} shows what is left of what it let in\n", shortKey(each),
               each.name);
  }
  return 0;
}

int forget(const std::vector<std::string>& arguments) {
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  if (arguments.empty()) {
    return refused(fmt::format("usage: plim-host forget <name or the first {}+ digits of its key> [--all | --keep]",
                               policy.deviceKeyPrefixMinimum));
  }
  const std::string& name = arguments[0];
  std::optional<PairingStore::Devices> devices = readDevices();
  if (!devices) return 2;
  PairingStore::Devices found = DeviceRoster(std::move(*devices), policy).matching(name);
  const bool isPaired = !found.empty();
  if (!isPaired) found = DeviceRoster(PairingStore::forgotten(), policy).matching(name);
  if (found.empty()) {
    return refused("No paired device is called \"" + name +
                   "\" or has a key starting with it. plim-host devices lists them.");
  }
  if (found.size() > 1) {
    std::string text = "More than one device matches \"" + name + "\"; give its key instead:";
    for (const DeviceRoster::Device& each : found) text += "\n" + line(each);
    return refused(text);
  }
  return forget(found[0], isPaired, arguments);
}

}  // namespace plim_host::DeviceCommands
