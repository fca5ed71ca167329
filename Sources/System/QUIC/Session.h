#pragma once

#include <atomic>
#include <initializer_list>

#include "Base/Threads/Monitor.h"
#include "System/Loop.h"
#include "System/QUIC/Datagrams.h"
#include "System/QUIC/Handshake.h"
#include "System/QUIC/Memory.h"
#include "System/QUIC/Outgoing.h"
#include "System/QUIC/Porter.h"
#include "System/QUIC/QUIC.h"
#include "System/UDP/UDPSocket.h"

namespace System::QUIC {

/// What the connections of one port share. All of it belongs to the loop's thread.
struct Seat {
  explicit Seat(const Port::Settings& settings);

  const Port::Settings settings;
  UDPSocket socket;
  const sockaddr_in local;
  const Credentials credentials;
  const std::shared_ptr<Porter> porter;
  Loop loop{"quic"};
};

/// One connection. Its public face may be used by any thread, all else by the loop's.
class Session final : public Connection, public std::enable_shared_from_this<Session> {
 public:
  explicit Session(Seat& seat) : seat_(seat), loop_(&seat.loop) {}
  /// Before it begins.
  void setOwner(std::shared_ptr<Owner> owner) { owner_ = std::move(owner); }
  ~Session() override;

  void send(std::string bytes, const Turn& turn) override;
  void sendDatagrams(std::vector<std::string> group, uint32_t number) override;
  void taken(size_t bytes) override;
  void trust() override;
  void close() override;
  double heardAt() const override { return heardAt_; }

  // One of the two begins it. They throw std::runtime_error.
  void answer(const Address& peer, const First& first);
  void dial(const Address& peer, Handshake::Accept accept);

  void read(const UDPSocket::Packet& packet);
  /// Sends what there is to send, as fast as the way allows.
  void write();
  /// When it needs attention at the latest, on the monotonic clock.
  double wakeAt() const;
  void wake();
  /// Ends it without a word more to the peer, unless it has ended.
  void end(const std::string& why);

  /// No packet finds it any more.
  void leave() { seat_.porter->remove(guest_); }
  Guest guest() const { return {guest_->standing, guest_->host, heardAt_}; }
  /// The owner has been told of the end.
  bool ended() const { return ended_; }
  /// Nothing more is expected of the peer either.
  bool over() const { return over_; }

 private:
  struct Asked {
    std::vector<std::pair<std::string, Turn>> messages;
    std::vector<std::pair<std::vector<std::string>, uint32_t>> datagrams;
    size_t taken = 0;
    bool trusted = false, closes = false;
  };
  struct Release {
    void operator()(ngtcp2_conn* each) const { ngtcp2_conn_del(each); }
  };
  struct Calls;  // from the library

  template <class Change>
  void ask(Change change);
  void doAsked();
  void begin(ngtcp2_conn* made, Handshake::Accept accept);
  void enter(const Address& peer, const std::string& host, std::initializer_list<ngtcp2_cid> ids);
  ngtcp2_path pathTo(const sockaddr_in& peer) const;
  void ready();
  void received(std::string_view bytes, bool last);
  uint64_t now() const { return nanoseconds() + ahead_; }  ///< for the library, whose time never goes back
  void writeAll();
  bool asksAgain();
  ngtcp2_ssize writeOne(ngtcp2_path& path, uint64_t now);
  bool leavesRoom(size_t packets) const;
  bool streamGoesOn() const;
  ngtcp2_ssize writeDatagram(ngtcp2_path& path, uint64_t now);
  ngtcp2_ssize writeStream(ngtcp2_path& path, uint64_t now);
  void tell(const std::optional<Datagrams::Ended>& group);
  void sendPacket(std::string_view bytes, const ngtcp2_path& path);
  void closeIfSent();
  /// Tells the peer the end, and the owner.
  void endWith(const ngtcp2_ccerr& reason, const std::string& why);
  void fail(int error);

  Seat& seat_;
  Base::Monitor monitor_;
  Loop* loop_ GUARDED_BY(monitor_);  // null once it has ended
  Asked asked_ GUARDED_BY(monitor_);
  bool waits_ GUARDED_BY(monitor_) = false;  // the loop has been asked to look

  const std::shared_ptr<Porter::Guest> guest_ = std::make_shared<Porter::Guest>();
  std::optional<UDPSocket::Line> line_;  ///< on which the peer was last heard
  bool hasNews_ = false;                 ///< the packet that is being read said something new, so it is the peer's
  std::atomic<double> heardAt_ = 0;
  double fullSince_ = Loop::never;  ///< no more may leave before the peer confirms some
  bool isHeard_ = false;            ///< the peer, since it was last asked
  double askedAt_ = 0;              ///< whether the peer hears again, before its time
  uint64_t ahead_ = 0;              ///< of the clock, in the library's time
  Memory memory_;                   ///< of the connection
  std::unique_ptr<ngtcp2_conn, Release> connection_;
  std::unique_ptr<Handshake> handshake_;
  std::shared_ptr<Owner> owner_;
  bool established_ = false;
  int64_t stream_ = -1;
  Outgoing outgoing_;
  Datagrams datagrams_;
  uint64_t datagramNumber_ = 0;  ///< of the last one that left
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
