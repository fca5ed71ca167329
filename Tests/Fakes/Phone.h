#pragma once

#include <algorithm>
#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Fakes/PhoneWay.h"
#include "PlimLink/QUICLink.h"
#include "PlimLink/SignedRecord.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/SessionMessages.h"

/// The person's phone. It keeps one link to a host and every message that comes until it is taken.
class Phone {
 public:
  using Kind = PlimProtocol::MessageKind;

  /// `identity` is a PKCS#12 file of an earlier `newIdentity`, so that the host knows the phone again.
  explicit Phone(const std::string& identity = newIdentity());
  ~Phone();

  static std::string newIdentity() { return System::newIdentity("phone", 30, password); }
  /// By which the host knows it.
  std::string key() const { return *PlimLink::KeyFingerprint::ofCertificate(identity_.certificates.at(0)); }

  /// How a phone elsewhere finds its host.
  struct Away {
    std::string service;  ///< the rendezvous service's address
    System::Address stun;
    Base::Path authorities = {};  ///< for the service's certificate, in place of the system's
  };
  /// Begins a link through routers and relays: asks the host for a way over the rendezvous service. Throws what went
  /// wrong before there was anything to dial.
  void connectAway(const Away& away, const std::string& hostKey,
                   const PlimProtocol::Hello& hello = {.device = "Phone"});

  /// Begins a link; with `hostKey` only to the host of that key. The phone speaks first.
  void connect(const std::string& host, uint16_t port, const std::optional<std::string>& hostKey = std::nullopt,
               const PlimProtocol::Hello& hello = {.device = "Phone"});

  void send(Kind kind, std::string_view payload = {}) { link_->sendControl(kind, payload); }
  template <class Record>
  void sendJSON(Kind kind, const Record& record) {
    send(kind, PlimProtocol::JSONWire::encode(record));
  }

  /// Takes the oldest message of that kind; waits for one. Missing when none comes.
  std::optional<std::string> next(Kind kind, double seconds = 60);
  template <class Record>
  std::optional<Record> nextJSON(Kind kind, double seconds = 60) {
    const std::optional<std::string> payload = next(kind, seconds);
    return payload ? PlimProtocol::JSONWire::decode<Record>(*payload) : std::nullopt;
  }
  /// Takes the oldest whole picture; waits for one.
  std::optional<PlimProtocol::VideoFrame> nextFrame(double seconds = 60);

  bool waitUntilOpen(double seconds = 60);
  /// Why the link ended; waits for it. Missing when it goes on.
  std::optional<std::string> ended(double seconds = 60);

  /// Says goodbye; the host closes the link.
  void leave() { sendJSON(Kind::goodbye, PlimProtocol::Goodbye{.reason = PlimProtocol::Goodbye::quit}); }
  /// Is gone without a word, as when its battery is empty.
  void vanish() { way_->cut(); }
  /// Is out of reach for as long as it holds.
  void hold(bool holds) { way_->hold(holds); }
  /// What the network is like from the next link on.
  void weather(const PhoneWay::Weather& weather) { weather_ = weather; }
  /// Goes on from another address.
  void move();
  /// The way that a phone elsewhere has found.
  std::optional<PlimCore::Endpoint> path() { return way_->path(); }

  /// Called with each message, from the link's thread; set before `connect`.
  std::function<void(const PlimLink::LinkEvent&)> onEvent = [](const PlimLink::LinkEvent&) {};

 private:
  static constexpr const char* password = "phone";

  /// What came on the link that is up now.
  struct Heard {
    std::deque<PlimLink::LinkEvent::Control> messages;
    std::deque<PlimProtocol::VideoFrame> frames;
    bool opened = false;
    std::optional<std::string> end;
  };

  void begin(const std::optional<std::string>& hostKey, const PlimProtocol::Hello& hello);

  void findWay();

  void heard(PlimLink::LinkEvent event);

  const Base::Clock& clock_ = Base::monotonicClock();
  const System::KeyAndCertificates identity_;
  Base::Monitor monitor_;
  Heard now_;  // guarded by monitor_
  std::atomic<int> number_ = 0;
  std::shared_ptr<PlimLink::QUICLink> link_;
  std::unique_ptr<PhoneWay> way_;
  PhoneWay::Weather weather_;
  std::optional<Away> away_;
  std::string hostKey_, token_;
  std::unique_ptr<System::QUIC::Port> port_;  // ends first
};
