#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimDevice/Account/PlimAccounts.h"
#include "PlimVault/Book/CryptoSealer.h"

namespace PlimVault {
namespace {

using testing::ThrowsMessage;

struct AccountsTest : testing::Test {
  AccountsTest() { policy.serviceURL = server.address(); }

  /// The path of the last request, and what it signed without the time.
  std::string asked() {
    const WebServer::Request last = server.requests().back();
    const Base::JSON body = Base::JSON::parse(last.body);
    const auto part = [&](std::string_view name) { return *Base::fromBase64(*body[name]->string()); };
    EXPECT_EQ(part("key"), sealer.me().signing.bytes);
    EXPECT_TRUE(sealer.verify(part("signature"), part("record"), sealer.me()));
    Base::JSON::Object record = *Base::JSON::parse(part("record")).object();
    EXPECT_TRUE(record.contains("at"));
    record.erase("at");
    return last.path + " " + Base::JSON(record).encoded();
  }

  WebServer::Answer answer;
  WebServer server{[this](const WebServer::Request&) { return answer; }};
  const System::HTTPS::Client web;
  PlimCore::Policy policy;
  const CryptoSealer sealer{System::P256Key::make(), System::P256Key::make()};
  const PlimAccounts accounts{policy, web};
};

TEST_F(AccountsTest, SignsInAndReadsTheAccount) {
  answer = {200, R"({"account":"a1","devices":[{"device":"d","name":"mac","at":5,"me":true}]})"};
  const PlimAccount account{"a1", {}, {{"d", "mac", 5, true}}, {}};
  EXPECT_EQ(accounts.signIn("t", {}, "mac", sealer), account);
  EXPECT_EQ(asked(), R"(/v1/accounts/signin {"name":"mac","op":"signin","token":"t"})");
  EXPECT_EQ(accounts.me("a1", sealer), account);
  EXPECT_EQ(asked(), R"(/v1/accounts/a1/me {"account":"a1","op":"me"})");
  EXPECT_EQ(accounts.link("v", "a1", sealer), account);
  EXPECT_EQ(asked(), R"(/v1/accounts/a1/vault {"account":"a1","op":"vault","vault":"v"})");
  for (int status : {403, 404}) {
    answer = {status};
    EXPECT_EQ(accounts.me("a1", sealer), std::nullopt);
    EXPECT_THROW(accounts.link("v", "a1", sealer), AccountError);
  }
  EXPECT_EQ(PlimAccounts::nonce(sealer).size(), 64u);
}

TEST_F(AccountsTest, LeavesAndDeletes) {
  answer = {204};
  accounts.leave("a 1", sealer);
  EXPECT_EQ(asked(), R"(/v1/accounts/a%201/leave {"account":"a 1","op":"leave"})");
  answer = {200, R"({"revoked":false})"};
  EXPECT_FALSE(accounts.remove("a1", sealer));
  EXPECT_THAT([&] { accounts.leave("a1", sealer); },
              ThrowsMessage<AccountError>(R"(The account at plim.example refused (200): {"revoked":false})"));
  answer = {401, "", {{"Date", "Fri, 01 Jan 2021 00:00:00 GMT"}}};
  EXPECT_THAT(
      [&] { accounts.leave("a1", sealer); },
      ThrowsMessage<AccountError>("The account at plim.example refused (401): This computer's clock may be wrong"));
  answer = {200};
  EXPECT_THROW(accounts.remove("a1", sealer), AccountError);
  policy.serviceURL = "https://plim.example";
  EXPECT_THAT(
      [&] { accounts.leave("a1", sealer); },
      ThrowsMessage<AccountError>("The account at plim.example could not be reached: plim.example is not set up."));
}

TEST_F(AccountsTest, CarriesJoins) {
  const auto joins = accounts.joins("a1", sealer);
  const DeviceKey key{{"s"}, {"e"}};
  answer = {200, R"({"id":"j1"})"};
  EXPECT_EQ(joins->ask({"mac", key}, "c"), "j1");
  EXPECT_EQ(asked(), R"(/v1/accounts/a1/ask {"account":"a1","commit":"Yw==","key":{"sealing":"ZQ==","signing":"cw=="},)"
                     R"("name":"mac","op":"ask"})");
  answer = {200, R"({"joins":[{"id":"j1","name":"mac","key":{"sealing":"ZQ==","signing":"cw=="},"commit":"Yw==",)"
                 R"("at":5,"mine":false}]})"};
  EXPECT_THAT(joins->joins(), testing::ElementsAre(AccountJoinOpen{"j1", "mac", key, {"c"}, 5}));
  answer = {204};
  EXPECT_TRUE(joins->approve("j1", key, "n"));
  EXPECT_EQ(asked(), R"(/v1/accounts/a1/approve {"account":"a1","id":"j1","key":{"sealing":"ZQ==","signing":"cw=="},)"
                     R"("nonce":"bg==","op":"approve"})");
  joins->reveal("j1", "n");
  joins->answer("j1", {"v", key, "mac a"});
  joins->done("j1");
  EXPECT_EQ(asked(), R"(/v1/accounts/a1/done {"account":"a1","id":"j1","op":"done"})");
  answer = {409};
  EXPECT_FALSE(joins->approve("j1", key, "n"));
  EXPECT_THROW(joins->done("j1"), AccountError);
  answer = {404};
  EXPECT_THROW(joins->joins(), AccountJoinError);
  EXPECT_THROW(joins->approve("j1", key, "n"), AccountJoinError);
}

}  // namespace
}  // namespace PlimVault
