#include "PlimLink/ACMEClient.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>

#include "PlimCore/Settings/Policy.h"
#include "System/Crypto/Seal.h"

using namespace PlimLink;
using System::HTTPS::Request;
using System::HTTPS::Response;
using testing::ElementsAre;

namespace {

std::function<Response()> always(int status, std::string body, const std::string& location = {}) {
  Response answer{status, {}, std::move(body)};
  if (!location.empty()) answer.headers["location"] = "https://ca.test" + location;
  return [answer] { return answer; };
}

/// An authority whose answers a test can change.
struct ScriptedAuthority : System::HTTPS::Caller {
  Response send(const Request& request) const override {
    const std::string path = request.url.substr(std::string("https://ca.test").size());
    asked.push_back(request.method + " " + path);
    Response answer = answers.at(path)();
    answer.headers["replay-nonce"] = std::to_string(asked.size());
    return answer;
  }
  Response download(const Request&, const Base::Path&) const override { return {}; }

  mutable std::vector<std::string> asked;
  std::map<std::string, std::function<Response()>> answers = {
      {"/dir", always(200, R"({"newNonce":"https://ca.test/nonce","newAccount":"https://ca.test/account",
                               "newOrder":"https://ca.test/order"})")},
      {"/nonce", always(200, "")},
      {"/account", always(200, "", "/me")},
      {"/order",
       always(201,
              R"({"status":"pending","finalize":"https://ca.test/end","authorizations":["https://ca.test/proof"]})",
              "/order/1")},
      {"/proof", always(200, R"({"status":"valid"})")},
      {"/challenge", always(200, "{}")},
      {"/end", always(200, "{}")},
      {"/order/1", always(200, R"({"status":"valid","finalize":"","certificate":"https://ca.test/chain"})")},
      {"/chain", always(200, "the chain")},
  };
};

struct ACMEClientTest : testing::Test {
  /// The certificate, or what went wrong.
  std::string order() {
    published.clear();
    const ACMEClient client{System::P256Key::make(), policy, authority, [](const auto&) {}, clock};
    try {
      return client.certificate("a.test", "request",
                                [&](const auto& value) { published.push_back(value ? "set" : "cleared"); });
    } catch (const ACMEClient::Failed& problem) {
      return problem.what();
    }
  }

  PlimCore::Policy policy = [] {
    PlimCore::Policy policy;
    policy.acmeDirectory = "https://ca.test/dir";
    policy.acmeRecordSettle = policy.acmePoll = 0;
    return policy;
  }();
  const Base::Clock& clock = Base::monotonicClock();
  ScriptedAuthority authority;
  std::vector<std::string> published;
};

TEST_F(ACMEClientTest, OrdersInTheSetOrder) {
  EXPECT_EQ(order(), "the chain");
  EXPECT_THAT(authority.asked, ElementsAre("GET /dir", "HEAD /nonce", "POST /account", "POST /order", "POST /proof",
                                           "POST /end", "POST /order/1", "POST /chain"));
  EXPECT_THAT(published, ElementsAre("cleared")) << "a name that is proved already";
}

TEST_F(ACMEClientTest, TellsWhatTheAuthorityFinds) {
  const std::string pending =
      R"({"status":"pending","challenges":[{"type":"dns-01","url":"https://ca.test/challenge","token":"t"}]})";
  policy.acmePoll = 0.01;
  policy.acmePendingMax = 0.02;
  const struct {
    const char* path;
    std::function<Response()> answer;
    const char* problem;
  } cases[] = {
      {"/dir", always(200, R"({"newNonce":"a","newAccount":"b"})"), "not an ACME directory: https://ca.test/dir"},
      {"/account", always(403, R"({"type":"urn:no","detail":"Go away"})"), "/account: 403 urn:no: Go away"},
      {"/account", always(500, "<html>"), "/account: 500 <html>"},
      {"/account", always(400, R"({"type":"urn:badNonce"})"), "/account: 400 urn:badNonce"},
      {"/order", always(201, "{}", "/order/1"), "no order"},
      {"/proof", always(200, "[]"), "not an authorization"},
      {"/proof", always(200, R"({"status":"pending"})"), "the CA offered no dns-01 challenge"},
      {"/proof", always(200, pending), "the challenge still pending after 0 s"},
      {"/order/1", always(200, R"({"status":"invalid","finalize":"","error":{"detail":"why"}})"),
       "the order failed: why"},
      {"/order/1", always(200, R"({"status":"valid","finalize":""})"), "the order has no certificate"},
  };
  for (const auto& [path, answer, problem] : cases) {
    const auto usual = std::exchange(authority.answers.at(path), answer);
    EXPECT_EQ(order(), problem);
    EXPECT_TRUE(published.empty() || published.back() == "cleared") << problem;
    authority.answers.at(path) = usual;
  }
}

TEST_F(ACMEClientTest, TakesANewNonceOnce) {
  const auto usual = authority.answers.at("/order");
  authority.answers["/order"] = [&, first = true]() mutable {
    return std::exchange(first, false) ? Response{400, {}, R"({"type":"urn:badNonce"})"} : usual();
  };
  EXPECT_EQ(order(), "the chain");
}

TEST_F(ACMEClientTest, KeepsItsAccount) {
  const Base::Path file = Base::homeFolder() / "acme" / "account.key";
  const std::string raw = ACMEClient::accountKey(file).raw();
  EXPECT_EQ(ACMEClient::accountKey(file).raw(), raw);
  EXPECT_EQ(Base::readFile(file), raw);
  EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));
  EXPECT_EQ(std::filesystem::status(file.parent_path()).permissions(), std::filesystem::perms(0700));
  Base::writeFile(file, "short");
  EXPECT_THROW(ACMEClient::accountKey(file), System::CryptoError);
  EXPECT_EQ(Base::readFile(file), "short");
}

}  // namespace
