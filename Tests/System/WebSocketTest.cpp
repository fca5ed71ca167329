#include "System/WebSocket/WebSocket.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <filesystem>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Fakes/TestIdentity.h"
#include "Fakes/WebSocketPeer.h"

using namespace System;

namespace {

/// Answers each text with the same, closes with 4001 when asked to, and remembers with which code the client left.
struct Echo {
  explicit Echo(std::optional<Identity> identity = {})
      : server([](const auto&) { return WebServer::Answer{403}; }, std::move(identity), "127.0.0.1", 0,
               [this](const auto& request, auto& stream) {
                 WebSocketPeer peer(request, stream);
                 while (std::optional<std::string> text = peer.receive()) {
                   text == "close" ? peer.close(4001) : peer.send(*text);
                 }
                 left.settle(peer.code);
               }) {}

  std::string url(const std::string& scheme) const {
    return scheme + "://localhost:" + std::to_string(server.port()) + "/door?a=b";
  }

  Base::Answer<int> left;
  WebServer server;
};

/// Takes connections and never says anything.
struct Silent {
  Silent() {
    sockaddr_in at{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof at;
    auto* address = reinterpret_cast<sockaddr*>(&at);
    EXPECT_EQ(bind(socket.get(), address, size), 0);
    EXPECT_EQ(listen(socket.get(), 100), 0);
    EXPECT_EQ(getsockname(socket.get(), address, &size), 0);
    port = ntohs(at.sin_port);
  }
  Base::Descriptor socket{::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)};
  int port = 0;
};

TEST(WebSocket, CarriesTextsBothWays) {
  const TestIdentity files;
  Echo echo(files.identity());
  {
    WebSocket socket(echo.url("wss"), files.certificate());
    const std::string much(60'000, 'x');
    for (const std::string& text : {std::string("one"), std::string("둘"), much}) socket.send(text);
    EXPECT_EQ(socket.receive(Limit::in(20)), "one");
    EXPECT_EQ(socket.receive(Limit::in(20)), "둘");
    EXPECT_EQ(socket.receive(Limit::in(20)), much);
    EXPECT_THROW(socket.receive(Limit::in(0.05)), NetTimeout);
  }
  EXPECT_EQ(echo.left.wait(Base::monotonicClock(), Base::monotonicClock().now() + 20), WebSocket::goingAway);
  EXPECT_EQ(echo.server.requests().at(0).path, "/door?a=b");
}

TEST(WebSocket, TellsHowItEnded) {
  Echo echo;
  WebSocket socket(echo.url("ws"));
  socket.send("close");
  try {
    socket.receive(Limit::in(20));
    FAIL();
  } catch (const WebSocketClosed& closed) {
    EXPECT_EQ(closed.code, 4001);
  }
}

TEST(WebSocket, RefusesAServerThatItDoesNotKnow) {
  const TestIdentity files;
  Echo echo(files.identity());
  for (const std::string& url :
       {echo.url("wss"), std::string("ws://127.0.0.1:1/"), std::string("http://x/"), std::string()}) {
    WebSocket socket(url);
    EXPECT_THROW(socket.receive(Limit::in(20)), WebSocketClosed) << url;
  }
}

/// A service may stay away for days, and is tried again every few minutes.
TEST(WebSocket, LeavesNothingOpen) {
  Echo echo;
  const Silent silent;
  const auto open = [] {
    const std::filesystem::directory_iterator all("/proc/self/fd");
    return std::distance(begin(all), end(all));
  };
  const auto connect = [&] {
    WebSocket away("ws://127.0.0.1:1/");
    EXPECT_THROW(away.receive(Limit::in(20)), WebSocketClosed);
    WebSocket socket(echo.url("ws"));
    socket.send("close");
    EXPECT_THROW(socket.receive(Limit::in(20)), WebSocketClosed);
    WebSocket hung("ws://127.0.0.1:" + std::to_string(silent.port) + "/");
    EXPECT_THROW(hung.receive(Limit::in(0.02)), NetTimeout);
  };
  connect();
  const auto before = open();
  for (int i = 0; i < 20; i++) connect();
  EXPECT_LE(open(), before + 5) << "the server may be about to close some";
}

}  // namespace
