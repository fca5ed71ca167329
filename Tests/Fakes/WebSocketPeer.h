#pragma once

#include <mutex>
#include <optional>
#include <string>

#include "Base/Text/Bytes.h"
#include "Fakes/WebServer.h"

/// The server's end of a WebSocket, over a connection whose request asked for one.
class WebSocketPeer {
 public:
  WebSocketPeer(const WebServer::Request& request, System::Stream& stream);

  void send(std::string_view text) { write(textFrame, text); }
  void close(uint16_t code);

  /// The next text; missing once the client has closed, see `code`.
  std::optional<std::string> receive();

  int code = 0;  ///< with which the client closed

 private:
  static constexpr int textFrame = 1, closeFrame = 8;

  static size_t number(std::string_view bytes);

  void write(int kind, std::string_view bytes);

  /// Empty when the connection ended first.
  std::string read(size_t count);

  System::Stream& stream_;
  std::mutex lock_;  // messages are written whole
};
