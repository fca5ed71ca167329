#include <csignal>
#include <cstdlib>
#include <fstream>
#include <iostream>

#include "Base/Text/Bytes.h"
#include "Base/Text/Text.h"
#include "Fakes/Phone.h"
#include "PlimLink/HostClock.h"
#include "PlimProtocol/Messages/Browser.h"
#include "PlimProtocol/Messages/Input.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "PlimProtocol/Messages/PromptCards.h"

using namespace PlimProtocol;

namespace {

constexpr std::string_view usage =
    R"(usage: phone HOST PORT [FILE [LOST DELAY KBPS]]    over a network that loses LOST % and takes DELAY ms each way
   or: phone 'plim-pair:{...}' [FILE]
   or: phone away SERVICE HOSTKEY STUN:PORT [FILE [AUTHORITIES]]    through the rendezvous service
   or: phone key FILE                                               prints the phone's key
  FILE keeps the phone's identity and is made when there is none, so that the host knows the phone again. What comes
  is printed; the pictures go to "screen.hevc", the newest of the agents' browser to "tab.jpeg". Type:
    pair CODE NAME        answer an invitation; with a plim-pair text the phone does it by itself
    tap X Y               places are shares of the picture, from 0 to 1
    press X Y             and "drag X Y" with the button down
    scroll X Y DX DY
    type TEXT             into the program in front
    key NUMBER            by its USB number, down and up
    choose ID BUTTON [TEXT]   answer a card
    ping                  the host answers with pong
    times                 from now on each picture is told, with the seconds of this machine's monotonic clock
    KIND [JSON]           any other message, such as: fetchOptions    selectSource {"window":7}
    move                  go on from another address
    hold                  be out of reach; "go on" ends it
    leave                 say goodbye and end
    vanish                end without a word
)";

std::string identityFrom(const std::string& file) {
  if (file.empty()) return Phone::newIdentity();
  if (std::optional<std::string> kept = Base::readFile(file)) return *kept;
  const std::string made = Phone::newIdentity();
  Base::writeFile(file, made);
  return made;
}

bool isText(std::string_view payload) { return Base::isValidUTF8(payload) && !payload.starts_with('\0'); }

/// In one piece, since the link and the main thread both write.
void print(const std::string& line) { std::cout << line + "\n" << std::flush; }

/// Prints messages, and keeps the pictures as a file that players read.
class Screen {
 public:
  void tellEach() { tellsEach_ = true; }
  void show(const PlimLink::LinkEvent& event) {
    if (auto* opened = event.get<PlimLink::LinkEvent::Opened>()) {
      print("open; the host's key is " + opened->peerKey.value_or("unknown"));
    } else if (auto* closed = event.get<PlimLink::LinkEvent::Closed>()) {
      print("closed: " + closed->reason);
    } else if (event.get<PlimLink::LinkEvent::VideoLoss>()) {
      print("pictures were lost");
    } else if (auto* video = event.get<PlimLink::LinkEvent::Video>()) {
      keep(video->frame);
    } else if (auto* message = event.get<PlimLink::LinkEvent::Control>()) {
      if (message->kind == MessageKind::tick || message->kind == MessageKind::macPointer) return;
      if (message->kind == MessageKind::browserView) {
        if (auto view = BrowserView::decode(message->payload)) Base::writeFile("tab.jpeg", view->jpeg);
      }
      print(std::string(Base::textOf(message->kind)) + " " +
            (isText(message->payload) ? message->payload : std::to_string(message->payload.size()) + " bytes"));
    }
  }

 private:
  void keep(const VideoFrame& frame) {
    if (!file_.is_open()) file_.open("screen.hevc", std::ios::binary);
    const std::string_view start("\0\0\0\1", 4);
    for (const std::string& each : frame.parameterSets) file_ << start << each;
    for (std::string_view rest = frame.nalus; rest.size() >= 4;) {
      const size_t length = Base::take<uint32_t>(rest);
      file_ << start << rest.substr(0, length);
      rest.remove_prefix(std::min(length, rest.size()));
    }
    file_.flush();
    if (tellsEach_) {
      print("picture at " + Base::text(Base::monotonicClock().now()) + " " + std::to_string(frame.nalus.size()) +
            (frame.isKeyframe ? " bytes, keyframe" : " bytes"));
    } else if (++frames_ % 60 == 1)
      print("picture " + std::to_string(frames_));
  }

  std::atomic<bool> tellsEach_ = false;
  std::ofstream file_;
  int frames_ = 0;
};

float share(std::string_view text) { return static_cast<float>(Base::decimalNumber(text).value_or(0)); }

void tap(Phone& phone, float x, float y) {
  for (auto phase : {PointerEvent::Phase::down, PointerEvent::Phase::up}) {
    phone.send(MessageKind::pointer, PointerEvent{phase, PointerEvent::Button::left, x, y}.encoded());
  }
}

/// False for a line that is no command.
bool obey(Phone& phone, const std::string& line) {
  const std::vector<std::string_view> words = Base::words(line);
  const auto rest = [&](size_t from) {
    return from < words.size() ? line.substr(words[from].data() - line.data()) : "";
  };
  const auto number = [&](size_t at) { return at < words.size() ? Base::wholeNumber(words[at]).value_or(0) : 0; };
  const std::string_view word = words[0];
  if (word == "pair" && words.size() > 2) {
    phone.sendJSON(MessageKind::pairRequest, PairRequest{std::string(words[1]), rest(2)});
  } else if (word == "tap" && words.size() == 3) {
    tap(phone, share(words[1]), share(words[2]));
  } else if ((word == "press" || word == "drag") && words.size() == 3) {
    const auto phase = word == "press" ? PointerEvent::Phase::firstDown : PointerEvent::Phase::move;
    phone.send(MessageKind::pointer,
               PointerEvent{phase, PointerEvent::Button::left, share(words[1]), share(words[2])}.encoded());
  } else if (word == "scroll" && words.size() == 5) {
    phone.send(MessageKind::scroll,
               ScrollEvent{share(words[1]), share(words[2]), share(words[3]), share(words[4])}.encoded());
  } else if (word == "type") {
    phone.send(MessageKind::action, JSONWire::text({{"type", {{"text", rest(1)}}}}));
  } else if (word == "key" && words.size() == 2) {
    for (bool down : {true, false}) {
      phone.send(MessageKind::key, KeyEvent{static_cast<uint16_t>(number(1)), down}.encoded());
    }
  } else if (word == "choose" && words.size() > 2) {
    phone.sendJSON(MessageKind::promptChoice,
                   PromptChoice{number(1), number(2), words.size() > 3 ? std::optional(rest(3)) : std::nullopt});
  } else if (word == "ping") {
    phone.send(MessageKind::ping, Ping{PlimLink::HostClock::nowNs()}.encoded());
  } else if (word == "move") {
    phone.move();
  } else if (word == "hold" || line == "go on") {
    phone.hold(word == "hold");
  } else if (std::optional<MessageKind> kind = Base::fromText<MessageKind>(word)) {
    phone.send(*kind, rest(1));
  } else {
    return false;
  }
  return true;
}

/// Where the phone finds its host, from the arguments; false when they say nothing.
bool dial(Phone& phone, const std::vector<std::string>& arguments) {
  const auto port = [](std::string_view text) { return static_cast<uint16_t>(Base::wholeNumber(text).value_or(0)); };
  const char* language = std::getenv("LANG");
  const Hello hello{.device = "Phone", .language = language ? language : "en"};
  if (const std::optional<PairingInvite> invite = PairingInvite::read(arguments[0])) {
    phone.connect(invite->addresses.empty() ? "127.0.0.1" : invite->addresses[0], invite->port, invite->host, hello);
    phone.sendJSON(MessageKind::pairRequest, PairRequest{invite->code, "Phone"});
  } else if (arguments[0] == "away" && arguments.size() >= 4) {
    const std::vector<std::string_view> stun = Base::split(arguments[3], ':');
    phone.connectAway(
        {arguments[1], {std::string(stun[0]), port(stun.back())}, arguments.size() > 5 ? arguments[5] : ""},
        arguments[2], hello);
  } else if (arguments.size() >= 2) {
    const auto number = [&](size_t at) {
      return at < arguments.size() ? Base::decimalNumber(arguments[at]).value_or(0) : 0;
    };
    phone.weather({.lost = number(3), .delay = number(4) / 1000, .kbps = number(5)});
    phone.connect(arguments[0], port(arguments[1]), std::nullopt, hello);
  } else {
    return false;
  }
  return true;
}

/// The argument that names the phone's own file.
std::string fileIn(const std::vector<std::string>& arguments) {
  const size_t at = arguments[0] == "away" ? 4 : arguments[0] == "key" || PairingInvite::read(arguments[0]) ? 1 : 2;
  return at < arguments.size() ? arguments[at] : "";
}

}  // namespace

int main(int count, char** texts) {
  std::signal(SIGPIPE, SIG_IGN);
  const std::vector<std::string> arguments(texts + 1, texts + count);
  if (arguments.empty() || arguments[0].starts_with("--")) {
    std::cerr << usage;
    return 2;
  }
  Screen screen;
  Phone phone(identityFrom(fileIn(arguments)));
  std::cout << phone.key() << std::endl;
  if (arguments[0] == "key") return 0;
  phone.onEvent = [&](const PlimLink::LinkEvent& event) { screen.show(event); };
  const double began = Base::monotonicClock().now();
  try {
    if (!dial(phone, arguments)) {
      std::cerr << usage;
      return 2;
    }
  } catch (const std::exception& problem) {
    std::cerr << problem.what() << std::endl;
    return 1;
  }
  if (phone.waitUntilOpen()) {
    print("answered after " + std::to_string(Base::rounded((Base::monotonicClock().now() - began) * 1000)) + " ms");
  }

  for (std::string line; std::getline(std::cin, line);) {
    if (Base::words(line).empty()) continue;
    if (line == "vanish") _exit(0);
    if (line == "leave") {
      phone.leave();
      phone.ended(2);
      return 0;
    }
    if (line == "times") {
      screen.tellEach();
      continue;
    }
    if (!obey(phone, line)) std::cout << usage;
  }
}
