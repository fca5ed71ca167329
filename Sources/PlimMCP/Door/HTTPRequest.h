#pragma once

#include <sys/types.h>

#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

namespace PlimMCP {

/// One request of HTTP/1. It is read from the bytes that a connection has brought so far; reading never fails.
struct HTTPRequest {
  std::string method;
  std::string path;                                         ///< the target as sent, with its query
  std::map<std::string, std::string, std::less<>> headers;  ///< names in lower case; the last of each name
  std::string body;
  bool isOld = false;  ///< of HTTP/1.0
  /// Finds the process of this machine that sent it, while it is answered; missing, or 0, where nobody can tell.
  std::function<pid_t()> sender = {};

  /// More bytes are needed.
  struct Incomplete {};
  /// The bytes can never become a request.
  struct Bad {
    std::string reason;
    int status = 400;
  };
  static Bad tooLong(size_t most);
  struct Ready;
  /// The outcome of reading the head alone.
  using Head = std::variant<Incomplete, Bad, Ready>;
  using Parse = std::variant<Incomplete, Bad, HTTPRequest>;

  /// The value of a header, by its name in lower case; empty when there is none.
  std::string_view header(std::string_view name) const;
  /// Whether the caller waits for the end of the connection.
  bool isLast() const;
  /// Whether it brings or fetches a file, for which another limit holds.
  bool isForFiles() const { return path.starts_with("/files/"); }

  /// The address under which somebody from elsewhere reached the door; missing when the headers do not tell.
  std::optional<std::string> base() const;

  static Head head(std::string_view bytes, size_t maxBody, size_t maxFileBody);
  /// The first request in the bytes; what follows it is not looked at.
  static Parse parse(std::string_view bytes, size_t maxBody, size_t maxFileBody);
  /// How long the first request is with its body; 0 until its head is there, when that does not tell, or when it is
  /// bad.
  static size_t total(std::string_view bytes, size_t maxBody, size_t maxFileBody);
};

struct HTTPRequest::Ready {
  HTTPRequest request;  ///< still without its body
  size_t bodyStart = 0;
  size_t length = 0;       ///< of the body
  bool isChunked = false;  ///< then its length shows at its end: see ChunkedBody
  size_t most = 0;         ///< the longest body that is taken
};

}  // namespace PlimMCP
