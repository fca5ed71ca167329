#include "plim-host/Devices/StrangerGate.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "plim-host/Devices/DeviceMessages.h"
#include "plim-host/Devices/Pairing.h"

namespace plim_host {

using PlimLink::LinkEvent;
using PlimProtocol::MessageKind;
using PlimProtocol::PairRequest;
using PlimProtocol::PairResult;
using PlimProtocol::JSONWire::decode;
using PlimProtocol::JSONWire::encode;

namespace {

constexpr int mostFailures = 5;
constexpr double mostWords =
    30;  // at a time; one more each second, since a phone waits until the person shows the code
constexpr size_t longestWord = 4096;
constexpr double pingSpacing = 0.02;

double moment() { return Base::monotonicClock().now(); }

}  // namespace

void StrangerGate::knows(const std::vector<PlimCore::DeviceRoster::Device>& paired) {
  Base::Monitor::Hold hold(monitor_);
  paired_.clear();
  for (const auto& each : paired) paired_.insert(each.key);
}

bool StrangerGate::isPaired(const std::optional<std::string>& key) {
  Base::Monitor::Hold hold(monitor_);
  return key && paired_.contains(*key);
}

void StrangerGate::happened(const Link& link, LinkEvent event) {
  if (const auto* opened = event.get<LinkEvent::Opened>()) visitors_[link->number] = {.key = opened->peerKey};
  const auto found = visitors_.find(link->number);
  if (found == visitors_.end()) return;  // it ended before it had said anything
  Visitor& visitor = found->second;
  if (!visitor.isIn && isPaired(visitor.key)) {
    visitor.isIn = true;
    if (!event.get<LinkEvent::Opened>()) cameIn(link, visitor);
  }
  const bool isOver = event.get<LinkEvent::Closed>();
  if (visitor.isIn) {
    services_.pass(link, std::move(event));
  } else if (event.get<LinkEvent::Opened>()) {
    link->sendControl(MessageKind::pairingWanted, "");
  } else if (const auto* message = event.get<LinkEvent::Control>()) {
    said(link, visitor, *message);
  } else if (isOver) {
    left(visitor);
  }
  if (isOver) visitors_.erase(found);
}

/// The device was paired while it waited. Whoever did that with its own request was told of already.
void StrangerGate::cameIn(const Link& link, const Visitor& visitor) {
  if (visitor.hasCode) return;
  services_.pass(link, {LinkEvent::Opened{visitor.key}});
  if (!visitor.hello.empty()) services_.pass(link, {LinkEvent::Control{MessageKind::hello, visitor.hello, nullptr}});
}

void StrangerGate::said(const Link& link, Visitor& visitor, const LinkEvent::Control& message) {
  if (visitor.failures >= mostFailures) return;  // the link is closing
  if (message.kind == MessageKind::ping) {
    if (moment() - std::exchange(visitor.pingedAt, moment()) < pingSpacing) return;
    if (const std::string bytes = pong(message.payload); !bytes.empty()) link->sendControl(MessageKind::pong, bytes);
    return;
  }
  if (!isPatient(visitor, message.payload.size())) {
    visitor.failures = mostFailures;
  } else if (message.kind == MessageKind::hello) {
    visitor.hello = message.payload;
  } else if (message.kind == MessageKind::pairRequest) {
    asked(link, visitor, message.payload);
  }
  if (visitor.failures >= mostFailures) link->close();
}

bool StrangerGate::isPatient(Visitor& visitor, size_t size) {
  const double passed = moment() - std::exchange(visitor.heardAt, moment());
  visitor.words = std::max(0.0, visitor.words - passed) + 1;
  return size <= longestWord && visitor.words <= mostWords;
}

void StrangerGate::asked(const Link& link, Visitor& visitor, const std::string& payload) {
  const std::optional<PairRequest> request = decode<PairRequest>(payload);
  if (!request) return;
  const PairResult::Outcome outcome = outcomeOf(PlimCore::DeviceRoster::judge(
      PairingStore::offer(), visitor.key, PairingStore::keptCode(request->code), Base::Date::now()));
  if (outcome == PairResult::Outcome::paired) {
    visitor.hasCode = true;
    return services_.pair(link, {*visitor.key, payload, visitor.hello});
  }
  visitor.failures++;
  link->sendControl(MessageKind::pairResult, encode(PairResult{outcome}));
}

void StrangerGate::left(const Visitor& visitor) {
  constexpr size_t longestName = 40;
  const auto hello = decode<PlimProtocol::Hello>(visitor.hello).value_or(PlimProtocol::Hello());
  gone_.add(fmt::format("a device that is not paired has left: {}, key {}, {} times turned away",
                        Base::first(hello.device.value_or("unknown"), longestName), visitor.key.value_or("none"),
                        visitor.failures));
}

}  // namespace plim_host
