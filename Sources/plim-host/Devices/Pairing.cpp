#include "plim-host/Devices/Pairing.h"

#include <fmt/format.h>

#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Log/Log.h"
#include "PlimLink/QUICLink.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "plim-host/Devices/DeviceMessages.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/Host.h"

namespace plim_host {
namespace {

using PlimCore::DeviceRoster;
using PlimProtocol::Goodbye;
using PlimProtocol::Hello;
using PlimProtocol::MessageKind;
using PlimProtocol::PairRequest;
using PlimProtocol::PairResult;
using PlimProtocol::JSONWire::decode;
using PlimProtocol::JSONWire::encode;

/// Each change starts from what the file says now. False when it could not be stored; then nothing changes.
bool changeDevices(Host& host, const std::function<void(DeviceRoster&)>& change) {
  DeviceRoster changed = host.devices;
  try {
    PairingStore::change([&](PairingStore::Devices& devices) {
      changed.reload(std::move(devices));
      change(changed);
      devices = changed.devices();
    });
  } catch (const std::exception& error) {
    logLine(std::string("devices file: ") + error.what());
    return false;
  }
  host.devices.reload(changed.devices());
  return true;
}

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

PairResult::Outcome pair(Host& host, const PairRequest& request, const std::optional<std::string>& key) {
  const std::string shownKey = key.value_or("none");
  if (const std::optional<std::string> why = key ? host.devices.unusableName(request.name) : std::nullopt) {
    logLine("pairing refused, key " + shownKey + ": " + *why);
    return PairResult::Outcome::failed;
  }
  DeviceRoster::Pairing result = DeviceRoster::Pairing::noKey;
  const bool stored = changeDevices(host, [&](DeviceRoster& devices) {
    devices.shown(PairingStore::offer());
    result = devices.pair(key, request.name, request.code, Base::Date::now());
  });
  const bool isUsed = result != DeviceRoster::Pairing::noKey;
  if (isUsed) PairingStore::removeOffer();
  const PairResult::Outcome outcome = stored ? outcomeOf(result) : PairResult::Outcome::failed;
  logLine(fmt::format("pairing {}, key {}: {}", request.name, shownKey, Base::textOf(outcome)));
  return outcome;
}

}  // namespace

bool unpairedSaid(Host& host, uint64_t link, MessageKind kind, const std::string& payload) {
  Unpaired& device = host.unpaired.at(link);
  const auto answer = [link = device.link](MessageKind kind, const std::string& payload) {
    link->sendControl(kind, payload);
  };
  if (kind == MessageKind::ping) {
    if (const std::string bytes = pong(payload); !bytes.empty()) answer(MessageKind::pong, bytes);
  } else if (kind == MessageKind::hello) {
    const Hello hello = decode<Hello>(payload).value_or(Hello());
    logLine(fmt::format("unpaired {}: hello, {} {}", hello.device.value_or("unknown"), hello.app.value_or("?"),
                        hello.build.value_or("?")));
    device.hello = payload;
  } else if (kind == MessageKind::pairRequest) {
    pairRequested(host, answer, device.key, payload);
    if (!device.key || !host.devices.isPaired(*device.key)) return false;
    const Unpaired paired = host.unpaired.extract(link).mapped();
    accept(host, link, paired.link, paired.key);
    if (!paired.hello.empty()) clientSaid(host, link, MessageKind::hello, paired.hello);
    return true;
  }
  return false;
}

void pairRequested(Host& host, const std::function<void(MessageKind, const std::string&)>& answer,
                   const std::optional<std::string>& key, const std::string& payload) {
  if (const std::optional<PairRequest> request = decode<PairRequest>(payload)) {
    answer(MessageKind::pairResult, encode(PairResult{pair(host, *request, key)}));
  }
}

void noteSeen(Host& host, const std::string& key) {
  if (!host.devices.isPaired(key)) return;
  changeDevices(host, [&](DeviceRoster& devices) { devices.seen(key, Base::Date::now()); });
}

void readDevices(Host& host) {
  try {
    host.devices.reload(PairingStore::devices());
    logLine(fmt::format("{} paired device(s)", host.devices.devices().size()));
  } catch (const std::exception& error) {
    logLine(std::string("devices file unreadable, no device is paired until it is fixed: ") + error.what());
  }
}

Event devicesChanged() {
  return {"devicesFileChanged", [](Host& host) {
            try {
              host.devices.reload(PairingStore::devices());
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
