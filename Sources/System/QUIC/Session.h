#pragma once

#include <deque>
#include <mutex>

#include "System/Loop.h"
#include "System/QUIC/Handshake.h"
#include "System/QUIC/Outgoing.h"
#include "System/QUIC/QUIC.h"
#include "System/UDP/UDPSocket.h"

namespace System::QUIC {

class Session;

/// What the connections of one port share. All of it belongs to the loop's thread.
struct Seat {
  explicit Seat(const Port::Settings& settings);

  const Port::Settings settings;
  UDPSocket socket;
  const sockaddr_in local;
  const Credentials credentials;
  const std::string resetKey;                            ///< tells a peer that its connection is gone
  std::map<std::string, std::shared_ptr<Session>> byID;  ///< each under all of its ids
  Loop loop{"quic"};
};

constexpr size_t idSize = 8;
void writeResetToken(uint8_t* token, const Seat& seat, const ngtcp2_cid& id);
uint64_t nanoseconds();

/// One connection. Its public face may be used by any thread, all else by the loop's.
class Session final : public Connection, public std::enable_shared_from_this<Session> {
 public:
  explicit Session(Seat& seat) : seat_(seat), loop_(&seat.loop) {}
  /// Before it begins.
  void setOwner(std::shared_ptr<Owner> owner) { owner_ = std::move(owner); }
  ~Session() override;

  void send(std::string bytes, uint64_t slot) override;
  void sendDatagram(std::string bytes) override;
  void taken(size_t bytes) override;
  void close() override;

  // One of the two begins it. They throw std::runtime_error.
  void answer(const Address& peer, const ngtcp2_pkt_hd& first);
  void dial(const Address& peer, Handshake::Accept accept);

  void read(const UDPSocket::Packet& packet);
  /// Sends what there is to send, as fast as the way allows.
  void write();
  /// When it needs attention at the latest, on the monotonic clock.
  double wakeAt() const;
  void wake();
  /// Ends it without a word more to the peer, unless it has ended.
  void end(const std::string& why);

  double heardAt() const { return heardAt_; }
  /// The owner has been told of the end.
  bool ended() const { return ended_; }
  /// Nothing more is expected of the peer either.
  bool over() const { return over_; }

 private:
  struct Asked {
    std::vector<std::pair<std::string, uint64_t>> messages;
    std::vector<std::string> datagrams;
    size_t taken = 0;
    bool closes = false;
  };
  struct Release {
    void operator()(ngtcp2_conn* each) const { ngtcp2_conn_del(each); }
  };
  struct Calls;  // from the library

  template <class Change>
  void ask(Change change);
  void doAsked();
  void begin(ngtcp2_conn* made, Handshake::Accept accept);
  ngtcp2_path pathTo(const sockaddr_in& peer) const;
  void ready();
  void received(std::string_view bytes, bool last);
  ngtcp2_ssize writeOne(ngtcp2_path& path, uint64_t now);
  ngtcp2_ssize writeDatagram(ngtcp2_path& path, uint64_t now);
  ngtcp2_ssize writeStream(ngtcp2_path& path, uint64_t now);
  void sendPacket(std::string_view bytes, const ngtcp2_path& path);
  void closeIfSent();
  /// Tells the peer the end, and the owner.
  void endWith(const ngtcp2_connection_close_error& reason, const std::string& why);
  void fail(int error);

  Seat& seat_;
  std::mutex lock_;
  Loop* loop_;          // guarded by lock_; null once it has ended
  Asked asked_;         // guarded by lock_
  bool waits_ = false;  // guarded by lock_: the loop has been asked to look

  std::optional<UDPSocket::Line> line_;  ///< on which the peer was last heard
  double heardAt_ = 0;
  std::unique_ptr<ngtcp2_conn, Release> connection_;
  std::unique_ptr<Handshake> handshake_;
  std::shared_ptr<Owner> owner_;
  bool established_ = false;
  int64_t stream_ = -1;
  Outgoing outgoing_;
  std::deque<std::string> datagrams_;
  size_t datagramSize_ = 0;
  bool streamBlocked_ = false;  ///< the peer takes no more of the stream for now
  bool datagramsTurn_ = false;
  char packet_[maxPacket];

  double closesBy_ = Loop::never;  ///< it closes once all was confirmed, or then
  std::string farewell_;           ///< the last packet, for a peer that goes on
  double overAt_ = Loop::never;
  bool ended_ = false, over_ = false;
};

}  // namespace System::QUIC
