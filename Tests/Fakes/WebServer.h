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
  };

  /// Takes over a connection that asked for another protocol, and returns when it has ended.
  using Upgrade = std::function<void(const Request&, System::Stream&)>;

  explicit WebServer(std::function<Answer(const Request&)> answer, std::optional<System::Identity> identity = {},
                     const std::string& address = "127.0.0.1", uint16_t port = 0, Upgrade upgrade = {})
      : scheme_(identity ? "https://" : "http://"),
        answer_(std::move(answer)),
        upgrade_(std::move(upgrade)),
        listener_(address, port, identity) {
    accepting_ = Base::Task("web server", [this] { accept(); });
  }
  ~WebServer() { listener_.close(); }

  /// Without a slash at its end.
  std::string address() const { return scheme_ + "localhost:" + std::to_string(listener_.port()); }
  uint16_t port() const { return listener_.port(); }
  std::vector<Request> requests() const {
    std::lock_guard hold(lock_);
    return requests_;
  }

 private:
  void accept() {
    try {
      while (true) {
        std::shared_ptr<System::Stream> stream = listener_.accept();
        connections_.start([this, stream] { serve(*stream); });
      }
    } catch (const System::NetError&) {
    }
  }

  void serve(System::Stream& stream) {
    try {
      std::optional<Request> request = read(stream);
      if (!request) return;
      {
        std::lock_guard hold(lock_);
        requests_.push_back(*request);
      }
      if (upgrade_ && request->headers.contains("upgrade")) return upgrade_(*request, stream);
      Answer answer = answer_(*request);
      std::string head = "HTTP/1.1 " + std::to_string(answer.status) + " Answer\r\nConnection: close\r\n";
      answer.headers.emplace("Content-Length", std::to_string(answer.body.size()));
      for (const auto& [name, value] : answer.headers) head += name + ": " + value + "\r\n";
      stream.write(head + "\r\n" + answer.body);
      stream.finish();
    } catch (const System::NetError&) {
    }
  }

  /// Missing when the peer ended first.
  static std::optional<Request> read(System::Stream& stream) {
    std::string bytes;
    size_t end = bytes.npos;
    while (end == bytes.npos) {
      if (!readMore(stream, bytes)) return std::nullopt;
      end = bytes.find("\r\n\r\n");
    }
    Request request;
    std::vector<std::string_view> lines = Base::lines(std::string_view(bytes).substr(0, end));
    std::vector<std::string_view> words = Base::words(lines.at(0));
    request.method = words.at(0);
    request.path = words.at(1);
    for (std::string_view line : std::vector(lines.begin() + 1, lines.end())) {
      size_t colon = line.find(':');
      request.headers[Base::lower(line.substr(0, colon))] = Base::trimmed(line.substr(colon + 1));
    }
    size_t length = static_cast<size_t>(Base::wholeNumber(request.headers["content-length"]).value_or(0));
    request.body = bytes.substr(end + 4);
    while (request.body.size() < length) {
      if (!readMore(stream, request.body)) return std::nullopt;
    }
    return request;
  }

  static bool readMore(System::Stream& stream, std::string& bytes) {
    char buffer[16384];
    size_t count = stream.read(buffer);
    bytes.append(buffer, count);
    return count > 0;
  }

  const std::string scheme_;
  const std::function<Answer(const Request&)> answer_;
  const Upgrade upgrade_;
  System::Listener listener_;
  mutable std::mutex lock_;
  std::vector<Request> requests_;  // guarded by lock_
  Base::Tasks connections_{"web answer"};
  Base::Task accepting_;
};
