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
#include "PlimLink/KeyFingerprint.h"
#include "PlimLink/QUICLink.h"
#include "PlimLink/SignedRecord.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/SessionMessages.h"
#include "PlimProtocol/Reach/Punch.h"
#include "PlimProtocol/Reach/Rendezvous.h"
#include "System/HTTPS/Client.h"

/// The person's phone. It keeps one link to a host and every message that comes until it is taken.
class Phone {
 public:
  using Kind = PlimProtocol::MessageKind;

  /// `identity` is a PKCS#12 file of an earlier `newIdentity`, so that the host knows the phone again.
  explicit Phone(const std::string& identity = newIdentity())
      : identity_(System::openPKCS12(identity, password)),
        port_(std::make_unique<System::QUIC::Port>(System::QUIC::Port::Settings{
            .address = "127.0.0.1", .protocols = {PlimLink::QUICLink::alpn}, .identity = identity_, .greet = {}})) {}
  ~Phone() {
    if (way_) way_->cut();
    port_.reset();
  }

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
                   const PlimProtocol::Hello& hello = {.device = "Phone"}) {
    away_ = away;
    hostKey_ = hostKey;
    token_ = PlimProtocol::PathPacket::newToken();
    way_ = std::make_unique<PhoneWay>();
    findWay();
    begin(hostKey, hello);
  }

  /// Begins a link; with `hostKey` only to the host of that key. The phone speaks first.
  void connect(const std::string& host, uint16_t port, const std::optional<std::string>& hostKey = std::nullopt,
               const PlimProtocol::Hello& hello = {.device = "Phone"}) {
    away_.reset();
    way_ = std::make_unique<PhoneWay>(System::Address{host, port});
    way_->weather(weather_);
    begin(hostKey, hello);
  }

  void send(Kind kind, std::string_view payload = {}) { link_->sendControl(kind, payload); }
  template <class Record>
  void sendJSON(Kind kind, const Record& record) {
    send(kind, PlimProtocol::JSONWire::encode(record));
  }

  /// Takes the oldest message of that kind; waits for one. Missing when none comes.
  std::optional<std::string> next(Kind kind, double seconds = 60) {
    Base::Monitor::Hold hold(monitor_);
    const auto first = [&] { return std::ranges::find(now_.messages, kind, &PlimLink::LinkEvent::Control::kind); };
    hold.wait(clock_, clock_.now() + seconds, [&] { return first() != now_.messages.end() || now_.end; });
    const auto found = first();
    if (found == now_.messages.end()) return std::nullopt;
    std::string payload = std::move(found->payload);
    now_.messages.erase(found);
    return payload;
  }
  template <class Record>
  std::optional<Record> nextJSON(Kind kind, double seconds = 60) {
    const std::optional<std::string> payload = next(kind, seconds);
    return payload ? PlimProtocol::JSONWire::decode<Record>(*payload) : std::nullopt;
  }
  /// Takes the oldest whole picture; waits for one.
  std::optional<PlimProtocol::VideoFrame> nextFrame(double seconds = 60) {
    Base::Monitor::Hold hold(monitor_);
    if (!hold.wait(clock_, clock_.now() + seconds, [&] { return !now_.frames.empty() || now_.end; }) ||
        now_.frames.empty()) {
      return std::nullopt;
    }
    PlimProtocol::VideoFrame frame = std::move(now_.frames.front());
    now_.frames.pop_front();
    return frame;
  }

  bool waitUntilOpen(double seconds = 60) {
    Base::Monitor::Hold hold(monitor_);
    hold.wait(clock_, clock_.now() + seconds, [&] { return now_.opened || now_.end; });
    return now_.opened && !now_.end;
  }
  /// Why the link ended; waits for it. Missing when it goes on.
  std::optional<std::string> ended(double seconds = 60) {
    Base::Monitor::Hold hold(monitor_);
    hold.wait(clock_, clock_.now() + seconds, [&] { return now_.end.has_value(); });
    return now_.end;
  }

  /// Says goodbye; the host closes the link.
  void leave() { sendJSON(Kind::goodbye, PlimProtocol::Goodbye{.reason = PlimProtocol::Goodbye::quit}); }
  /// Is gone without a word, as when its battery is empty.
  void vanish() { way_->cut(); }
  /// Is out of reach for as long as it holds.
  void hold(bool holds) { way_->hold(holds); }
  /// What the network is like from the next link on.
  void weather(const PhoneWay::Weather& weather) { weather_ = weather; }
  /// Goes on from another address.
  void move() {
    way_->move();
    if (away_) findWay();
  }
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

  void begin(const std::optional<std::string>& hostKey, const PlimProtocol::Hello& hello) {
    if (link_) link_->close();
    {
      Base::Monitor::Hold hold(monitor_);
      now_ = {};
    }
    const auto number = ++number_;
    link_ = PlimLink::QUICLink::connect(*port_, "127.0.0.1", way_->port(), hostKey, [=, this](const auto&, auto event) {
      if (number == number_) heard(std::move(event));
    });
    sendJSON(Kind::hello, hello);
  }

  void findWay() {
    const auto seen = way_->seen(away_->stun);
    if (!seen) throw std::runtime_error("no STUN server answers");
    const auto now = static_cast<int64_t>(Base::systemWallClock().since1970());
    const PlimProtocol::PunchRequest request{*seen, std::nullopt, {token_}, now};
    const System::HTTPS::Response response =
        System::HTTPS::Client(away_->authorities)
            .send({.method = "POST",
                   .url = PlimProtocol::Rendezvous(away_->service).punchURL(hostKey_),
                   .body = PlimProtocol::JSONWire::encode(
                       PlimLink::signedRecord(request, System::P256Key::fromPKCS8(identity_.key)))});
    const auto answer = PlimProtocol::JSONWire::decode<PlimProtocol::PunchAnswer>(response.body);
    if (response.status != 200 || !answer) throw std::runtime_error("the service says " + response.body);
    if (answer->refused) throw std::runtime_error("the host says " + *answer->refused);
    std::vector<PlimCore::Endpoint> ways;
    for (const auto& each : answer->endpoints) ways.push_back({each.address, each.port, false});
    if (answer->relay) ways.push_back({answer->relay->address, answer->relay->port, true});
    way_->use(token_, ways);
  }

  void heard(PlimLink::LinkEvent event) {
    onEvent(event);
    Base::Monitor::Hold hold(monitor_);
    if (event.get<PlimLink::LinkEvent::Opened>()) now_.opened = true;
    if (auto* closed = event.get<PlimLink::LinkEvent::Closed>()) now_.end = closed->reason;
    if (auto* video = std::get_if<PlimLink::LinkEvent::Video>(&event.what))
      now_.frames.push_back(std::move(video->frame));
    if (event.get<PlimLink::LinkEvent::VideoLoss>()) link_->sendControl(Kind::keyframeRequest, {});
    if (auto* message = std::get_if<PlimLink::LinkEvent::Control>(&event.what)) {
      message->hold = nullptr;  // however much comes, the host may go on
      now_.messages.push_back(std::move(*message));
    }
    hold.changed();
  }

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
