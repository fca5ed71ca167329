#include <fmt/chrono.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Time/Date.h"
#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "System/HTTPS/Client.h"

using namespace System;
using testing::HasSubstr;
using testing::Pair;
using testing::ThrowsMessage;

namespace {

/// Says back how it was asked.
WebServer::Answer answer(const WebServer::Request& request) {
  if (request.path == "/moved") return {302, "moved", {{"Location", "/here"}}};
  if (request.path == "/much") return {200, std::string(3'000'000, 'x')};
  return {request.path == "/missing" ? 404 : 200,
          request.method + " " + request.path + " " + std::to_string(request.body.size()),
          {{"X-Kind", " echo "}}};
}

TEST(HTTPS, AsksAndAnswersOverTLS) {
  TestIdentity files;
  WebServer server(answer, files.identity());
  HTTPS::Client client(files.certificate());

  HTTPS::Response response = client.send({.method = "POST",
                                          .url = server.address() + "/a?b=c",
                                          .headers = {{"Authorization", "Bearer x"}},
                                          .body = std::string(3 << 20, 'x')});
  EXPECT_EQ(response.status, 200);
  EXPECT_EQ(response.body, "POST /a?b=c 3145728");
  EXPECT_THAT(response.headers, testing::Contains(Pair("x-kind", "echo")));
  EXPECT_THAT(server.requests().at(0).headers, testing::Contains(Pair("authorization", "Bearer x")));

  EXPECT_EQ(client.send({.method = "DELETE", .url = server.address() + "/missing"}).status, 404);
  EXPECT_EQ(client.send({.method = "PUT", .url = server.address() + "/p", .body = "12"}).body, "PUT /p 2");

  EXPECT_THAT([&] { HTTPS::Client().send({.url = server.address()}); },
              ThrowsMessage<HTTPS::Error>(HasSubstr("No answer came from localhost: SSL certificate problem")));
}

TEST(HTTPS, FollowsRedirectsOnlyWhereAsked) {
  WebServer server(answer);
  HTTPS::Client client;
  EXPECT_EQ(client.send({.url = server.address() + "/moved"}).status, 302);
  HTTPS::Response there = client.send({.url = server.address() + "/moved", .followsRedirects = true});
  EXPECT_EQ(there.body, "GET /here 0");
  EXPECT_FALSE(there.headers.contains("location"));
}

TEST(HTTPS, HasLimits) {
  WebServer server(answer);
  Listener silent("127.0.0.1", 0);
  std::string nobody = "http://127.0.0.1:" + std::to_string(silent.port());
  HTTPS::Client client;
  EXPECT_THAT([&] { client.send({.url = server.address() + "/much", .most = 2'000'000}); },
              ThrowsMessage<HTTPS::Error>("The answer of localhost is longer than 2000000 bytes."));
  EXPECT_THAT([&] { client.send({.url = nobody, .seconds = 0.1}); },
              ThrowsMessage<HTTPS::Error>(HasSubstr("timed out after 1")));
  EXPECT_THAT(
      [&] {
        client.send({.url = server.address(), .headers = {{"A", "b\r\nC: d"}}});
      },
      ThrowsMessage<HTTPS::Error>(HasSubstr("line break")));

  std::stop_source source;
  auto scope = Base::stoppingWith(source.get_token());
  Base::Task stopper("stopper", [&] {
    silent.accept(Limit{.stop = {}});
    source.request_stop();
  });
  EXPECT_THAT([&] { client.send({.url = nobody}); }, ThrowsMessage<HTTPS::Error>("The call to 127.0.0.1 was stopped."));
}

TEST(HTTPS, KnowsByTheAnswerThatTheClockHereIsWrong) {
  const auto date = [](double ahead) {
    return fmt::format("{:%a, %d %b %Y %H:%M:%S GMT}", fmt::gmtime(time_t(Base::Date::now().since1970 + ahead)));
  };
  const auto mayBlameClock = [](int status, const std::string& date) {
    return HTTPS::Response{status, {{"date", date}}, ""}.mayBlameClock();
  };
  for (const double each : {-90000, -100, 100, 90000}) {
    for (const int status : {401, 403}) EXPECT_TRUE(mayBlameClock(status, date(each))) << status << " " << each;
    EXPECT_FALSE(mayBlameClock(500, date(each)));
  }
  EXPECT_FALSE(mayBlameClock(401, date(0)));
  EXPECT_FALSE(mayBlameClock(401, "soon"));
  EXPECT_FALSE((HTTPS::Response{401, {}, ""}.mayBlameClock()));
}

TEST(HTTPS, NeverCallsWhatIsNotSetUp) {
  EXPECT_THAT([&] { HTTPS::Client().send({.url = "https://Relay.plim.example/x"}); },
              ThrowsMessage<HTTPS::Error>("relay.plim.example is not set up."));
}

TEST(HTTPS, DownloadsOnlyWholeGoodAnswers) {
  WebServer server(answer);
  HTTPS::Client client;
  Base::Path file = Base::homeFolder() / "download";
  EXPECT_EQ(client.download({.url = server.address() + "/missing"}, file).status, 404);
  EXPECT_THROW(client.download({.url = server.address() + "/much", .most = 10}, file), HTTPS::Error);
  EXPECT_EQ(Base::readFile(file), std::nullopt);
  EXPECT_EQ(client.download({.url = server.address() + "/much"}, file).status, 200);
  EXPECT_EQ(Base::readFile(file).value().size(), 3'000'000u);
  EXPECT_FALSE(std::filesystem::exists(file.string() + ".part"));
}

}  // namespace
