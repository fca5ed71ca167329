#include "PlimDevice/Reach/FramedConnection.h"

namespace PlimLink {

using PlimProtocol::MessageKind;
using PlimProtocol::MessageReader;

constexpr size_t chunk = 1'048'576;

FramedConnection::FramedConnection(std::unique_ptr<System::Stream> stream, OnEvent onEvent)
    : connect_(
          [given = std::make_shared<std::unique_ptr<System::Stream>>(std::move(stream))] { return std::move(*given); }),
      onEvent_(std::move(onEvent)) {}

FramedConnection::FramedConnection(std::string host, uint16_t port, OnEvent onEvent)
    : connect_([host = std::move(host), port] { return System::connect(host, port); }), onEvent_(std::move(onEvent)) {}

FramedConnection::~FramedConnection() { close(); }

void FramedConnection::start() {
  task_ = Base::Task("framed link", [this] { run(); });
}

void FramedConnection::run() {
  std::string reason = "cancelled";
  try {
    const std::unique_ptr<System::Stream> stream = connect_();
    onEvent_({LinkEvent::Opened{}});
    const Base::Task writer("framed writer", [&] { write(*stream); });
    read(*stream);
    stream->close();
  } catch (const System::NetStopped&) {
  } catch (const System::NetError& problem) {
    reason = std::string("failed: ") + problem.what();
  }
  toSend_.close();
  onEvent_({LinkEvent::Closed{reason}});
}

/// Until the peer ends, or announces more than is taken.
void FramedConnection::read(System::Stream& stream) {
  MessageReader reader;
  std::string bytes(chunk, '\0');
  try {
    while (const size_t count = stream.read(bytes)) {
      reader.append(std::string_view(bytes).substr(0, count));
      while (std::optional<MessageReader::Message> message = reader.next()) take(std::move(*message));
    }
  } catch (const MessageReader::Oversize&) {
  }
}

void FramedConnection::take(MessageReader::Message message) {
  if (message.kind != MessageKind::videoFrame) {
    return onEvent_({LinkEvent::Control{message.kind, std::move(message.payload), nullptr}});
  }
  if (auto frame = PlimProtocol::VideoFrame::decode(message.payload)) onEvent_({LinkEvent::Video{std::move(*frame)}});
}

void FramedConnection::write(System::Stream& stream) {
  while (std::optional<std::string> message = toSend_.take()) {
    try {
      stream.write(*message);
    } catch (const System::NetError&) {
      stream.close();  // the reader tells why
    }
    queued_ -= static_cast<int64_t>(message->size());
  }
}

void FramedConnection::sendControl(MessageKind kind, std::string_view payload) {
  std::string message = PlimProtocol::framed(kind, payload);
  const auto size = static_cast<int64_t>(message.size());
  queued_ += size;
  if (!toSend_.put(std::move(message))) queued_ -= size;
}

void FramedConnection::sendVideo(const PlimProtocol::VideoFrame& frame) {
  sendControl(MessageKind::videoFrame, frame.encoded());
}

}  // namespace PlimLink
