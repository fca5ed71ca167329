#include "Fakes/WebSocketPeer.h"

#include "Base/Text/Coding.h"
#include "System/Crypto/Digest.h"

WebSocketPeer::WebSocketPeer(const WebServer::Request& request, System::Stream& stream) : stream_(stream) {
  const std::string key = request.headers.at("sec-websocket-key") + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  stream_.write(
      "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: " +
      Base::base64(System::digest(System::Hash::sha1, key)) + "\r\n\r\n");
}

void WebSocketPeer::close(uint16_t code) {
  std::string bytes;
  Base::append(bytes, code);
  write(closeFrame, bytes);
}

std::optional<std::string> WebSocketPeer::receive() {
  while (true) {
    const std::string head = read(2);
    if (head.empty()) return std::nullopt;
    size_t length = head[1] & 127;
    if (length > 125) length = number(read(length == 126 ? 2 : 8));
    const std::string mask = read(4);
    std::string bytes = read(length);
    for (size_t i = 0; i < bytes.size(); i++) bytes[i] = static_cast<char>(bytes[i] ^ mask[i % 4]);
    const int kind = head[0] & 15;
    if (kind == textFrame) return bytes;
    if (kind != closeFrame) continue;
    if (bytes.size() >= 2) code = static_cast<int>(number(bytes.substr(0, 2)));
    return std::nullopt;
  }
}

size_t WebSocketPeer::number(std::string_view bytes) {
  size_t value = 0;
  for (char each : bytes) value = value << 8 | static_cast<uint8_t>(each);
  return value;
}

void WebSocketPeer::write(int kind, std::string_view bytes) {
  std::string frame(1, static_cast<char>(0x80 | kind));
  if (bytes.size() > 125) {
    frame += 126;
    Base::append(frame, static_cast<uint16_t>(bytes.size()));
  } else {
    frame += static_cast<char>(bytes.size());
  }
  std::lock_guard hold(lock_);
  stream_.write(frame.append(bytes));
}

std::string WebSocketPeer::read(size_t count) {
  std::string bytes(count, '\0');
  for (size_t have = 0; have < count;) {
    const size_t more = stream_.read(std::span(bytes).subspan(have));
    if (more == 0) return {};
    have += more;
  }
  return bytes;
}
