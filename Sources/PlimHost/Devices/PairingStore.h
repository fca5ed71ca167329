#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "PlimCore/Devices/DeviceRoster.h"

/// The paired devices, and the offer to pair another one, in files that the host shares with its sub-commands.
namespace plim_host::PairingStore {

using Devices = std::vector<PlimCore::DeviceRoster::Device>;
using Offer = PlimCore::DeviceRoster::Offer;

/// Throws FileError or JSONError when the file cannot be read.
Devices devices();
/// The same; none while the file cannot be read, which the log tells.
Devices known();
/// Changes the list under its lock and gives it as it was written. Throws like `devices`, and what `change` throws;
/// then nothing is written.
Devices change(const std::function<void(Devices&)>& change);
/// The same for a device that comes in: a damaged list is set aside, and a new one begins with those `known`.
Devices add(const Devices& known, const std::function<void(Devices&)>& change);
/// Ends a device's pairing. What it let in stays. Throws like `change`.
void forget(const std::string& key);
/// Those that were forgotten and are not paired again, the last one at the end; none when their file cannot be read.
Devices forgotten();
/// Nothing that it let in is left.
void dropForgotten(const std::string& key);
/// When another program may have changed the list; missing without a file that can be read.
std::optional<Base::Date> devicesChanged();

/// As the file has it, which agents could open in an editor: nobody pairs with what stands there.
std::string keptCode(const std::string& code);
/// With its code as it is kept. Missing also when its file cannot be read.
std::optional<Offer> offer();
/// Throws FileError.
void save(const Offer& offer);
void removeOffer();

}  // namespace plim_host::PairingStore
