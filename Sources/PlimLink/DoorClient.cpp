#include "PlimLink/DoorClient.h"

#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/LinkPolicy.h"
#include "PlimLink/HeldLine.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "System/WebSocket/WebSocket.h"

namespace PlimLink {

using PlimProtocol::DoorMessage;
using PlimProtocol::DoorReply;
using PlimProtocol::JSONWire::encode;

namespace {

/// One WebSocket from its beginning to its end.
class Session {
 public:
  explicit Session(const DoorClient& door) : door_(door), socket_(door.url, door.authorities) {}

  HeldLine::Ended hold() {
    try {
      while (true) listen();
    } catch (const System::WebSocketClosed& closed) {
      return {isOpen_, closed.code ? "closed (" + std::to_string(closed.code) + ")" : closed.what()};
    } catch (const std::exception& problem) {
      return {isOpen_, problem.what()};
    }
  }

 private:
  void listen() {
    std::string text;
    try {
      text = socket_.receive({&clock_, nextPing_});
    } catch (const System::NetTimeout&) {
      return ping();
    }
    lastHeard_ = clock_.now();
    if (auto message = PlimProtocol::JSONWire::decode<DoorMessage>(text)) take(*message);
  }

  void ping() {
    const double quiet = 2 * door_.policy.doorPing;
    if (clock_.now() - lastHeard_ > quiet) {
      throw std::runtime_error("nothing heard for " + std::to_string(static_cast<int64_t>(quiet)) + " s");
    }
    socket_.send("ping");
    nextPing_ = clock_.now() + door_.policy.doorPing;
  }

  void take(const DoorMessage& message) {
    if (message.challenge) {
      const std::string bytes = std::string(PlimProtocol::punchProofPrefix) + *message.challenge;
      socket_.send(encode(DoorReply{.proof = door_.prove(bytes)}));
    }
    if (message.open.value_or(false)) {
      isOpen_ = true;
      door_.log("door: open at " + Base::URL::parse(door_.url)->host.value_or(door_.policy.serviceDomain));
    }
    answer(message.punch, door_.punch);
    answer(message.review, door_.review);
  }

  void answer(const std::optional<DoorMessage::Ask>& ask, const DoorClient::Answer& answer) {
    if (!ask) return;
    asks_.start([this, ask = *ask, answer] {
      socket_.send(encode(DoorReply{.answer = DoorReply::Answer{ask.id, answer(ask.request)}}));
    });
  }

  const DoorClient& door_;
  const Base::Clock& clock_ = Base::bootClock();
  System::WebSocket socket_;
  bool isOpen_ = false;
  double lastHeard_ = clock_.now();
  double nextPing_ = clock_.now() + door_.policy.doorPing;
  Base::Tasks asks_{"door ask"};  // ends first
};

}  // namespace

void DoorClient::run() const {
  HeldLine::run("door", {policy.doorRetryFirstDelay, policy.doorRetryMaxDelay},
                {log, [](double seconds) { Base::pause(Base::bootClock(), seconds); }},
                [this] { return Session(*this).hold(); });
}

}  // namespace PlimLink
