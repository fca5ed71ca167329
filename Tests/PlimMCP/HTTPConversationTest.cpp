#include "PlimMCP/Door/HTTPConversation.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <deque>

#include "Base/Threads/Monitor.h"
#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "Fakes/TestIdentity.h"
#include "System/HTTPS/Client.h"

using namespace PlimMCP;
using testing::HasSubstr;

namespace {

/// Answers with what it was asked; "/wait" waits until the caller hangs up.
class Echo : public HTTPDoor {
 public:
  HTTPResponse respond(const HTTPRequest& request) const override {
    if (request.path == "/fail") throw std::runtime_error("broken");
    if (request.path == "/wait") {
      waiting = true;
      Base::Answer<bool>().wait();
      stopped = true;
    }
    return HTTPResponse::text(200, request.method + request.path + "=" + request.body);
  }
  Receiver receiver(const HTTPRequest& request) const override {
    struct Counting : Upload {
      explicit Counting(size_t& longest) : longest(longest) {}
      std::optional<HTTPResponse> take(std::string_view bytes) override {
        longest = std::max(longest, bytes.size());
        count += bytes.size();
        return bytes == "full" ? std::optional(HTTPResponse::text(409, "full")) : std::nullopt;
      }
      HTTPResponse end() override { return HTTPResponse::text(201, std::to_string(count)); }
      size_t& longest;
      size_t count = 0;
    };
    if (request.path == "/files/mine") return std::make_unique<Counting>(longestPiece);
    return HTTPResponse::text(404, "no such file");
  }
  bool knows(const HTTPRequest& request) const override { return request.header("authorization") == "known"; }
  size_t maxFileBody() const override { return 8'000'000; }

  mutable std::atomic<bool> waiting = false, stopped = false;
  mutable size_t longestPiece = 0;  ///< of a file
};

/// A connection that brings the given pieces, then nothing more.
class Script : public System::Stream {
 public:
  std::deque<std::string> pieces;
  std::string written;
  bool finished = false;

  size_t read(std::span<char>, const System::Limit&) override { throw System::NetError("The server must not wait."); }
  std::optional<size_t> readNow(std::span<char> into) override {
    if (pieces.empty()) return std::nullopt;
    std::string piece = pieces.front().substr(0, into.size());
    pieces.front().erase(0, piece.size());
    if (pieces.front().empty()) pieces.pop_front();
    std::ranges::copy(piece, into.begin());
    return piece.size();
  }
  void write(std::string_view bytes, const System::Limit&) override { written += bytes; }
  void finish() override { finished = true; }
  void close() override {}
  System::Address peer() const override { return {}; }
  int descriptor() const override { return -1; }
};

class Conversing : public testing::Test {
 protected:
  /// Each piece arrives by itself.
  std::string hear(std::deque<std::string> pieces) {
    const auto note = [&](const std::string& line) { log += line + "\n"; };
    HTTPConversation conversation(door, note, note, clock, std::make_shared<std::atomic<size_t>>(0));
    Script stream;
    for (std::string& piece : pieces) {
      if (piece.empty()) continue;
      stream.pieces = {piece};
      next = conversation.heard(stream);
    }
    finished = stream.finished;
    return stream.written;
  }
  static std::string answer(const std::string& body) { return HTTPResponse::text(200, body).bytes(); }

  std::shared_ptr<Echo> door = std::make_shared<Echo>();
  FakeClock clock;
  std::string log;
  System::Conversation::Next next;
  bool finished = false;
};

TEST_F(Conversing, RequestsMayBeCutAnywhere) {
  std::string bytes =
      "POST /a HTTP/1.1\r\nContent-Length: 3\r\n\r\nabcGET /b HTTP/1.1\r\n\r\nPUT /c HTTP/1.1\r\n"
      "Content-Length: 1\r\n\r\nxPOST /d HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nde\r\n1;a\r\nf\r\n0\r\n\r\n"
      "GET /e HTTP/1.1\r\n\r\n";
  std::string answers =
      answer("POST/a=abc") + answer("GET/b=") + answer("PUT/c=x") + answer("POST/d=def") + answer("GET/e=");
  for (size_t cut = 0; cut < bytes.size(); cut++) {
    EXPECT_EQ(hear({bytes.substr(0, cut), bytes.substr(cut)}), answers) << cut;
  }
  std::deque<std::string> single;
  for (char each : bytes) single.emplace_back(1, each);
  EXPECT_EQ(hear(single), answers);
  EXPECT_EQ(next.by, System::Conversation::Next().by) << "nobody is late between requests";
}

TEST_F(Conversing, ARequestThatHasBegunMustEndInTime) {
  hear({"G", "E"});
  EXPECT_EQ(next.by, clock.now() + 30);
  hear({"PUT /files/mine HTTP/1.1\r\nContent-Length: 6553600\r\n\r\nx"});
  EXPECT_EQ(next.by, clock.now() + 130);
  const std::string chunked = " HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n", chunk(65536, 'x');
  hear({"POST /a" + chunked + "20000\r\n", chunk});
  EXPECT_EQ(next.by, clock.now() + 31) << "as long as for one that tells its length";
}

TEST_F(Conversing, ABadRequestIsTheLast) {
  std::string answers =
      hear({"GET /a HTTP/1.1\r\n\r\nnonsense\r\n\r\nGET /b HTTP/1.1\r\n\r\n", "GET /c HTTP/1.1\r\n\r\n"});
  EXPECT_EQ(answers, answer("GET/a=") +
                         "HTTP/1.1 400 Bad Request\r\nContent-Length: 21\r\nContent-Type: text/plain\r\n"
                         "Connection: close\r\n\r\nnot an HTTP/1 request");
  EXPECT_TRUE(finished);
}

TEST_F(Conversing, AFileIsTakenAsItComesFromWhomeverTheDoorLetsIn) {
  std::string head = " HTTP/1.1\r\nExpect: 100-continue\r\nContent-Length: 5000000\r\n\r\n";
  EXPECT_THAT(hear({"PUT /files/other" + head}), HasSubstr("404 Not Found"));
  EXPECT_TRUE(finished);
  std::string file(5'000'000, 'x');
  const std::string taken = HTTPResponse::text(201, "5000000").bytes();
  EXPECT_EQ(hear({"PUT /files/mine" + head, file}), "HTTP/1.1 100 Continue\r\n\r\n" + taken);
  EXPECT_LE(door->longestPiece, 65536u);
  const std::string small = "PUT /files/mine HTTP/1.1\r\nContent-Length: 4\r\n\r\n";
  EXPECT_EQ(hear({small + "fourGET /b HTTP/1.1\r\n\r\n"}), HTTPResponse::text(201, "4").bytes() + answer("GET/b="));
  EXPECT_THAT(hear({small + "full", "GET /b HTTP/1.1\r\n\r\n"}), HasSubstr("409 Conflict"));
  EXPECT_TRUE(finished);
  const std::string chunked = "PUT /files/mine HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n4c4b40\r\n";
  EXPECT_EQ(hear({chunked, file, "\r\n0\r\n\r\nGET /b HTTP/1.1\r\n\r\n"}), taken + answer("GET/b="));
  EXPECT_LE(door->longestPiece, 65536u);
  EXPECT_THAT(hear({chunked + "full", "more"}), HasSubstr("409 Conflict"));
  EXPECT_THAT(hear({chunked + file + "\r\n2dc6c1\r\n"}), HasSubstr("413 Content Too Large"));
}

TEST_F(Conversing, EndsWhereTheCallerAsksForIt) {
  EXPECT_THAT(hear({"GET /a HTTP/1.1\r\nConnection: Close\r\n\r\n"}), HasSubstr("\r\nConnection: close\r\n"));
  EXPECT_TRUE(finished);
  EXPECT_THAT(hear({"GET /a HTTP/1.0\r\n\r\n"}), HasSubstr("\r\nConnection: close\r\n"));
  EXPECT_TRUE(finished);
  EXPECT_EQ(hear({"GET /a HTTP/1.0\r\nConnection: Keep-Alive\r\n\r\n"}), answer("GET/a="));
}

TEST_F(Conversing, HeadIsAnsweredWithoutABody) {
  HTTPResponse full = HTTPResponse::text(200, "HEAD/a=");
  EXPECT_EQ(hear({"HEAD /a HTTP/1.1\r\n\r\nGET /b HTTP/1.1\r\n\r\n"}), full.head() + answer("GET/b="));
}

/// Without an end of its own: whoever sends takes memory until then.
TEST_F(Conversing, StrangersTogetherHoldOnlySoMuch) {
  auto held = std::make_shared<std::atomic<size_t>>(0);
  std::vector<std::unique_ptr<HTTPConversation>> all;
  auto hear = [&](const std::string& bytes) {
    Script stream;
    stream.pieces = {bytes};
    const auto silent = [](const std::string&) {};
    all.push_back(std::make_unique<HTTPConversation>(door, silent, silent, clock, held));
    all.back()->heard(stream);
    return stream.written;
  };
  const std::string much(4'000'000, 'x'), head = "POST /a HTTP/1.1\r\nContent-Length: 4000001\r\n";
  for (size_t taken = 0; taken + much.size() <= HTTPLimits::fromStrangers; taken += much.size()) {
    EXPECT_EQ(hear(head + "\r\n" + much), "");
  }
  EXPECT_THAT(hear(head + "\r\n" + much), HasSubstr("503 Service Unavailable"));
  EXPECT_THAT(hear("POST /a HTTP/1.1\r\nTransfer-Encoding: chunked\r\n\r\n3d0901\r\n" + much),
              HasSubstr("503 Service Unavailable"));
  EXPECT_EQ(hear(head + "Authorization: known\r\n\r\n" + much), "") << "those that are known notice nothing";
  EXPECT_EQ(hear("GET /b HTTP/1.1\r\n\r\n"), answer("GET/b=")) << "nor those who send all at once";
  all.clear();
  EXPECT_EQ(*held, 0u);
}

TEST_F(Conversing, AFailureIsAnAnswerAndALine) {
  EXPECT_THAT(hear({"GET /fail HTTP/1.1\r\n\r\n"}), HasSubstr("500 Internal Server Error"));
  EXPECT_EQ(log, "mcp: broken\n");
}

/// The same over real connections.
class Serving : public testing::Test {
 protected:
  void serve(std::optional<System::Identity> identity = {}, size_t most = 100) {
    auto listener = std::make_unique<System::Listener>("127.0.0.1", 0, identity);
    server = serveHTTP(
        std::move(listener), door, [](const std::string&) {}, clock, most);
  }
  std::unique_ptr<System::Stream> connect() { return System::connect("127.0.0.1", server->port()); }
  /// Reads as many bytes as the answer has.
  static std::string read(System::Stream& stream, size_t count) {
    std::string bytes(count, 0);
    for (size_t at = 0; at < count;) {
      size_t more = stream.read(std::span(bytes).subspan(at), System::Limit::in(20));
      if (!more) return bytes.substr(0, at);
      at += more;
    }
    return bytes;
  }

  FakeClock clock;
  std::shared_ptr<Echo> door = std::make_shared<Echo>();
  std::unique_ptr<System::Server> server;
};

TEST_F(Serving, AnswersManyConnectionsAtOnce) {
  serve();
  auto waiting = connect();
  waiting->write("GET /wait HTTP/1.1\r\n\r\n");
  Base::Tasks clients("client");
  std::atomic<int> good = 0;
  for (int client = 0; client < 20; client++) {
    clients.start([&] {
      auto stream = connect();
      std::string expected = HTTPResponse::text(200, "GET/=").bytes();
      for (int call = 0; call < 50; call++) {
        stream->write("GET / HTTP/1.1\r\n\r\n");
        good += read(*stream, expected.size()) == expected;
      }
    });
  }
  EXPECT_TRUE(eventually([&] { return good == 1000; })) << good;
  EXPECT_FALSE(door->stopped);
}

TEST_F(Serving, ACallStopsWhenItsCallerHangsUp) {
  serve();
  auto stream = connect();
  stream->write("GET /wait HTTP/1.1\r\n\r\n");
  ASSERT_TRUE(eventually([&] { return door->waiting.load(); }));
  EXPECT_FALSE(door->stopped);
  stream->finish();
  std::string expected = HTTPResponse::text(200, "GET/wait=").bytes();
  EXPECT_EQ(read(*stream, expected.size()), expected) << "who hung up half way still reads";
  EXPECT_TRUE(eventually([&] { return server->connections() == 0; }));
}

TEST_F(Serving, TheEndOfTheServerStopsItsCalls) {
  serve();
  auto stream = connect();
  stream->write("GET /wait HTTP/1.1\r\n\r\n");
  ASSERT_TRUE(eventually([&] { return door->waiting.load(); }));
  server.reset();
  EXPECT_TRUE(door->stopped);
  const std::string last = HTTPResponse::text(200, "GET/wait=").bytes();
  EXPECT_EQ(read(*stream, last.size()), last) << "who waits reads how it ended";
}

TEST_F(Serving, AHalfSentRequestIsClosedAfterItsTime) {
  serve();
  auto idle = connect(), late = connect();
  late->write("GET / HT");
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() == clock.now() + 30; }));
  clock.advance(31);
  EXPECT_EQ(read(*late, 1), "");
  EXPECT_TRUE(eventually([&] { return server->connections() == 1; }));
  idle->write("GET / HTTP/1.1\r\n\r\n");
  EXPECT_EQ(read(*idle, 8), "HTTP/1.1");
}

TEST_F(Serving, ANewConnectionTakesThePlaceOfTheMostSilent) {
  serve({}, 2);
  auto join = [&](size_t connections) {
    auto stream = connect();
    EXPECT_TRUE(eventually([&] { return server->connections() == connections; }));
    clock.advance(1);
    return stream;
  };
  auto busy = join(1), silent = join(2);
  busy->write("GET /wait HTTP/1.1\r\n\r\n");
  ASSERT_TRUE(eventually([&] { return door->waiting.load(); }));
  auto another = connect();
  EXPECT_EQ(read(*silent, 1), "");
  another->write("GET / HTTP/1.1\r\n\r\n");
  EXPECT_EQ(read(*another, 8), "HTTP/1.1");
  EXPECT_FALSE(door->stopped);
}

TEST_F(Serving, NewConnectionsWaitWhileAllAreBusy) {
  serve({}, 1);
  auto busy = connect();
  busy->write("GET /wait HTTP/1.1\r\n\r\n");
  ASSERT_TRUE(eventually([&] { return door->waiting.load(); }));
  auto another = connect();
  another->write("GET / HTTP/1.1\r\n\r\n");
  ASSERT_TRUE(eventually([&] { return clock.waitsUntil() == clock.now() + 1; }));
  EXPECT_EQ(server->connections(), 1u);
  busy->close();
  ASSERT_TRUE(eventually([&] { return server->connections() == 0; }));
  clock.advance(1);
  EXPECT_EQ(read(*another, 8), "HTTP/1.1");
}

TEST_F(Serving, SpeaksTLSAlike) {
  TestIdentity files;
  serve(files.identity());
  std::string address = "https://localhost:" + std::to_string(server->port());
  std::string much(4'000'000, 'x');
  System::HTTPS::Client client(files.certificate());
  EXPECT_EQ(client.send({.method = "POST", .url = address + "/a", .body = much}).body, "POST/a=" + much);
  EXPECT_EQ(client.send({.url = address + "/b"}).body, "GET/b=");
}

}  // namespace
