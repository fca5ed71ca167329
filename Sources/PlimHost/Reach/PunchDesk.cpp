#include "PlimHost/Reach/PunchDesk.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Reach/PunchRules.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimLink/SignedRecord.h"

namespace plim_host {

using PlimProtocol::PunchAnswer;
using PlimProtocol::PunchRequest;
using PlimProtocol::UDPEndpoint;

namespace {

struct Read {
  PunchRequest request;
  std::optional<std::string> device;  ///< its name; missing when it is not paired
};

std::optional<std::string> deviceOf(const std::string& key) {
  try {
    const PairingStore::Devices devices = PairingStore::devices();
    const auto found = std::ranges::find(devices, key, &PlimCore::DeviceRoster::Device::key);
    return found == devices.end() ? std::nullopt : std::optional(found->name);
  } catch (const std::exception&) {
    return std::nullopt;
  }
}

/// Throws what is wrong with the request.
Read read(const std::string& text) {
  const auto record = PlimProtocol::JSONWire::decode<PlimProtocol::SignedRecord>(text);
  if (!record) throw std::runtime_error("not a punch request");
  auto verified = PlimLink::verified<PunchRequest>(*record);
  if (!verified) throw std::runtime_error("the signature does not match the key");
  if (std::optional<std::string> why = verified->value.unusable()) throw std::runtime_error(*why);
  return {std::move(verified->value), deviceOf(verified->key)};
}

std::string textOf(const std::vector<UDPEndpoint>& endpoints) {
  std::vector<std::string> texts;
  for (const UDPEndpoint& each : endpoints) texts.push_back(each.text());
  return Base::joined(texts, ", ");
}

}  // namespace

std::string PunchDesk::answer(const std::string& request) const {
  return PlimProtocol::JSONWire::encode(punch(request));
}

PunchAnswer PunchDesk::punch(const std::string& text) const {
  Read read;
  try {
    read = plim_host::read(text);
  } catch (const std::exception& problem) {
    services_.log(std::string("door: punch refused, ") + problem.what());
    return {.refused = problem.what()};
  }
  const PunchRequest& request = read.request;
  const auto now = static_cast<int64_t>(services_.wall.since1970());
  if (auto refusal =
          PlimCore::PunchRules::check(request.seen, request.at, read.device.has_value(), now, services_.policy)) {
    const std::string why(Base::textOf(*refusal));
    services_.log("door: punch refused for " + read.device.value_or("an unpaired key") + ", " + why);
    return {.refused = why};
  }
  std::set<std::string> addresses{request.seen.address};
  if (request.alsoSeen) addresses.insert(request.alsoSeen->address);
  for (const std::string& each : addresses) services_.paths.permitRelay(each);
  PunchAnswer answer;
  if (!services_.relayOnly) {
    services_.paths.punch(request.token.bytes, request.seen);
    answer.endpoints = services_.paths.publicEndpoints();
  }
  answer.relay = services_.paths.relayed();
  services_.log("door: punch for " + *read.device + " toward " + request.seen.text() + " (" + request.carrier() +
                "); seen at " + textOf(answer.endpoints) +
                (answer.relay ? "; relay " + answer.relay->text() : "; no relay") +
                (services_.relayOnly ? " (relay only)" : ""));
  return answer;
}

}  // namespace plim_host
