#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"
#include "System/Net/Listener.h"

/// A web service on a free port of this machine, answered by the test; with an identity it speaks HTTPS. It answers one
/// request on each connection and remembers them all.
class WebServer {
 public:
  struct Request {
    std::string method, path;
    std::map<std::string, std::string> headers;  ///< names in lower case
    std::string body;
  };
  struct Answer {
    int status = 200;
    std::string body = {};
    std::map<std::string, std::string> headers = {};
    bool promisesMore = false;  ///< which never comes, while the connection stays
  };

  /// Takes over a connection that asked for another protocol, and returns when it has ended.
  using Upgrade = std::function<void(const Request&, System::Stream&)>;

  explicit WebServer(std::function<Answer(const Request&)> answer, std::optional<System::Identity> identity = {},
                     const std::string& address = "127.0.0.1", uint16_t port = 0, Upgrade upgrade = {});
  ~WebServer() { listener_.close(); }

  /// Without a slash at its end.
  std::string address() const { return scheme_ + "localhost:" + std::to_string(listener_.port()); }
  uint16_t port() const { return listener_.port(); }
  std::vector<Request> requests() const;

 private:
  void accept();

  void serve(System::Stream& stream);

  /// Missing when the peer ended first.
  static std::optional<Request> read(System::Stream& stream);

  static bool readMore(System::Stream& stream, std::string& bytes);

  const std::string scheme_;
  const std::function<Answer(const Request&)> answer_;
  const Upgrade upgrade_;
  System::Listener listener_;
  mutable std::mutex lock_;
  std::vector<Request> requests_;  // guarded by lock_
  Base::Tasks connections_{"web answer"};
  Base::Task accepting_;
};
