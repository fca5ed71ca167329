#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>

#include "Base/Threads/Mailbox.h"
#include "PlimLink/QUICLink.h"
#include "System/Net/Stream.h"

// For programs that use this library from outside: none here does.
namespace PlimLink {

/// A device link over one plain TCP connection: nothing is encrypted and nobody's key is known. Messages and pictures
/// share the stream, so no picture is ever lost.
class FramedConnection final : public VideoTransport {
 public:
  /// Called from the connection's own thread.
  using OnEvent = std::function<void(LinkEvent)>;

  FramedConnection(std::unique_ptr<System::Stream> stream, OnEvent onEvent);
  /// Connects once it starts.
  FramedConnection(std::string host, uint16_t port, OnEvent onEvent);
  /// Ends it without an event.
  ~FramedConnection() override;

  void start();

  void sendControl(PlimProtocol::MessageKind kind, std::string_view payload) override;
  void sendVideo(const PlimProtocol::VideoFrame& frame) override;
  /// Messages and pictures alike.
  int64_t backlogBytes() const override { return queued_; }
  void close() override { task_.stop(); }

 private:
  void run();
  void read(System::Stream& stream);
  void write(System::Stream& stream);
  void take(PlimProtocol::MessageReader::Message message);

  const std::function<std::unique_ptr<System::Stream>()> connect_;
  const OnEvent onEvent_;
  std::atomic<int64_t> queued_ = 0;
  Base::Mailbox<std::string> toSend_;
  Base::Task task_;
};

}  // namespace PlimLink
