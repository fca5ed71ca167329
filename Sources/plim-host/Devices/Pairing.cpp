#include "plim-host/Devices/Pairing.h"

#include <fmt/format.h>

#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Log/Log.h"
#include "PlimLink/QUICLink.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "plim-host/Devices/DeviceMessages.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimCore::DeviceRoster;
using PlimProtocol::Goodbye;
using PlimProtocol::MessageKind;
using PlimProtocol::PairRequest;
using PlimProtocol::PairResult;
using PlimProtocol::JSONWire::decode;
using PlimProtocol::JSONWire::encode;

void keep(Host& host, PairingStore::Devices devices) {
  host.devices.reload(std::move(devices));
  host.pairedChanged(host.devices);
}

/// Each change starts from what the file says now. False when it could not be stored; then nothing changes. A device
/// that comes in starts a new list where the file is damaged, with those that the host knows.
bool changeDevices(Host& host, const std::function<void(DeviceRoster&)>& change, bool comesIn = false) {
  DeviceRoster changed = host.devices;
  const auto store = [&](PairingStore::Devices& devices) {
    changed.reload(std::move(devices));
    change(changed);
    devices = changed.devices();
  };
  try {
    comesIn ? PairingStore::add(host.devices.devices(), store) : PairingStore::change(store);
  } catch (const std::exception& error) {
    logLine(std::string("devices file: ") + error.what());
    return false;
  }
  keep(host, changed.devices());
  return true;
}

PairResult::Outcome pair(Host& host, const PairRequest& request, const std::optional<std::string>& key) {
  const std::string shownKey = key.value_or("none");
  if (const std::optional<std::string> why = key ? host.devices.unusableName(request.name) : std::nullopt) {
    logLine("pairing refused, key " + shownKey + ": " + *why);
    return PairResult::Outcome::failed;
  }
  const auto tryIt = [&, offer = PairingStore::offer()](DeviceRoster& devices) {
    devices.shown(offer);
    return devices.pair(key, request.name, PairingStore::keptCode(request.code), Base::Date::now());
  };
  DeviceRoster trial = host.devices;
  const DeviceRoster::Pairing result = tryIt(trial);
  const bool stored = result != DeviceRoster::Pairing::paired || changeDevices(host, tryIt, true);
  if (result == DeviceRoster::Pairing::paired) PairingStore::removeOffer();
  PairResult::Outcome outcome = stored ? outcomeOf(result) : PairResult::Outcome::failed;
  // It is in already, and asks again since it never heard so: the network went, or its app was closed.
  if (outcome == PairResult::Outcome::expired && host.devices.isPaired(*key)) outcome = PairResult::Outcome::paired;
  logLine(fmt::format("pairing {}, key {}: {}", request.name, shownKey, Base::textOf(outcome)));
  return outcome;
}

}  // namespace

PairResult::Outcome outcomeOf(DeviceRoster::Pairing result) {
  switch (result) {
    case DeviceRoster::Pairing::paired:
      return PairResult::Outcome::paired;
    case DeviceRoster::Pairing::wrongCode:
      return PairResult::Outcome::wrongCode;
    case DeviceRoster::Pairing::expired:
      return PairResult::Outcome::expired;
    case DeviceRoster::Pairing::noKey:
      return PairResult::Outcome::noKey;
    case DeviceRoster::Pairing::badName:
      break;
  }
  return PairResult::Outcome::failed;
}

void pairRequested(Host& host, const std::function<void(MessageKind, const std::string&)>& answer,
                   const std::optional<std::string>& key, const std::string& payload) {
  if (const std::optional<PairRequest> request = decode<PairRequest>(payload)) {
    const PairResult result{pair(host, *request, key)};
    // From the moment in which the device hears it, agents can ask there.
    if (host.seen && result.outcome == PairResult::Outcome::paired) *host.seen = true;
    answer(MessageKind::pairResult, encode(result));
  }
}

Event strangerPairs(const StrangerGate::Link& link, StrangerGate::Wish wish) {
  return {"pairing", [=, wish = std::move(wish)](Host& host) {
            pairRequested(
                host, [&](MessageKind kind, const std::string& payload) { link->sendControl(kind, payload); }, wish.key,
                wish.request);
            if (!host.devices.isPaired(wish.key)) return;
            link->trust();
            accept(host, link->number, link, wish.key);
            if (!wish.hello.empty()) clientSaid(host, link->number, MessageKind::hello, wish.hello);
          }};
}

void noteSeen(Host& host, const std::string& key) {
  if (!host.devices.isPaired(key)) return;
  changeDevices(host, [&](DeviceRoster& devices) { devices.seen(key, Base::Date::now()); });
}

void readDevices(Host& host) {
  try {
    keep(host, PairingStore::devices());
    logLine(fmt::format("{} paired device(s)", host.devices.devices().size()));
  } catch (const std::exception& error) {
    logLine(std::string("devices file unreadable, no device is paired until it is fixed: ") + error.what());
  }
}

Event devicesChanged() {
  return {"devicesFileChanged", [](Host& host) {
            try {
              keep(host, PairingStore::devices());
            } catch (const std::exception& error) {
              return logLine(std::string("devices file unreadable, keeping the devices known before: ") + error.what());
            }
            std::vector<uint64_t> gone;
            for (const auto& [link, client] : host.clients) {
              if (!client.key || !host.devices.isPaired(*client.key)) gone.push_back(link);
            }
            for (uint64_t link : gone) {
              turnOut(host, link, {.reason = Goodbye::notPaired, .reconnect = false}, "no longer paired, closed");
            }
            noteAudience(host);
          }};
}

}  // namespace plim_host
