#include "PlimVault/Service/HTTPVaultServer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/TestIdentity.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimVault/Book/CryptoSealer.h"
#include "PlimVault/Book/VaultBook.h"

namespace PlimVault {
namespace {

using testing::EndsWith;
using testing::StartsWith;
using testing::ThrowsMessage;

struct HTTPVaultServerTest : testing::Test {
  HTTPVaultServerTest() { policy.serviceURL = server.address(); }

  TestIdentity files;
  WebServer::Answer answer;
  WebServer server{[this](const WebServer::Request&) { return answer; }, files.identity()};
  System::HTTPS::Client web{files.certificate()};
  PlimCore::Policy policy;
  HTTPVaultServer vault{policy, web};
};

TEST_F(HTTPVaultServerTest, PutsAnAskIntoAMailbox) {
  answer = {204};
  EXPECT_TRUE(vault.putJoin("ask?", "ab12"));
  const WebServer::Request asked = server.requests().at(0);
  EXPECT_EQ(asked.method + " " + asked.path, "POST /v1/joins/ab12");
  EXPECT_EQ(asked.headers.at("content-type"), "application/json");
  EXPECT_EQ(asked.body, R"({"ask":"YXNrPw=="})");
  for (int status : {200, 409, 500}) {
    answer = {status};
    EXPECT_FALSE(vault.putJoin("ask?", "ab12")) << status;
  }
}

TEST_F(HTTPVaultServerTest, ReadsAMailbox) {
  answer = {200, R"({"ask":"YXNrPw=="})"};
  EXPECT_EQ(vault.readJoin("ab12"), (JoinBox{{"ask?"}, std::nullopt}));
  answer = {200, R"({"ask":"YXNrPw==","answer":"eWVz"})"};
  EXPECT_EQ(vault.readJoin("ab12"), (JoinBox{{"ask?"}, Base::Data{"yes"}}));
  EXPECT_EQ(server.requests().at(0).method + " " + server.requests().at(0).path, "GET /v1/joins/ab12");

  answer = {404};
  EXPECT_EQ(vault.readJoin("ab12"), std::nullopt);
  answer = {200, "no"};
  EXPECT_THROW(vault.readJoin("ab12"), Base::JSONError);
  answer = {500, std::string(300, 'x')};
  EXPECT_THAT([&] { vault.readJoin("ab12"); },
              ThrowsMessage<VaultServerError>("The vault at plim.example refused (500): " + std::string(200, 'x')));
}

TEST_F(HTTPVaultServerTest, SignsWhatItAsksOfAVault) {
  const CryptoSealer sealer(System::P256Key::make(), System::P256Key::make());
  VaultState state = VaultBook::create("ab", "mac", sealer).state;
  answer = {200, Base::toJSON(state).encoded()};
  EXPECT_EQ(vault.read("ab", sealer), state);
  const WebServer::Request asked = server.requests().at(0);
  EXPECT_EQ(asked.method + " " + asked.path, "POST /v1/vaults/ab/read");
  const Base::JSON body = Base::JSON::parse(asked.body);
  const std::string record = Base::fromJSON<Base::Data>(*body["record"]).bytes;
  EXPECT_TRUE(sealer.verify(Base::fromJSON<Base::Data>(*body["signature"]).bytes, record, sealer.me()));
  EXPECT_EQ(Base::fromJSON<Base::Data>(*body["key"]), sealer.me().signing);
  EXPECT_THAT(record, StartsWith(R"({"at":1)"));
  EXPECT_THAT(record, EndsWith(R"(,"op":"read","vault":"ab"})"));

  answer = {200, R"({"lists":[]})"};
  EXPECT_TRUE(vault.lists("ab", sealer).empty());
  answer = {200, R"({"version":8})"};
  EXPECT_EQ(vault.write(state, 7, "ab", sealer), (VaultWrite{VaultWrite::Kind::taken, 8}));
  answer.status = 409;
  EXPECT_EQ(vault.write(state, 7, "ab", sealer), (VaultWrite{VaultWrite::Kind::stale, 8}));
  answer = {200, "no"};
  EXPECT_THROW(vault.write(state, 7, "ab", sealer), VaultServerError);
  answer = {404};
  EXPECT_EQ(vault.read("ab", sealer), std::nullopt);
  EXPECT_THROW(vault.lists("ab", sealer), VaultServerError);
}

TEST_F(HTTPVaultServerTest, TellsThatTheClockMayBeWrong) {
  const CryptoSealer sealer(System::P256Key::make(), System::P256Key::make());
  const auto read = [&] { vault.read("ab", sealer); };
  answer = {401, "", {{"Date", "Fri, 01 Jan 2021 00:00:00 GMT"}}};
  EXPECT_THAT(read, ThrowsMessage<VaultServerError>(
                        "The vault at plim.example refused (401): This computer's clock may be wrong"));
  answer.body = "old";
  EXPECT_THAT(read, ThrowsMessage<VaultServerError>(EndsWith("clock may be wrong. The server's answer: old")));
}

TEST_F(HTTPVaultServerTest, NeverCallsAServiceThatNobodySetUp) {
  policy.serviceURL = "https://plim.example";
  EXPECT_THAT([&] { vault.putJoin("ask", "ab12"); },
              ThrowsMessage<VaultServerError>(EndsWith("could not be reached: plim.example is not set up.")));
}

}  // namespace
}  // namespace PlimVault
