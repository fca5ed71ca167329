#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>

#include "Base/Threads/Monitor.h"
#include "System/QUIC/Functions.h"
#include "System/QUIC/QUIC.h"

namespace System::QUIC {

class Session;

constexpr size_t idSize = 8;  ///< of the ids that a port gives

/// What stands at the start of every packet.
struct Head {
  bool isLong = false;          ///< of a connection that is being made
  uint32_t version = 0;         ///< of a long one
  std::string_view to, from{};  ///< the ids of both ends; a short one has no `from`

  /// Missing when no packet begins so. The library trusts what this has let through, and nothing else.
  static std::optional<Head> read(std::string_view packet);
};

/// The first packet of a connection.
struct First {
  ngtcp2_pkt_hd head;
  std::optional<ngtcp2_cid> original = {};  ///< the id before the peer was sent back to show its address
  std::string host = {};                    ///< that it has shown
};

/// Knows the connections of a port by their ids, and judges packets of none. Any thread.
class Porter final : public Doorkeeper {
 public:
  /// A connection, as others see it.
  struct Guest {
    std::weak_ptr<Session> session;
    Address at;             ///< where it was last heard
    std::string host = {};  ///< from which it came
    Standing standing = Standing::unfinished;
  };

  /// The key stays the same after a restart, so that a peer learns at once that its connection is gone.
  Porter(std::string key, bool takesCalls) : key_(std::move(key)), takesCalls_(takesCalls) {}

  Verdict judge(std::string_view packet, const Address& from) const override;
  Standing standing(const Address& at) const override;
  Standing sender(std::string_view packet) const override;

  /// Reads a first packet; missing when it is none. With `from`, its proof has to be of that address.
  std::optional<First> first(std::string_view packet, const Address* from) const;
  void writeResetToken(uint8_t* token, const ngtcp2_cid& id) const;

  std::shared_ptr<Session> find(std::string_view id) const;
  void add(const std::string& id, const std::shared_ptr<Guest>& guest);
  void remove(const std::string& id);
  void remove(const std::shared_ptr<Guest>& guest);
  void change(Guest& guest, Standing standing);
  void move(Guest& guest, const Address& to);

 private:
  Verdict judgeFirst(std::string_view packet, const Address& from) const;
  std::string reset(const Head& head, size_t size) const;
  std::string versions(const Head& head) const;
  std::string retry(const ngtcp2_pkt_hd& head, const Address& from) const;
  /// Whether a stranger may begin without showing its address.
  bool hasRoom() const;
  /// Whether one more may begin from a host that was shown. Those of devices that were let in are always free to.
  bool hasRoom(const std::string& host) const;
  /// How many connections nobody trusts, in all and without a finished handshake from one host.
  std::pair<size_t, size_t> strangers(const std::string& host) const;

  const std::string key_;
  const bool takesCalls_;
  mutable Base::Monitor monitor_;
  std::unordered_map<std::string, std::shared_ptr<Guest>> byID_ GUARDED_BY(monitor_);  // and the guests too
  /// For how many there is room now.
  struct Room {
    double left = 0, at = 0;
    bool take(double most, double more);
  };
  mutable Room room_ GUARDED_BY(monitor_);                          // for strangers without a shown address
  mutable std::map<std::string, Room> rooms_ GUARDED_BY(monitor_);  // by hosts that were shown
  std::set<std::string> trusted_ GUARDED_BY(monitor_);              // hosts
};

uint64_t nanoseconds();

}  // namespace System::QUIC
