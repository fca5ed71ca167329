#include <algorithm>
#include <set>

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
  std::shared_ptr<const Doorkeeper> doorkeeper() const { return seat_.porter; }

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
      session->leave();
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
    const std::optional<Head> head = Head::read(packet.data);
    if (!head) return nullptr;
    if (std::shared_ptr<Session> known = seat_.porter->find(head->to)) return known;
    if (!seat_.settings.greet) {
      // Whom a port has dialled may say so that it knows the connection no more: under no id.
      for (const auto& each : std::vector(sessions_.begin(), sessions_.end())) {
        if (!head->isLong) each->read(packet);
      }
      return nullptr;
    }
    if (!seat_.settings.isBehind || !head->isLong) {
      const Verdict verdict = seat_.porter->judge(packet.data, packet.from);
      if (!verdict.answer.empty()) seat_.socket.send(verdict.answer, packet.from, packet.line);
      if (!verdict.welcome) return nullptr;
    }
    return closing_ ? nullptr : answer(packet);
  }

  std::shared_ptr<Session> answer(const UDPSocket::Packet& packet) {
    const std::optional<First> first = seat_.porter->first(packet.data, nullptr);
    if (!first || !makeRoom()) return nullptr;
    const auto session = std::make_shared<Session>(seat_);
    session->setOwner(seat_.settings.greet(session));
    return begin(session, [&] { session->answer(packet.from, *first); }) ? session : nullptr;
  }

  bool makeRoom() {
    if (sessions_.size() < seat_.settings.most) return true;
    const std::vector<std::shared_ptr<Session>> all(sessions_.begin(), sessions_.end());
    std::vector<Guest> guests;
    for (const auto& each : all) guests.push_back(each->guest());
    const std::optional<size_t> gone = whoGoes(guests);
    if (!gone) return false;
    all[*gone]->end("others came, and the peer was silent the longest");
    all[*gone]->leave();
    sessions_.erase(all[*gone]);
    return true;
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
    std::erase_if(sessions_, [](const auto& each) {
      if (each->over()) each->leave();
      return each->over();
    });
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
std::shared_ptr<const Doorkeeper> Port::doorkeeper() const { return engine_->doorkeeper(); }

void Port::dial(const std::string& host, uint16_t port, std::function<bool(const std::string&)> accept, Greet greet) {
  engine_->dial(host, port, std::move(accept), greet);
}

}  // namespace System::QUIC
