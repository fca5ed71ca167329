#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "Base/Threads/Monitor.h"
#include "PlimLink/PeerRoom.h"
#include "PlimProtocol/Messages/Fragment.h"
#include "PlimProtocol/Messages/MessageReader.h"
#include "PlimProtocol/Messages/VideoFrame.h"
#include "System/QUIC/QUIC.h"

namespace PlimLink {

/// What happens on a device link.
struct LinkEvent {
  /// The peer has said something.
  struct Opened {
    std::optional<std::string> peerKey;  ///< the fingerprint of its key; missing when it showed none
  };
  struct Control {
    PlimProtocol::MessageKind kind = PlimProtocol::MessageKind::unknown;
    std::string payload;
    /// Whoever keeps this holds the peer back: it may send more once the messages that came are let go.
    std::shared_ptr<void> hold;
  };
  struct Video {
    PlimProtocol::VideoFrame frame;
  };
  /// Always the last event.
  struct Closed {
    std::string reason;
  };
  /// Pictures were lost, at either end; the next that can be shown is a keyframe.
  struct VideoLoss {};

  std::variant<Opened, Control, Video, Closed, VideoLoss> what;

  template <class T>
  const T* get() const {
    return std::get_if<T>(&what);
  }
};

/// A device link as its owner sees it. Any thread may use it, and nothing waits.
class VideoTransport {
 public:
  virtual ~VideoTransport() = default;

  virtual void sendControl(PlimProtocol::MessageKind kind, std::string_view payload) = 0;
  virtual void sendVideo(const PlimProtocol::VideoFrame& frame) = 0;
  /// Bytes of video that have not left yet.
  virtual int64_t backlogBytes() const = 0;
  /// A keyframe has left and has not arrived yet. What follows too soon would make an end of it.
  virtual bool owesKeyframe() const { return false; }
  /// An answer of the peer takes long.
  virtual bool isFar() const { return false; }
  /// A keyframe has arrived there.
  virtual bool hasShownPicture() const { return true; }
  /// Seconds since the peer was last heard. One that is there answers several times a second.
  virtual double silence() const { return 0; }
  /// The event `Closed` follows.
  virtual void close() = 0;
};

/// The most bytes of video that a fragment carries, given the largest datagram of a connection.
size_t fragmentPayload(size_t datagramSize);

/// The link between a host and a device over one QUIC connection: control messages on its stream, video in datagrams.
class QUICLink final : public VideoTransport, public System::QUIC::Owner {
 public:
  /// Called from the thread of the link's port, so it must be short.
  using OnEvent = std::function<void(const std::shared_ptr<QUICLink>&, LinkEvent)>;

  static constexpr const char* alpn = "plim/1";

  struct Listening {
    std::string address = "0.0.0.0";
    uint16_t port = 0;
    std::optional<System::KeyAndCertificates> identity;
    double idle = 30;           ///< seconds after which a silent peer counts as gone
    bool receivesVideo = true;  ///< else what comes as video is dropped unseen
    bool isBehind = false;      ///< behind a path host, which asks the port's doorkeeper
  };
  /// Takes links for as long as the port lives. Throws std::runtime_error when the port cannot be used.
  static std::unique_ptr<System::QUIC::Port> serve(const Listening& listening, OnEvent onEvent);

  /// Dials a host from a port. With `hostKey` only the host with that fingerprint is accepted.
  static std::shared_ptr<QUICLink> connect(System::QUIC::Port& from, const std::string& host, uint16_t port,
                                           const std::optional<std::string>& hostKey, OnEvent onEvent);

  /// No other link of this run has it.
  const uint64_t number = ++lastNumber_;

  void sendControl(PlimProtocol::MessageKind kind, std::string_view payload) override;
  void sendVideo(const PlimProtocol::VideoFrame& frame) override;
  int64_t backlogBytes() const override;
  bool owesKeyframe() const override;
  bool hasShownPicture() const override;
  bool isFar() const override { return isFar_; }
  double silence() const override;
  void close() override { connection_->close(); }

  /// The peer is known: its messages may be long. Until then whoever dials can send some 128 kB at a time, so that
  /// strangers cost no memory. A host that was dialled is known from the start.
  void trust() {
    room_->trust();
    connection_->trust();
  }

 private:
  QUICLink(std::shared_ptr<System::QUIC::Connection> connection, OnEvent onEvent, bool receivesVideo)
      : connection_(std::move(connection)),
        room_(std::make_shared<PeerRoom>(connection_)),
        onEvent_(std::move(onEvent)),
        receivesVideo_(receivesVideo) {}
  static std::shared_ptr<QUICLink> make(std::shared_ptr<System::QUIC::Connection> connection, OnEvent onEvent,
                                        bool receivesVideo);

  struct Sending {
    int64_t queuedBytes = 0;
    uint32_t nextFrameID = 0;
    size_t maxPayload = fragmentPayload(0);
    uint32_t keyframe = 0;  ///< the id of the last one
    bool owesKeyframe = false, isBroken = false, hasShown = false;
  };

  void ready(const System::QUIC::Peer& peer) override;
  void received(std::string_view bytes) override;
  void finished() override;
  void datagram(std::string_view bytes) override;
  void datagramGone(size_t bytes) override;
  void groupEnded(uint32_t frame, bool arrived) override;
  void ended(const std::string& why) override;

  template <class What>
  void tell(What what) {
    onEvent_(self_.lock(), {std::move(what)});
  }
  void end(std::string reason);

  static inline std::atomic<uint64_t> lastNumber_ = 0;

  const std::shared_ptr<System::QUIC::Connection> connection_;
  const std::shared_ptr<PeerRoom> room_;
  const OnEvent onEvent_;
  const bool receivesVideo_;
  std::weak_ptr<QUICLink> self_;

  std::atomic<bool> isFar_ = false;
  mutable Base::Monitor monitor_;
  Sending sending_ GUARDED_BY(monitor_);

  // The port's thread alone uses what follows.
  std::optional<std::string> peerKey_;
  bool opened_ = false;
  PlimProtocol::MessageReader reader_;
  PlimProtocol::Reassembler reassembler_;
  PlimProtocol::FrameSequence sequence_;
  std::optional<std::string> reason_;
};

}  // namespace PlimLink
