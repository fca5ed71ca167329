#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "PlimMCP/Door/HTTPLimits.h"
#include "PlimMCP/Door/HTTPRequest.h"
#include "PlimMCP/Door/HTTPResponse.h"

namespace PlimMCP {

/// A body that goes to its place as it comes, and never lies in memory as a whole. What is not ended leaves nothing.
class Upload {
 public:
  virtual ~Upload() = default;
  /// An answer ends it: the rest is not wanted.
  virtual std::optional<HTTPResponse> take(std::string_view bytes) = 0;
  /// All of it has come.
  virtual HTTPResponse end() = 0;
};

/// What answers the requests of agents. Any number of threads ask it at once.
class HTTPDoor {
 public:
  virtual ~HTTPDoor() = default;

  /// Answers a request, for as long as that takes; the running call is stopped when the caller hangs up.
  virtual HTTPResponse respond(const HTTPRequest& request) const = 0;
  /// Sees a request for "/files/" before its body, and says who takes that; an answer turns the sender away.
  using Receiver = std::variant<std::unique_ptr<Upload>, HTTPResponse>;
  virtual Receiver receiver(const HTTPRequest&) const { return HTTPResponse::text(404, "not found"); }
  /// Whether the sender shows a credential that the door takes.
  virtual bool knows(const HTTPRequest&) const { return false; }
  /// The longest body that a file may have; 0 for a door without file links.
  virtual size_t maxFileBody() const { return 0; }
  /// Where the tools are.
  virtual std::string_view path() const { return "/mcp"; }
  /// Whether agents from elsewhere sign in here; then the log tells whatever is not a plain call.
  virtual bool hasSignIn() const { return false; }

  // The reading of requests with this door's limits.
  HTTPRequest::Parse parse(std::string_view bytes) const {
    return HTTPRequest::parse(bytes, HTTPLimits::body, maxFileBody());
  }
  size_t total(std::string_view bytes) const { return HTTPRequest::total(bytes, HTTPLimits::body, maxFileBody()); }

  /// Whether the value of an Origin header names this machine.
  static bool isLocal(std::string_view origin);
  /// The token in the value of an Authorization header.
  static std::optional<std::string> bearer(std::string_view authorization);
  /// Compares in a time that tells nothing but the lengths.
  static bool same(std::string_view a, std::string_view b);
  /// One line for the log, without any secret.
  static std::string summary(const HTTPRequest& request, const HTTPResponse& response);
};

}  // namespace PlimMCP
