#include <gtest/gtest.h>

#include <random>

#include "Fakes/Eventually.h"
#include "Fakes/Phone.h"
#include "PlimCore/Reach/NATPMP.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimLink/PathHost.h"
#include "PlimProtocol/History/HistoryView.h"
#include "PlimProtocol/Messages/Browser.h"
#include "PlimProtocol/Messages/Fill.h"
#include "PlimProtocol/Messages/Input.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "PlimProtocol/Messages/PromptCards.h"
#include "PlimProtocol/Messages/Push.h"
#include "PlimProtocol/Messages/Windows.h"
#include "PlimProtocol/Reach/RelayLine.h"

/// Whatever comes over the network is read by these tests cut, doubled, changed, reordered and far too long. They are
/// worth the most under the address sanitizer.
namespace {

using namespace PlimProtocol;

/// Bytes made from good ones, always the same.
class Damage {
 public:
  explicit Damage(std::vector<std::string> seeds) : seeds_(std::move(seeds)) {}

  std::string next() {
    std::string bytes = any();
    switch (random_() % 7) {
      case 0:
        return bytes.substr(0, below(bytes.size() + 1));
      case 1:
        return bytes + bytes;
      case 2:
        return bytes.substr(below(bytes.size() + 1)) + any();
      case 3:
        return bytes.append(below(70'000), static_cast<char>(random_()));
      case 4:
        std::ranges::generate(bytes, [&] { return static_cast<char>(random_()); });
        return bytes;
      default:
        for (size_t changes = 1 + below(4); changes > 0 && !bytes.empty(); changes--) {
          const char values[] = {'\0', '\x7f', '\xff', static_cast<char>(random_())};
          bytes[below(bytes.size())] = values[below(4)];
        }
        return bytes;
    }
  }

 private:
  size_t below(size_t limit) { return random_() % limit; }
  const std::string& any() { return seeds_[below(seeds_.size())]; }

  const std::vector<std::string> seeds_;
  std::mt19937 random_{7};
};

template <class... Records>
void readAll(std::string_view bytes) {
  (JSONWire::decode<Records>(bytes), ...);
}

template <class... Messages>
void decodeAll(std::string_view bytes) {
  (Messages::decode(bytes), ...);
}

TEST(Hostile, MessagesOfEveryKind) {
  const Fragment fragment{1, 0, 2, true, "data"};
  const VideoFrame frame{true, 7, {"vps", "sps"}, "units"};
  Damage damage({fragment.encoded(), frame.encoded(), Header{MessageKind::hello, 2}.encoded() + "{}",
                 BrowserView{"tab", "url", "jpeg"}.encoded(), AppIcon{"id", "png"}.encoded(),
                 CursorShape{1, 1, 2, 2, "png"}.encoded(), ScrollEvent{}.encoded(),
                 JSONWire::encode(PromptShown{.buttons = {"yes"}, .answers = {{{"yes", 0}}}}),
                 JSONWire::encode(HistoryAsk{.watch = true, .query = "x"}),
                 JSONWire::encode(KeepValue{.name = "n", .login = KeepLogin{"a", {{KeepPlace::App{"b"}}}}}),
                 PairingInvite{.host = "h", .addresses = {"1.2.3.4"}}.text(),
                 "plim-door 1 bm9uY2U=", "{\"a\":[[[[1e999]]]]}"});
  Reassembler reassembler;
  FrameSequence sequence;
  for (int round = 0; round < 20'000; round++) {
    const std::string bytes = damage.next();
    decodeAll<Header, VideoFrame, Ping, Pong, PointerEvent, ScrollEvent, KeyEvent, MacPointer, CursorShape, Thumbnail,
              AppIcon, BrowserView>(bytes);
    if (std::optional<Fragment> each = Fragment::decode(bytes)) {
      sequence.accept(each->frameID, each->isKeyframe);
      reassembler.add(std::move(*each));
    }
    MessageReader reader;
    try {
      reader.append(bytes);
      while (reader.next()) {
      }
    } catch (const MessageReader::Oversize&) {
    }
    readAll<Hello, Goodbye, PromptShown, PromptChoice, HistoryAsk, HistoryView, KeepValue, FillValue, BrowserHand,
            BrowserPointer, ChangeOption, HostOptions, PairRequest, PushToken, StreamSource>(bytes);
    PairingInvite::read(bytes);
    RelayLine::read(bytes);
  }
}

TEST(Hostile, AnswersOfServersAndRouters) {
  using namespace PlimLink;
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  const std::string id(12, 'i');
  TURNAllocation allocation({"203.0.113.1", 3478}, {"me", "secret"}, policy, [&] { return id; });
  const TURN::Attributes attributes = {{TURN::Attribute::errorCode, std::string("\0\0\4\1", 4)},
                                       {TURN::Attribute::realm, "r"},
                                       {TURN::Attribute::nonce, "n"},
                                       {TURN::Attribute::xorPeerAddress, *TURN::xorAddress({"1.2.3.4", 5})},
                                       {TURN::Attribute::data, "data"}};
  Damage damage({TURN::encode({TURN::Method::allocate, TURN::Kind::error, id, attributes}),
                 TURN::encode({TURN::Method::data, TURN::Kind::indication, id, attributes}, "key"),
                 PathPacket{PathPacket::Kind::probe, std::string(16, 't'), 7}.bytes(),
                 std::string("\1\1\0\x0c\x21\x12\xa4\x42", 8) + id + std::string("\0\x20\0\x08\0\1abcdef", 12),
                 std::string("\0\x80\0\0\0\0\0\1abcdabcdabcd", 20)});
  for (int round = 0; round < 50'000; round++) {
    const std::string bytes = damage.next();
    PathPacket::read(bytes);
    if (round % 100 == 0) allocation.start(round);
    allocation.heard(bytes, round);
    for (auto read : {+[](const std::string&each, const std::string&id) { STUN::mapped(each, id); },
                      +[](const std::string&each, const std::string&) { PlimCore::NATPMP::address(each); },
                      +[](const std::string&each, const std::string&) { PlimCore::NATPMP::mapped(each); }}) {
      try {
        read(bytes, id);
      } catch (const std::runtime_error&) {
      }
    }
  }
}

/// A link that lives while strangers send to the host's port whatever they like, its own packets among it.
TEST(Hostile, DatagramsAtTheHostsPort) {
  using namespace PlimLink;
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  const auto identity = System::openPKCS12(System::newIdentity("host", 1, "p"), "p");
  std::atomic<int> heard = 0;
  const auto listener =
      QUICLink::serve({.address = "127.0.0.1", .identity = identity}, [&](const auto& link, auto event) {
        if (event.template get<LinkEvent::Opened>()) link->trust();
        if (!event.template get<LinkEvent::Control>()) return;
        heard++;
        link->sendControl(MessageKind::tick, "");
      });
  PathHost paths(0, listener->port(), {policy, [](const std::string&) {}, listener->doorkeeper()});

  // What a phone sends, taken down on its way.
  System::UDPSocket tap("127.0.0.1", 0);
  System::QUIC::Port caller({.address = "127.0.0.1", .protocols = {QUICLink::alpn}, .greet = {}});
  const auto call = QUICLink::connect(caller, "127.0.0.1", tap.port(), std::nullopt, [](const auto&, const auto&) {});
  std::vector<std::string> recorded = {PathPacket{PathPacket::Kind::probe, std::string(16, 't'), 7}.bytes()};
  ASSERT_TRUE(eventually([&] {
    tap.receiveSome([&](const auto& packet) { recorded.emplace_back(packet.data); });
    return recorded.size() > 3;
  }));

  Phone phone;
  phone.connect("127.0.0.1", paths.port());
  ASSERT_TRUE(phone.next(MessageKind::tick));
  const System::UDPSocket stranger("127.0.0.1", 0);
  const auto sendBoth = [&](const std::string& bytes) {
    for (uint16_t port : {paths.port(), listener->port()}) stranger.send(bytes, {"127.0.0.1", port});
  };
  // Every first byte with every version, and ids of all lengths, which no connection has.
  for (int first = 0; first < 256; first++) {
    for (const std::string& version : {std::string(4, '\0'), std::string("\0\0\0\1", 4),
                                       std::string("\x6b\x33\x43\xcf"), std::string("\x0a\x1a\x2a\x3a")}) {
      for (int length : {0, 8, 20, 21, 255}) {
        const std::string id = static_cast<char>(length) + std::string(length, 'A');
        for (size_t rest : {0, 40, 1200}) {
          sendBoth(static_cast<char>(first) + version + id + id + std::string(rest, 'B'));
        }
      }
    }
    if (first % 8 == 0) {
      phone.send(MessageKind::tick);
      ASSERT_TRUE(phone.next(MessageKind::tick)) << first;
    }
  }
  Damage damage(recorded);
  for (int round = 0; round < 5'000; round++) {
    sendBoth(damage.next());
    if (round % 500 == 0) {
      phone.send(MessageKind::tick);
      ASSERT_TRUE(phone.next(MessageKind::tick)) << round;
    }
  }
  EXPECT_EQ(heard, 43);
}

}  // namespace
