#include "Fakes/Phone.h"

#include "PlimLink/KeyFingerprint.h"
#include "PlimProtocol/Reach/Punch.h"
#include "PlimProtocol/Reach/Rendezvous.h"
#include "System/HTTPS/Client.h"

Phone::Phone(const std::string& identity)
    : identity_(System::openPKCS12(identity, password)),
      port_(std::make_unique<System::QUIC::Port>(System::QUIC::Port::Settings{
          .address = "127.0.0.1", .protocols = {PlimLink::QUICLink::alpn}, .identity = identity_, .greet = {}})) {}
Phone::~Phone() {
  if (way_) way_->cut();
  port_.reset();
}

void Phone::connectAway(const Away& away, const std::string& hostKey, const PlimProtocol::Hello& hello) {
  away_ = away;
  hostKey_ = hostKey;
  token_ = PlimProtocol::PathPacket::newToken();
  way_ = std::make_unique<PhoneWay>();
  findWay();
  begin(hostKey, hello);
}

void Phone::connect(const std::string& host, uint16_t port, const std::optional<std::string>& hostKey,
                    const PlimProtocol::Hello& hello) {
  away_.reset();
  way_ = std::make_unique<PhoneWay>(System::Address{host, port});
  way_->weather(weather_);
  begin(hostKey, hello);
}

std::optional<std::string> Phone::next(Kind kind, double seconds) {
  Base::Monitor::Hold hold(monitor_);
  const auto first = [&] { return std::ranges::find(now_.messages, kind, &PlimLink::LinkEvent::Control::kind); };
  hold.wait(clock_, clock_.now() + seconds, [&] { return first() != now_.messages.end() || now_.end; });
  const auto found = first();
  if (found == now_.messages.end()) return std::nullopt;
  std::string payload = std::move(found->payload);
  now_.messages.erase(found);
  return payload;
}

std::optional<PlimProtocol::VideoFrame> Phone::nextFrame(double seconds) {
  Base::Monitor::Hold hold(monitor_);
  if (!hold.wait(clock_, clock_.now() + seconds, [&] { return !now_.frames.empty() || now_.end; }) ||
      now_.frames.empty()) {
    return std::nullopt;
  }
  PlimProtocol::VideoFrame frame = std::move(now_.frames.front());
  now_.frames.pop_front();
  return frame;
}

bool Phone::waitUntilOpen(double seconds) {
  Base::Monitor::Hold hold(monitor_);
  hold.wait(clock_, clock_.now() + seconds, [&] { return now_.opened || now_.end; });
  return now_.opened && !now_.end;
}

std::optional<std::string> Phone::ended(double seconds) {
  Base::Monitor::Hold hold(monitor_);
  hold.wait(clock_, clock_.now() + seconds, [&] { return now_.end.has_value(); });
  return now_.end;
}

void Phone::move() {
  way_->move();
  if (away_) findWay();
}

void Phone::begin(const std::optional<std::string>& hostKey, const PlimProtocol::Hello& hello) {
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

void Phone::findWay() {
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

void Phone::heard(PlimLink::LinkEvent event) {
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
