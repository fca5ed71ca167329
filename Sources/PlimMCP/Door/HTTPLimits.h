#pragma once

#include <cstddef>

namespace PlimMCP {

/// What the server of a door grants whoever connects. How many connections it holds follows from what the process may
/// open: System::Server::mostConnections.
struct HTTPLimits {
  /// Of a request's first line and headers. Browsers send a few kilobytes of cookies, tokens and addresses.
  static constexpr size_t head = 65536;
  /// Of a request's body: a tool's arguments hold at most a long text. Files have a limit of their own.
  static constexpr size_t body = 4'194'304;
  /// Of a body that strangers may have read as JSON or as a form, which takes many times its length in memory.
  static constexpr size_t form = 65536;

  /// A request that stays half sent ends the connection. Its head has so many seconds, its body as many more …
  static constexpr double patience = 30;
  /// … and one for each so many bytes: slower than any line that people work over.
  static constexpr double bytesPerSecond = 65536;
  /// So many seconds a peer may go on sending after its request was refused, so that it reads the answer first.
  static constexpr double secondsToEnd = 5;

  /// So many bytes of unfinished requests are kept for all senders together that the door does not know: a hundredth of
  /// a person's memory. Beyond that they are turned away …
  static constexpr size_t fromStrangers = 64 * 1024 * 1024;
  /// … but for those with so few: a head as clients send it.
  static constexpr size_t fromEachStranger = 4096;
};

}  // namespace PlimMCP
