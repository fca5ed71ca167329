#include "PlimMCP/Pairing/PairRoutes.h"

#include "Base/Text/Coding.h"
#include "PlimMCP/Keys/Tokens.h"
#include "PlimMCP/Pairing/PairClient.h"
#include "PlimMCP/Pairing/PairWindow.h"
#include "PlimMCP/SignIn/Remote.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {
namespace {

/// Another machine of the person, and the door that it asks.
class PairRoutesTest : public RemoteDoor {
 protected:
  PairRoutesTest() {
    addAgentKeys(door, keys);
    addPairing(door, {.pairs = Pairs(pairStore),
                      .window = window,
                      .keys = keys,
                      .sha256 = sha256,
                      .verify = [](const std::string& key, const std::string& message,
                                   const std::string& signature) { return signature == sha256(key + message); },
                      .random = randomToken,
                      .ask =
                          [this](const PairCard& card) {
                            last = card;
                            if (cuts) Pairs(pairStore).cut(pairStore.load().at(0).id, [](const auto&) { return 0; });
                            return answer ? *answer : PairAnswer::picked(shown);
                          },
                      .names =
                          [] {
                            return VaultNames{{"Work"}, {}};
                          },
                      .remoteURL = [] { return "https://mac.example/mcp"; }});
    window.open();
  }

  static std::string sha256(const std::string& bytes) { return System::sha256(bytes); }

  /// What came of asking for a key with that secret.
  std::string request(const std::string& name, const std::string& secret, const std::string& hostKey = "key",
                      const std::string& shelf = "Work") {
    PairClient client{.hostKey = hostKey,
                      .door = asked,
                      .sha256 = sha256,
                      .sign = [&](const std::string& message) { return sha256(signer.value_or(hostKey) + message); },
                      .send = [&](const HTTPRequest& request) { return door.respond(request); }};
    auto outcome = client.ask({name, "Ann", {{shelf}, {}, true}, tokenHash(secret)},
                              [&](const std::string& number) { shown = number; });
    auto* done = std::get_if<PairClient::Done>(&outcome);
    if (auto* failure = std::get_if<PairClient::Failure>(&outcome)) {
      rest = failure->retryAfter;
      return failure->code;
    }
    EXPECT_EQ(done->mcpURL, "https://mac.example/mcp");
    return done->already ? "again" : "given";
  }

  MemoryRecords<Pair> pairStore;
  PairWindow window{policy, clock, clock};
  std::string asked = "mac.example";  // the door's name, as the asking machine has it
  std::optional<int64_t> rest;        // how long the door asks its person nothing, as it said last
  std::string shown;                  // the number on the asking machine
  std::optional<PairAnswer> answer;   // the right number when missing
  std::optional<std::string> signer;
  bool cuts = false;  // the person cuts the pair while its card is open
  PairCard last;
};

TEST_F(PairRoutesTest, GiveNoKeyToAPairThatWasCutMeanwhile) {
  EXPECT_EQ(request("studio", "secret"), "given");
  window.open();
  clock.advance(60);
  cuts = true;
  EXPECT_EQ(request("studio", "other"), "refused");
  EXPECT_FALSE(keys.holder("other"));
  EXPECT_TRUE(pairStore.load().empty());
}

TEST_F(PairRoutesTest, GiveKeysToPairs) {
  EXPECT_EQ(request("studio", "secret"), "given");
  EXPECT_TRUE(last.isNewPair);
  EXPECT_EQ(last.choices.size(), 4u);
  EXPECT_EQ(keys.holder("secret")->pair, pairStore.load().at(0).id);
  EXPECT_EQ(ask("POST", "/mcp", "{}", {{"authorization", "Bearer secret"}}).status, 202);
  EXPECT_EQ(request("studio", "other"), "not_open");  // each opening is for one key
  window.open();
  clock.advance(60);
  EXPECT_EQ(request("studio", "secret"), "again");
  EXPECT_FALSE(last.isNewPair);
  window.open();
  clock.advance(60);
  EXPECT_EQ(request("attic", "other"), "paired");
  EXPECT_EQ(request("studio", "other", "another key"), "name_taken");
  EXPECT_EQ(keyStore.load().size(), 1u);
}

TEST_F(PairRoutesTest, GiveNothingWithoutThePerson) {
  answer = PairAnswer::refused();
  EXPECT_EQ(request("studio", "secret"), "refused");
  clock.advance(60);
  answer = PairAnswer::timedOut();
  EXPECT_EQ(request("studio", "secret"), "timed_out");
  clock.advance(20);
  EXPECT_EQ(request("studio", "secret"), "cooling");
  EXPECT_EQ(rest, 40);
  clock.advance(40);
  answer = PairAnswer::picked("000 000");
  EXPECT_EQ(request("studio", "secret"), "wrong_number");
  EXPECT_EQ(rest, 60);
  EXPECT_TRUE(pairStore.load().empty() && keyStore.load().empty());
}

/// A machine that is asked could pass the question on, and get the key of the one that its person picks a number for.
TEST_F(PairRoutesTest, GiveNoKeyThatAnotherDoorWasAskedFor) {
  asked = "evil.example";
  EXPECT_EQ(request("studio", "secret"), "other_door");
  EXPECT_TRUE(last.macName.empty()) << "nobody was asked";
}

/// Anybody can make a host key and sign with it.
TEST_F(PairRoutesTest, TellStrangersNothingOfTheVault) {
  EXPECT_EQ(request("studio", "secret", "key", "Home"), "unknown_collection");
  signer = "another key";
  EXPECT_EQ(request("studio", "secret"), "bad_signature");
  signer.reset();
  const std::string challenge = "c";
  window.close();
  PairRequest asked{"key", challenge, "studio", "Ann", {{"Home"}, {}, false}, tokenHash("secret")};
  const JSON body = {{"host_key", "a2V5"},
                     {"signature", Base::base64(sha256("key" + asked.message()))},
                     {"challenge", challenge},
                     {"name", "studio"},
                     {"agent", "Ann"},
                     {"key_sha256", asked.keySHA256},
                     {"reach", Base::toJSON(asked.reach, {})}};
  HTTPResponse response = ask("POST", "/pair-agent-keys", body.encoded());
  EXPECT_EQ(response.status, 403);
  EXPECT_NE(response.body.find("not_open"), std::string::npos) << response.body;
  EXPECT_EQ(ask("POST", "/pair-agent-keys", "{}").status, 400);
  EXPECT_EQ(ask("GET", "/pair-agent-keys").body, "POST JSON to /pair-agent-keys");
  EXPECT_EQ(ask("GET", "/pairs/challenge").status, 403);
}

}  // namespace
}  // namespace PlimMCP
