#include <algorithm>
#include <set>

#include "Base/Random.h"
#include "System/QUIC/Session.h"

namespace System::QUIC {

class Port::Engine {
 public:
  explicit Engine(const Settings& settings) : seat_(settings) {
    seat_.loop.post([this] {
      seat_.loop.watch(seat_.socket.descriptor(), [this] { receive(); });
      seat_.loop.beforeWaits([this] { look(); });
    });
  }

  ~Engine() {
    seat_.loop.post([this] {
      closing_ = true;
      for (const auto& each : sessions_) each->close();
    });
    allEnded_.wait(std::stop_token());
    seat_.loop.end();
  }

  uint16_t port() const { return seat_.socket.port(); }

  void dial(const std::string& host, uint16_t port, Handshake::Accept accept, const Greet& greet) {
    const auto session = std::make_shared<Session>(seat_);
    session->setOwner(greet(session));
    seat_.loop.post([=, this, accept = std::move(accept)] {
      const std::optional<std::string> address = ipv4Of(host);
      if (!address) return session->end("cannot resolve " + host);
      begin(session, [&] { session->dial({*address, port}, accept); });
      session->write();
    });
  }

 private:
  template <class Start>
  bool begin(const std::shared_ptr<Session>& session, Start start) {
    try {
      start();
      sessions_.insert(session);
      return true;
    } catch (const std::runtime_error& problem) {
      session->end(problem.what());
      return false;
    }
  }

  void receive() {
    std::set<std::shared_ptr<Session>> heard;
    seat_.socket.receiveSome([&](const UDPSocket::Packet& packet) {
      if (const std::shared_ptr<Session> session = sessionOf(packet)) {
        session->read(packet);
        heard.insert(session);
      }
    });
    for (const auto& each : heard) each->write();
  }

  std::shared_ptr<Session> sessionOf(const UDPSocket::Packet& packet) {
    if (packet.data.empty()) return nullptr;  // the library ends the process over one
    const auto* bytes = reinterpret_cast<const uint8_t*>(packet.data.data());
    ngtcp2_version_cid ids;
    const int result = ngtcp2_pkt_decode_version_cid(&ids, bytes, packet.data.size(), idSize);
    if (result == NGTCP2_ERR_VERSION_NEGOTIATION) refuseVersion(ids, packet);
    if (result != 0) return nullptr;
    const auto found = seat_.byID.find({reinterpret_cast<const char*>(ids.dcid), ids.dcidlen});
    if (found != seat_.byID.end()) return found->second;
    ngtcp2_pkt_hd first;
    if (ids.version == 0) {
      // Whom a port has dialled may say so that it knows the connection no more: under no id.
      for (const auto& each : std::vector(sessions_.begin(), sessions_.end())) {
        if (!seat_.settings.greet) each->read(packet);
      }
      if (seat_.settings.greet) reset(ids, packet);
    } else if (seat_.settings.greet && !closing_ && ngtcp2_accept(&first, bytes, packet.data.size()) == 0) {
      return answer(first, packet);
    }
    return nullptr;
  }

  std::shared_ptr<Session> answer(const ngtcp2_pkt_hd& first, const UDPSocket::Packet& packet) {
    if (sessions_.size() >= seat_.settings.most) {
      const auto quietest = *std::ranges::min_element(sessions_, {}, [](const auto& each) { return each->heardAt(); });
      quietest->end("others came, and the peer was silent the longest");
      sessions_.erase(quietest);
      std::erase_if(seat_.byID, [&](const auto& each) { return each.second == quietest; });
    }
    const auto session = std::make_shared<Session>(seat_);
    session->setOwner(seat_.settings.greet(session));
    return begin(session, [&] { session->answer(packet.from, first); }) ? session : nullptr;
  }

  void refuseVersion(const ngtcp2_version_cid& ids, const UDPSocket::Packet& packet) {
    const uint32_t known = NGTCP2_PROTO_VER_V1;
    uint8_t answer[maxPacket];
    const ngtcp2_ssize count = ngtcp2_pkt_write_version_negotiation(answer, sizeof answer, 0, ids.scid, ids.scidlen,
                                                                    ids.dcid, ids.dcidlen, &known, 1);
    if (count > 0) send({answer, static_cast<size_t>(count)}, packet);
  }

  /// Tells a peer that its connection is not known here, as after a restart.
  void reset(const ngtcp2_version_cid& ids, const UDPSocket::Packet& packet) {
    constexpr size_t noise = 20;  // makes the answer look like any other packet
    if (packet.data.size() <= noise + 1 + NGTCP2_STATELESS_RESET_TOKENLEN) return;  // else two could go on for ever
    ngtcp2_cid id;
    ngtcp2_cid_init(&id, ids.dcid, ids.dcidlen);
    uint8_t token[NGTCP2_STATELESS_RESET_TOKENLEN], answer[64];
    writeResetToken(token, seat_, id);
    const std::string random = Base::randomBytes(noise);
    const ngtcp2_ssize count = ngtcp2_pkt_write_stateless_reset(
        answer, sizeof answer, token, reinterpret_cast<const uint8_t*>(random.data()), random.size());
    if (count > 0) send({answer, static_cast<size_t>(count)}, packet);
  }

  void send(std::span<const uint8_t> bytes, const UDPSocket::Packet& to) {
    seat_.socket.send({reinterpret_cast<const char*>(bytes.data()), bytes.size()}, to.from, to.line);
  }

  void look() {
    removeOver();
    double next = Loop::never;
    for (const auto& each : sessions_) next = std::min(next, each->wakeAt());
    seat_.loop.wakeAt(next, [this] { wakeDue(); });
    if (closing_ &&
        std::ranges::all_of(sessions_, &Session::ended, [](const auto& each) -> const Session& { return *each; })) {
      allEnded_.settle(true);
    }
  }

  void wakeDue() {
    const double now = Base::monotonicClock().now();
    for (const auto& each : std::vector(sessions_.begin(), sessions_.end())) {
      if (each->wakeAt() <= now) each->wake();
    }
  }

  void removeOver() {
    if (!std::erase_if(sessions_, [](const auto& each) { return each->over(); })) return;
    std::erase_if(seat_.byID, [](const auto& each) { return each.second->over(); });
  }

  Seat seat_;
  std::set<std::shared_ptr<Session>> sessions_;
  bool closing_ = false;
  Base::Answer<bool> allEnded_;
};

Port::Port(Settings settings) {
  loadFunctions();
  engine_ = std::make_unique<Engine>(settings);
}
Port::~Port() = default;

uint16_t Port::port() const { return engine_->port(); }

void Port::dial(const std::string& host, uint16_t port, std::function<bool(const std::string&)> accept, Greet greet) {
  engine_->dial(host, port, std::move(accept), greet);
}

}  // namespace System::QUIC
