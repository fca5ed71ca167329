#include "PlimHost/Review/ReviewPair.h"

#include <stdexcept>

#include "Base/Text/URL.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimReview/ReviewSeal.h"

namespace plim_host {

using PlimWords::phrase;
using PlimWords::whyOf;
namespace ReviewSeal = PlimReview::ReviewSeal;

/// A pairing that brought no device; `what()` says why.
struct ReviewPair::Ended : std::runtime_error {
  static Ended failed(const std::string& why) { return {why, true}; }
  static Ended timedOut() { return {"the code ran out", false}; }

  bool isTold;  ///< to the person

 private:
  Ended(const std::string& why, bool isTold) : std::runtime_error(why), isTold(isTold) {}
};

ReviewPair::~ReviewPair() {
  {
    Base::Monitor::Hold hold(monitor_);
    waiting_.request_stop();
  }
  pairings_.end();
}

void ReviewPair::start(const std::optional<std::string>& host) {
  const std::string& service = services_.policy.serviceDomain;
  if (!Base::isSetUp(services_.policy.serviceURL)) {
    services_.log("review: pairing ended, " + service + " is not set up");
    return alert(phrase(
        "기기에서 코멘트를 받으려면 내 plim 서비스가 있어야 해요 (services.json의 service). 시뮬레이터에서는 연결 "
        "없이 보낼 수 있어요."));
  }
  if (!host) {
    return alert(phrase(
        "이 Mac에는 %@의 문을 여는 키가 없어서 기기에서 보낼 수 없어요. 시뮬레이터에서는 연결 없이 보낼 수 있어요.",
        service));
  }
  const std::optional<System::P256Key> mine = key();
  if (!mine) return;
  const auto code = PlimCore::ReviewCode::drawn();

  Base::Monitor::Hold hold(monitor_);
  waiting_.request_stop();
  waiting_ = std::stop_source();
  alert(
      phrase(
          "기기에서 만드는 앱의 리뷰 모드로 처음 코멘트를 남기면 코드를 물어요. 이 숫자를 넣어 주세요. 10분 동안 쓸 수 "
          "있어요."),
      code.shown());
  const PlimCore::ReviewInvite invite{*host, {mine->publicKey()}, services_.machine.value_or("computer")};
  pairings_.start([this, meeting = Meeting{code, *mine, invite, waiting_.get_token()}] { pair(meeting); });
}

/// This machine's key; missing, and told, when the book cannot be used.
std::optional<System::P256Key> ReviewPair::key() {
  try {
    return System::P256Key::fromRaw(services_.devices.book().key.bytes);
  } catch (const std::exception& error) {
    services_.log("review: " + services_.devices.name() + ": " + error.what());
    alert(phrase("연결 목록을 읽지 못했어요: %@", whyOf(error)));
    return std::nullopt;
  }
}

void ReviewPair::pair(const Meeting& meeting) {
  std::optional<PlimWords::Phrase> text;
  std::optional<Ended> ended;
  try {
    const PlimCore::ReviewDevice device = meet(meeting);
    text = device.app
               ? phrase("%@의 %@을(를) 연결했어요. 이제 그 앱의 코멘트가 이 Mac에 와요.", device.device, *device.app)
               : phrase("%@의 앱을(를) 연결했어요. 이제 그 앱의 코멘트가 이 Mac에 와요.", device.device);
  } catch (const Ended& why) {
    ended = why;
    if (why.isTold) text = phrase("연결하지 못했어요: %@", whyOf(why));
  }
  Base::Monitor::Hold hold(monitor_);
  if (meeting.cancelled.stop_requested()) return;
  if (ended) services_.log(std::string("review: pairing ended, ") + ended->what());
  services_.alerts.closeCode();
  if (text) alert(*text);
}

/// Throws Ended. Once cancelled it looks a last time: the device may have answered, and believes that it is linked.
PlimCore::ReviewDevice ReviewPair::meet(const Meeting& meeting) {
  const std::string id = ReviewSeal::joinID(meeting.code);
  const std::string key = ReviewSeal::joinKey(meeting.code);
  post(ReviewSeal::seal(meeting.invite, key), id);
  const double until = services_.clock.now() + services_.policy.reviewCodeSeconds;
  while (services_.clock.now() < until && !meeting.cancelled.stop_requested()) {
    Base::pause(services_.clock, services_.policy.reviewPairPoll, meeting.cancelled);
    const std::optional<Base::Data> box = answer(id);
    if (!box) continue;
    PlimCore::ReviewHello hello;
    try {
      hello = ReviewSeal::open<PlimCore::ReviewHello>(box->bytes, key);
      ReviewSeal::letterKey(meeting.key, hello.key.bytes);  // else none of its letters could be opened
    } catch (const std::runtime_error&) {
      throw Ended::failed("the app's answer does not open");
    }
    if (!confirmed(hello, until, meeting.cancelled)) throw Ended::failed("you did not confirm the device");
    return add(hello);
  }
  throw Ended::timedOut();
}

void ReviewPair::post(const std::string& invite, const std::string& id) {
  const std::string& service = services_.policy.serviceDomain;
  bool isTaken = false;
  try {
    isTaken = server_.putJoin(invite, id);
  } catch (const PlimVault::VaultServerError& error) {
    throw Ended::failed(service + ": " + PlimWords::say(error.why, services_.lang));
  }
  if (!isTaken) throw Ended::failed(service + " refused the code");
}

/// Missing as long as the device gave none, or the service cannot be asked.
std::optional<Base::Data> ReviewPair::answer(const std::string& id) {
  try {
    const std::optional<PlimVault::JoinBox> box = server_.readJoin(id);
    return box ? box->answer : std::nullopt;
  } catch (const std::runtime_error&) {
    return std::nullopt;
  }
}

/// Whoever runs the service can find out the code and answer before the device does: the person tells which it is.
bool ReviewPair::confirmed(const PlimCore::ReviewHello& hello, double until, const std::stop_token& cancelled) {
  const auto answer = std::make_shared<Base::Answer<bool>>();
  {
    Base::Monitor::Hold hold(monitor_);
    if (cancelled.stop_requested()) return false;
    services_.alerts.ask(window(phrase("%@이(가) 연결하려고 해요. 방금 숫자를 넣은 기기가 맞나요?", hello.device)),
                         PlimWords::say(phrase("네, 제 기기예요"), services_.lang),
                         [answer](bool isIt) { answer->settle(isIt); });
  }
  return answer->wait(services_.clock, until, cancelled).value_or(false);
}

PlimCore::ReviewDevice ReviewPair::add(const PlimCore::ReviewHello& hello) {
  const PlimCore::ReviewDevice device{hello.key, hello.device, hello.app, services_.wall.since1970()};
  try {
    services_.devices.add(device);
  } catch (const std::exception& error) {
    throw Ended::failed(services_.devices.name() + ": " + error.what());
  }
  services_.log("review: paired " + device.app.value_or("an app") + " on " + device.device);
  return device;
}

ReviewAlert ReviewPair::window(const PlimWords::Phrase& text, const std::string& code) const {
  const auto say = [&](const PlimWords::Phrase& each) { return PlimWords::say(each, services_.lang); };
  return {say(phrase("앱 기기 연결")), say(text), code, say(phrase("닫기"))};
}

void ReviewPair::alert(const PlimWords::Phrase& text, const std::string& code) {
  services_.alerts.show(window(text, code));
}

}  // namespace plim_host
