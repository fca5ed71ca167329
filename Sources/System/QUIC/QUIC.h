#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "System/Crypto/Certificates.h"
#include "System/Net/Stream.h"

/// Encrypted connections over UDP. Each carries one stream of bytes both ways, which the dialling side opens, and
/// datagrams that may get lost.
namespace System::QUIC {

/// The largest UDP payload that is sent or taken.
constexpr size_t maxPacket = 1252;
/// The largest datagram frame that is announced.
constexpr uint64_t maxDatagramFrame = 65'535;

/// One end of a connection. Any thread may use it; nothing waits, and nothing is sent once it has ended.
class Connection {
 public:
  virtual ~Connection() = default;

  struct Turn {
    uint64_t slot = 0;    ///< takes the place of what has the same one and has not begun to leave; 0 is none
    bool isLast = false;  ///< leaves once nothing else waits on the stream
  };
  /// Sends bytes on the stream, behind all that was given before.
  virtual void send(std::string bytes, const Turn& turn) = 0;
  /// Sends datagrams that belong together. Those of the newest group are sent again when they got lost, for as long as
  /// none of a newer one has left.
  virtual void sendDatagrams(std::vector<std::string> group, uint32_t number) = 0;
  /// So many of the stream's bytes have been dealt with: the peer may send as many more.
  virtual void taken(size_t bytes) = 0;
  /// The peer is known: no stranger takes its place.
  virtual void trust() = 0;
  /// Ends it once the peer has what was given to `send` before, or a moment later.
  virtual void close() = 0;
  /// When the peer was last heard, on the monotonic clock.
  virtual double heardAt() const = 0;
};

/// What an established connection knows of its peer.
struct Peer {
  std::optional<std::string> certificate;  ///< its own, in DER; the peer has shown that it holds the key
  size_t datagramSize = 0;                 ///< the largest datagram that fits; 0 when the peer takes none
  double roundTrip = 0;                    ///< seconds from a question to its answer
};

/// Who has a connection. All calls come from the thread of its port, so they must be short.
class Owner {
 public:
  virtual ~Owner() = default;

  virtual void ready(const Peer&) {}
  virtual void received(std::string_view bytes) = 0;
  /// The peer sends nothing more on the stream.
  virtual void finished() = 0;
  virtual void datagram(std::string_view) {}
  /// A datagram of so many bytes has left for the first time, or was dropped.
  virtual void datagramGone(size_t) {}
  /// All datagrams of the group have arrived, or one never will.
  virtual void groupEnded(uint32_t, bool /*arrived*/) {}
  /// The last call, once.
  virtual void ended(const std::string& why) = 0;
};

/// Makes the owner of a new connection.
using Greet = std::function<std::shared_ptr<Owner>(std::shared_ptr<Connection>)>;

enum class Standing {
  unfinished,  ///< its handshake is under way; the same as none
  stranger,
  trusted
};

/// What a port makes of a packet from an address that it has no connection with.
struct Verdict {
  bool welcome = false;     ///< it begins a connection, or belongs to one whose peer has moved
  std::string answer = {};  ///< for its sender, unless it is empty
  bool operator==(const Verdict&) const = default;
};

/// Judges what comes for a port, for whoever stands between it and the network. Any thread.
class Doorkeeper {
 public:
  virtual ~Doorkeeper() = default;
  virtual Verdict judge(std::string_view packet, const Address& from) const = 0;
  /// Who the port has at an address.
  virtual Standing standing(const Address& at) const = 0;
  /// Who the port has under the id that a packet names. Only both ends of a connection know its ids, and who reads
  /// along.
  virtual Standing sender(std::string_view packet) const = 0;
};

/// Somebody who takes up a place.
struct Guest {
  Standing standing;
  std::string host;  ///< from which it came
  double heardAt;
};
/// Who makes room for a newcomer: one of the host that has the most strangers here, and of those who got least far the
/// quietest. Missing when all are trusted.
std::optional<size_t> whoGoes(const std::vector<Guest>& guests);

/// One UDP port with all connections that run over it.
class Port {
 public:
  struct Settings {
    std::string address = "0.0.0.0";             ///< of this machine, in numbers
    uint16_t port = 0;                           ///< 0: the system chooses one
    std::vector<std::string> protocols;          ///< both ends must share one
    std::optional<KeyAndCertificates> identity;  ///< shown to peers
    Greet greet;                                 ///< for whoever connects; without it nobody can
    double idle = 30;                            ///< seconds of silence after which a peer counts as gone
    size_t most = 256;                           ///< connections; see `whoGoes`
    bool isBehind = false;                       ///< another port has judged what comes to this one
  };

  /// Throws std::runtime_error when the port or the identity cannot be used.
  explicit Port(Settings settings);
  /// Closes all connections and waits for their last messages to arrive, for a second at most.
  ~Port();

  uint16_t port() const;
  /// It may outlive the port.
  std::shared_ptr<const Doorkeeper> doorkeeper() const;
  /// Connects; the owner is made before this returns. `accept` judges the certificate that the peer shows, in DER.
  void dial(const std::string& host, uint16_t port, std::function<bool(const std::string& certificate)> accept,
            Greet greet);

 private:
  class Engine;
  std::unique_ptr<Engine> engine_;
};

}  // namespace System::QUIC
