#include <future>

#include "PlimMCP/HandoffDoor/Handoffs.h"
#include "PlimMCP/SignIn/Remote.h"
#include "System/Crypto/Digest.h"

namespace PlimMCP {
namespace {

using Handoff::Address;
using std::string;

const string group = "ABCDE12345.mail";

/// A vault and a keychain in memory.
struct Shelf : HandoffShelf {
  std::map<string, string> vault = {{"mail", "vault-secret"}, {"login", "password"}};
  std::map<string, string> keychain;  // by the address's text
  std::function<void()> beforeWrite = [] {};
  bool broken = false;  // nothing can be written
  std::vector<string> keptFor;

  std::vector<string> placesOf(const string&) override { return keptFor; }
  std::optional<string> vaultValue(const string& name, const string&, const std::vector<string>& warned) override {
    if (warned != keptFor) throw std::runtime_error("it is kept for other places by now");
    return in(vault, name);
  }
  std::optional<string> refusesToGive(const string&) override { return {}; }
  std::optional<string> refusesToKeep(const string& name, bool replace) override {
    const bool fits = !vault.contains(name) || (replace && name != "login");
    return fits ? std::nullopt : std::optional<string>(name + " is there");
  }
  void keep(const string& value, const string& name, const std::optional<string>&, bool replace) override {
    write();
    if (auto why = refusesToKeep(name, replace)) throw HandoffExists(*why);
    vault[name] = value;
  }
  std::optional<string> forbids(const std::optional<string>&, const string& group) override {
    return group.ends_with(".other") ? std::optional<string>("not that group") : std::nullopt;
  }
  bool has(const Address& address) override { return keychain.contains(address.text()); }
  std::optional<HandoffSnapshot> snapshot(const Address& address) override {
    const auto value = in(keychain, address.text());
    return value ? std::optional(HandoffSnapshot{*value, *value}) : std::nullopt;
  }
  void put(const string& value, const Address& address, bool replace) override {
    write();
    if (has(address) && !replace) throw HandoffExists();
    keychain[address.text()] = value;
  }
  void keychainRemove(const Address& address) override { keychain.erase(address.text()); }
  void record(const HandoffDone& each) override {
    std::lock_guard hold(lock_);
    done_.push_back(each.outcome);
  }
  std::vector<HandoffDone::Outcome> done() const {
    std::lock_guard hold(lock_);
    return done_;
  }

 private:
  static std::optional<string> in(const std::map<string, string>& all, const string& name) {
    const auto found = all.find(name);
    return found == all.end() ? std::nullopt : std::optional(found->second);
  }
  void write() {
    beforeWrite();
    if (broken) throw std::runtime_error("the disk is full");
  }

  mutable std::mutex lock_;
  std::vector<HandoffDone::Outcome> done_;  // guarded by lock_
};

class HandoffDoorTest : public RemoteDoor {
 protected:
  HandoffDoorTest() {
    door.openTo("token");
    addHandoffs(door, handoffs);
  }

  HTTPResponse request(const string& method, const string& path, const string& body = "", const string& token = "") {
    return ask(method, path, body, {{"authorization", "Bearer " + (token.empty() ? key : token)}});
  }
  /// Sends a request for which the person answers a card; without an answer its time passes.
  HTTPResponse answered(const string& path, const string& body, std::optional<bool> approved,
                        const string& token = "") {
    const int64_t last = devices.last().id;
    auto response = std::async(std::launch::async, [&] { return request("POST", path, body, token); });
    EXPECT_TRUE(eventually([&] { return devices.last().id != last; })) << path;
    if (approved) {
      EXPECT_TRUE(desk.answer(devices.last().id, *approved ? 1 : 0, {}, "phone", "phone-key"));
    }
    return passing(response);
  }
  /// Lets time pass until the answer is there.
  HTTPResponse passing(std::future<HTTPResponse>& response) {
    while (response.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready) clock.advance(1);
    return response.get();
  }
  static string errorOf(const HTTPResponse& response) {
    try {
      return JSON::parse(response.body).textAt("error").value_or("");
    } catch (const Base::JSONError&) {
      return response.body;
    }
  }
  static string at(const string& service, const string& group = "ABCDE12345.mail") {
    return R"({"keychain":{"service":")" + service + R"(","account":"ann","group":")" + group + R"("}})";
  }
  string kept(const string& service) {
    return shelf.snapshot({service, "ann", group}).value_or(HandoffSnapshot()).value;
  }

  Shelf shelf;
  SignIn signIn{services()};
  MemoryRecords<HandoffKey> handoffStore;
  HandoffKeys handoffKeys{clock, handoffStore};
  MemoryRecords<HandoffKeyUnwritten> unwritten;
  MemoryRecords<Peer> peers;
  HTTPResponse fromPeer;  ///< its answer to whoever asks for a key
  const PairClient peer{.hostKey = "key",
                        .sha256 = [](const string& text) { return System::sha256(text); },
                        .sign = [](const string&) { return "signature"; },
                        .send = [this](const HTTPRequest& request) -> std::optional<HTTPResponse> {
                          return request.method == "GET" ? HTTPResponse{.body = R"({"challenge":"c"})"} : fromPeer;
                        }};
  std::optional<VaultNames> names = VaultNames{{"Work"}, {"mail", "login"}};
  Handoffs handoffs{{.signIn = signIn,
                     .keys = handoffKeys,
                     .unwritten = unwritten,
                     .shelf = shelf,
                     .clock = clock,
                     .wall = clock,
                     .names = [this] { return names; },
                     .remoteURL = [] { return "https://mac.example"; },
                     .peers = HandoffPeers{Peers(peers),
                                           {.selfName = "studio",
                                            .client = [this](const Peer&) { return peer; },
                                            .shown = [](const auto&, const auto&) { return nullptr; }}},
                     .selfName = "studio"}};
  string newKey(const string& label) {
    const HandoffKeys::Material made = handoffKeys.prepare(label, {group});
    EXPECT_TRUE(handoffKeys.add(made.record));
    return made.value;
  }
  const string key = newKey("Mailer");
  const string move = R"({"from":{"vault":"mail"},"to":)" + at("imap") + "}";
  const string held = move.substr(0, move.size() - 1) + R"(,"hold":true})";
};

TEST_F(HandoffDoorTest, RefusesBeforeThePersonIsAsked) {
  struct Case {
    string body, error;
    int status = 400;
  };
  const string vaultFrom = R"({"from":{"vault":"mail"},"to":)", agentFrom = R"({"from":{"agentKey":)";
  shelf.keychain[Address{"there", "ann", group}.text()] = "x";
  for (const Case& c : std::initializer_list<Case>{
           {"", "bad_request"},
           {"[1,2]", "bad_request"},
           {R"({"from":{"vault":"mail","x":1},"to":)" + at("imap") + "}", "bad_request"},
           {R"({"from":{"vault":"mail"},"to":{"vault":"other"}})", "bad_request"},
           {R"({"from":)" + at("a") + R"(,"to":)" + at("b") + "}", "bad_request"},
           {vaultFrom + at("imap") + R"(,"replace":"yes"})", "bad_request"},
           {vaultFrom + at("imap") + R"(,"note":"a\nb"})", "bad_request"},
           {vaultFrom + at("imap", "abcde12345.mail") + "}", "bad_request"},
           {vaultFrom + at("imap", "ABCDE12345.") + "}", "bad_request"},
           {agentFrom + R"({"agent":"Ann","mac":"Attic"}},"to":)" + at("imap") + "}", "bad_request"},
           {string(70000, ' ') + move, "too_long", 413},
           {vaultFrom + at("imap", "ABCDE12345.web") + "}", "group_not_allowed", 403},
           {R"({"from":{"vault":"gone"},"to":)" + at("imap") + "}", "unknown_item"},
           {R"({"from":)" + at("gone") + R"(,"to":{"vault":"new"}})", "unknown_item", 404},
           {agentFrom + R"({"agent":"Ann","mac":"attic"}},"to":)" + at("imap") + "}", "unknown_mac", 404},
           {agentFrom + R"({"agent":"Ann","items":["gone"]}},"to":)" + at("imap") + "}", "unknown_item"},
           {vaultFrom + at("there") + "}", "exists", 409},
           {R"({"from":)" + at("there") + R"(,"to":{"vault":"login"},"replace":true})", "exists", 409}}) {
    const HTTPResponse response = request("POST", "/handoff", c.body);
    EXPECT_EQ(response.status, c.status) << c.body.substr(0, 200);
    EXPECT_EQ(errorOf(response), c.error) << c.body.substr(0, 200);
  }
  for (const string token : {"token", "phk_dead"}) EXPECT_EQ(request("POST", "/handoff", move, token).status, 401);
  EXPECT_EQ(request("GET", "/handoff").status, 405);
  EXPECT_EQ(request("GET", "/handoff/ask_1", "", "token").status, 401);
  EXPECT_EQ(request("GET", "/handoff/ask_1").status, 404);
  EXPECT_EQ(request("PUT", "/handoff/ask_1").body, "GET or DELETE /handoff/ask_1");
  EXPECT_EQ(request("GET", "/handoff/features").body, R"({"features":["mac"]})");
  EXPECT_EQ(ask("POST", "/handoff", move, {{"origin", "https://a.example"}}).status, 403);
  const HTTPResponse tried = request("POST", "/handoff", move.substr(0, move.size() - 1) + R"(,"dry_run":true})");
  EXPECT_EQ(tried.status, 200);
  EXPECT_NE(tried.body.find(R"("dry_run":true)"), string::npos);
  names.reset();
  EXPECT_EQ(errorOf(request("POST", "/handoff", move)), "vault_unreadable");
  EXPECT_TRUE(devices.shown.empty());
  EXPECT_TRUE(shelf.done().empty());
}

TEST_F(HandoffDoorTest, AsksNobodyForAMachineThatRests) {
  Peers(peers).add({"loft", "id", "https://loft.example", 1});
  const string body = R"({"from":{"agentKey":{"agent":"Ann","mac":"loft"}},"to":)" + at("imap") + R"(,"dry_run":true})";
  EXPECT_EQ(request("POST", "/handoff", body).status, 200);
  handoffs.rests->note("loft", 40);
  const HTTPResponse response = request("POST", "/handoff", body);
  EXPECT_EQ(response.status, 429);
  EXPECT_EQ(errorOf(response), "cooling");
  EXPECT_NE(response.body.find("for 40 s more"), string::npos) << response.body;
  clock.advance(41);
  EXPECT_EQ(request("POST", "/handoff", body).status, 200);
  EXPECT_TRUE(devices.shown.empty());
}

TEST_F(HandoffDoorTest, LeavesTheNamesToTheMachineWhoseVaultHasThem) {
  Peers(peers).add({"loft", "id", "https://loft.example", 1});
  const string body =
      R"({"from":{"agentKey":{"agent":"Ann","items":["theirs"],"mac":"loft"}},"to":)" + at("imap") + "}";
  fromPeer = {.status = 400, .body = R"({"error":"unknown_item","note":"the vault keeps no item called theirs"})"};
  const HTTPResponse unknown = answered("/handoff", body, true);
  EXPECT_EQ(errorOf(unknown), "unknown_item");
  EXPECT_NE(unknown.body.find("loft did not give the key: unknown_item: the vault keeps no item called theirs"),
            string::npos)
      << unknown.body;
  fromPeer = {.body = R"({"ok":true,"key_id":"k1","pair":"p"})"};
  shelf.broken = true;
  const HTTPResponse full = answered("/handoff", body, true);
  EXPECT_EQ(errorOf(full), "write_failed");
  EXPECT_NE(full.body.find("the disk is full; loft keeps the new key k1 in its list"), string::npos) << full.body;
  shelf.broken = false;
  EXPECT_EQ(answered("/handoff", body, true).status, 200);
}

TEST_F(HandoffDoorTest, MovesWhatThePersonApproves) {
  EXPECT_EQ(answered("/handoff", move, false).status, 403);
  EXPECT_EQ(kept("imap"), "");
  const HTTPResponse moved = answered("/handoff", move, true);
  EXPECT_EQ(moved.status, 200) << moved.body;
  EXPECT_EQ(moved.body.find("vault-secret"), string::npos);
  EXPECT_EQ(kept("imap"), "vault-secret");
  EXPECT_EQ(errorOf(request("POST", "/handoff", move)), "exists") << "the answer was given once";

  const HTTPResponse back =
      answered("/handoff", R"({"from":)" + at("imap") + R"(,"to":{"vault":"imap","collection":" Work "}})", true);
  EXPECT_EQ(back.body, R"({"moved":{"collection":"Work","vault":"imap"},"ok":true,"source_removed":true})");
  EXPECT_EQ(shelf.vault["imap"], "vault-secret");
  EXPECT_FALSE(shelf.keychain.contains(Address{"imap", "ann", group}.text()));

  const HTTPResponse agent =
      answered("/handoff",
               R"({"from":{"agentKey":{"agent":"Ann","items":["mail"],"mac":"studio"}},"to":)" + at("ann") + "}", true);
  const JSON body = JSON::parse(agent.body);
  EXPECT_EQ(body.textAt("mcp_url"), "https://mac.example") << agent.body;
  EXPECT_EQ(body.textAt("mac"), "studio");
  EXPECT_EQ(keys.holder(kept("ann"))->reach.items, std::vector<string>{"mail"});
  using Outcome = HandoffDone::Outcome;
  EXPECT_EQ(shelf.done(), (std::vector{Outcome::declined, Outcome::moved, Outcome::moved, Outcome::moved}));
}

/// What went wrong after the person's yes leaves everything as it was.
TEST_F(HandoffDoorTest, TakesBackWhatFailed) {
  const string agent = R"({"from":{"agentKey":{"agent":"Ann"}},"to":)" + at("ann") + "}";
  const string toVault = R"({"from":)" + at("imap") + R"(,"to":{"vault":"new"}})";
  const string imap = Address{"imap", "ann", group}.text();
  struct Case {
    string body;
    std::function<void()> meanwhile;
    string error;
  };
  for (const Case& c :
       std::initializer_list<Case>{{agent, [&] { shelf.broken = true; }, "write_failed"},
                                   {agent,
                                    [&] {
                                      shelf.keychain[Address{"ann", "ann", group}.text()] = "theirs";
                                    },
                                    "exists"},
                                   {toVault, [&] { shelf.keychain.erase(imap); }, "unknown_item"},
                                   {toVault, [&] { shelf.keychain[imap] = "no text \xff"; }, "write_failed"},
                                   {toVault, [&] { shelf.vault["new"] = "theirs"; }, "exists"},
                                   {toVault, [&] { handoffStore.set({}); }, "key_cut"}}) {
    shelf.keychain = {{imap, "keychain-secret"}};
    shelf.broken = false;
    shelf.vault.erase("new");
    std::vector<HandoffKey> all = handoffStore.load();
    const int64_t last = devices.last().id;
    auto response = std::async(std::launch::async, [&] { return request("POST", "/handoff", c.body); });
    ASSERT_TRUE(eventually([&] { return devices.last().id != last; })) << c.body;
    c.meanwhile();
    const auto keychain = shelf.keychain, vault = shelf.vault;
    signIn.answer(devices.last().id, true, "phone");
    EXPECT_EQ(errorOf(response.get()), c.error) << c.body;
    EXPECT_EQ(shelf.keychain, keychain) << c.body;
    EXPECT_EQ(shelf.vault, vault) << c.body;
    EXPECT_TRUE(keys.all().empty());
    handoffStore.set(all);
  }
  // Its program wrote something new there while the old value went into the vault.
  shelf.keychain = {{imap, "old"}};
  shelf.vault.erase("new");
  shelf.beforeWrite = [&] { shelf.keychain[imap] = "newer"; };
  const HTTPResponse moved = answered("/handoff", toVault, true);
  EXPECT_NE(moved.body.find(R"("source_removed":false)"), string::npos) << moved.body;
  EXPECT_EQ(shelf.vault["new"], "old");
  EXPECT_EQ(kept("imap"), "newer");
}

TEST_F(HandoffDoorTest, HoldsAnAskForWhoComesBack) {
  const HTTPResponse opened = request("POST", "/handoff", held);
  EXPECT_EQ(opened.status, 202);
  const string id = *JSON::parse(opened.body).textAt("ask"), path = "/handoff/" + id;
  EXPECT_EQ(JSON::parse(request("POST", "/handoff", held).body).textAt("ask"), id) << "one card for both";
  EXPECT_EQ(devices.shown.size(), 1u);
  EXPECT_EQ(request("GET", path, "", newKey("Other")).status, 404);

  auto waiting = std::async(std::launch::async, [&] { return request("GET", path + "?wait=600"); });
  const double began = clock.now();
  EXPECT_EQ(JSON::parse(passing(waiting).body).textAt("state"), "asked");
  EXPECT_GE(clock.now(), began + policy.handoffWaitMax);
  waiting = std::async(std::launch::async, [&] { return request("GET", path + "?wait=30"); });
  signIn.answer(devices.last().id, true, "phone");
  EXPECT_EQ(JSON::parse(waiting.get().body).textAt("state"), "moved");
  EXPECT_EQ((*JSON::parse(request("GET", path).body)["result"]).textAt("error"), std::nullopt) << "as often as asked";
  clock.advance(policy.handoffAskKeep + 1);
  EXPECT_EQ(request("GET", path).status, 404);
}

/// The asker left before the person answered, and asks again.
TEST_F(HandoffDoorTest, KeepsAnAnswerForItsAsker) {
  shelf.keychain[Address{"imap", "ann", group}.text()] = "keychain-secret";
  const string body = R"({"from":)" + at("imap") + R"(,"to":{"vault":"new"}})";
  Base::Task call("call", [&] { request("POST", "/handoff", body); });
  ASSERT_TRUE(eventually([&] { return devices.last().id == 1; }));
  call.stop();
  call.join();
  signIn.answer(1, true, "phone");
  EXPECT_TRUE(eventually([&] { return handoffs.moving->running() == 0; }));
  names.reset();
  EXPECT_NE(request("POST", "/handoff", body).body.find(R"("source_removed":true)"), string::npos);
  EXPECT_EQ(errorOf(request("POST", "/handoff", body)), "vault_unreadable") << "once";
}

TEST_F(HandoffDoorTest, AsksNoMoreOnceItsKeyIsGone) {
  request("POST", "/handoff", held);
  const int64_t card = devices.last().id;
  Handoff::endLapsed(handoffs);
  EXPECT_FALSE(devices.dropped(card));
  for (const HandoffKey& each : handoffKeys.all()) handoffKeys.cut(each.id);
  Handoff::endLapsed(handoffs);
  EXPECT_TRUE(devices.dropped(card));
}

TEST_F(HandoffDoorTest, MovesNothingThatWasTakenBack) {
  const string path = "/handoff/" + *JSON::parse(request("POST", "/handoff", held).body).textAt("ask");
  const int64_t card = devices.last().id;
  EXPECT_EQ(JSON::parse(request("DELETE", path).body).textAt("state"), "withdrawn");
  EXPECT_TRUE(devices.dropped(card));
  EXPECT_FALSE(signIn.answer(card, true, "phone"));
  EXPECT_TRUE(eventually([&] { return handoffs.moving->running() == 0; }));
  EXPECT_EQ(shelf.done(), std::vector{HandoffDone::Outcome::timedOut});

  // The person's yes comes a moment after the asker thought again.
  const string late = *JSON::parse(request("POST", "/handoff", held).body).textAt("ask");
  const int64_t open = devices.last().id;
  EXPECT_TRUE(handoffs.asks->withdraw(late));
  EXPECT_TRUE(signIn.answer(open, true, "phone"));
  EXPECT_TRUE(eventually([&] { return handoffs.moving->running() == 0; }));
  EXPECT_EQ(JSON::parse(request("GET", "/handoff/" + late).body).textAt("state"), "withdrawn");
  EXPECT_EQ(kept("imap"), "");

  // The secret is on its way when the asker thinks again.
  Base::Answer<bool> writing, goOn;
  shelf.beforeWrite = [&] {
    writing.settle(true);
    goOn.wait();
  };
  auto moved = std::async(std::launch::async, [&] { return request("POST", "/handoff", move); });
  ASSERT_TRUE(eventually([&] { return devices.last().id != open; }));
  signIn.answer(devices.last().id, true, "phone");
  writing.wait();
  const string next = "/handoff/" + *JSON::parse(request("POST", "/handoff", held).body).textAt("ask");
  auto taken = std::async(std::launch::async, [&] { return request("DELETE", next); });
  goOn.settle(true);
  EXPECT_EQ(JSON::parse(taken.get().body).textAt("state"), "moved");
  EXPECT_EQ(moved.get().status, 200);
}

/// Without the approval queue nobody can answer a card that the devices have dropped.
TEST_F(HandoffDoorTest, AsksAgainWhenNobodyAnswered) {
  const HTTPResponse late = answered("/handoff", move, {});
  EXPECT_EQ(late.status, 408);
  EXPECT_EQ(JSON::parse(late.body).textAt("state"), "asked");
  const int64_t card = devices.last().id;
  clock.advance(policy.handoffCardLife);
  ASSERT_TRUE(eventually([&] { return devices.dropped(card); }));
  EXPECT_TRUE(eventually([&] { return !shelf.done().empty(); }));
  EXPECT_EQ(answered("/handoff", move, true).status, 200);
  EXPECT_NE(devices.last().id, card);
}

TEST_F(HandoffDoorTest, TellsHowLongAnAskCanBeAnswered) {
  const auto held = [&](int item) {
    return R"({"from":{"vault":"mail"},"hold":true,"to":)" + at("a" + std::to_string(item)) + "}";
  };
  const JSON first = JSON::parse(request("POST", "/handoff", held(0)).body);
  EXPECT_EQ(first.wholeAt("expires_in"), int64_t(policy.handoffCardLife)) << "there is no queue where it would go on";
  for (size_t i = 1; i < CardDesk::mostOfOne; i++) {
    EXPECT_EQ(request("POST", "/handoff", held(int(i))).status, 202);
  }
  EXPECT_EQ(errorOf(request("POST", "/handoff", held(99))), "too_many");
  EXPECT_EQ(request("POST", "/handoff", held(99), newKey("Other")).status, 202);
  EXPECT_EQ(request("POST", "/handoff", held(0)).status, 202) << "that one is open already";
}

/// A login belongs to a site; a mail program may have it all the same.
TEST_F(HandoffDoorTest, WarnsOfPlacesThatAValueLeaves) {
  shelf.keptFor = {"mail.example"};
  auto response = std::async(std::launch::async, [&] { return request("POST", "/handoff", move); });
  ASSERT_TRUE(eventually([&] { return devices.last().id != 0; }));
  EXPECT_EQ(std::get<Handoff::Card::Move>(devices.last().handoff->value).keptFor, shelf.keptFor);
  signIn.answer(devices.last().id, true, "phone");
  EXPECT_EQ(response.get().status, 200);
  EXPECT_EQ(kept("imap"), "vault-secret");
}

TEST_F(HandoffDoorTest, GivesKeysToPrograms) {
  handoffStore.set({});
  const string wanted = R"({"label":" Mailer ","groups":["ABCDE12345.web","ABCDE12345.mail"],"to":)" + at("key") + "}";
  for (const string& body : {string("{}"), R"({"label":"a","groups":[],"to":)" + at("key") + "}",
                             R"({"label":"a","groups":["ABCDE12345.web"],"to":)" + at("key") + "}"}) {
    EXPECT_EQ(errorOf(request("POST", "/handoff-keys", body, "token")), "bad_request") << body;
  }
  EXPECT_EQ(request("POST", "/handoff-keys", wanted, "dead").status, 401);
  EXPECT_EQ(errorOf(request("POST", "/handoff-keys",
                            R"({"label":"a","groups":["ABCDE12345.other"],"to":)" + at("k", "ABCDE12345.other") + "}",
                            "token")),
            "forbidden");
  EXPECT_TRUE(devices.shown.empty());
  EXPECT_EQ(answered("/handoff-keys", wanted, false, "token").status, 403);
  handoffStore.broken = true;
  EXPECT_EQ(errorOf(answered("/handoff-keys", wanted, true, "token")), "write_failed");
  EXPECT_TRUE(shelf.keychain.empty()) << "no dead key is written";
  handoffStore.broken = false;

  // Sent twice at once.
  const int64_t last = devices.last().id;
  auto first = std::async(std::launch::async, [&] { return request("POST", "/handoff-keys", wanted, "token"); });
  ASSERT_TRUE(eventually([&] { return devices.last().id != last; }));
  EXPECT_EQ(errorOf(request("POST", "/handoff-keys", wanted, "token")), "asked");
  desk.answer(devices.last().id, 1, {}, "phone", "phone-key");
  EXPECT_EQ(first.get().status, 200);
  const string given = kept("key");
  EXPECT_EQ(handoffKeys.holder(given)->groups, (std::vector<string>{"ABCDE12345.mail", "ABCDE12345.web"}));
  ASSERT_EQ(handoffStore.load().size(), 1u);
  EXPECT_EQ(handoffStore.load()[0].approvedBy, "phone-key");

  EXPECT_EQ(errorOf(request("POST", "/handoff-keys", wanted, "token")), "key_exists");
  EXPECT_EQ(errorOf(request("POST", "/handoff-keys", wanted, given)), "exists");
  EXPECT_EQ(errorOf(request("POST", "/handoff-keys",
                            R"({"label":"b","groups":["ABCDE12345.x"],"to":)" + at("k", "ABCDE12345.x") + "}", given)),
            "group_not_allowed");
  shelf.beforeWrite = [&] { shelf.keychain[Address{"b", "ann", group}.text()] = "theirs"; };
  EXPECT_EQ(errorOf(answered("/handoff-keys", R"({"label":"b","groups":["ABCDE12345.mail"],"to":)" + at("b") + "}",
                             true, given)),
            "exists");
  EXPECT_EQ(handoffStore.load().size(), 1u) << "no key is left that was not written";
}

/// The host was killed after it had made a key, or after it had written one.
TEST_F(HandoffDoorTest, CutsKeysThatNobodyHas) {
  const string wanted = R"({"label":"b","groups":["ABCDE12345.mail"],"to":)" + at("b") + "}";
  unwritten.set({{handoffStore.load().at(0).id, {"b", "ann", group}}});
  EXPECT_EQ(answered("/handoff-keys", wanted, true, "token").status, 200);
  ASSERT_EQ(handoffStore.load().size(), 1u);
  EXPECT_EQ(handoffKeys.holder(kept("b"))->label, "b");
  EXPECT_TRUE(unwritten.load().empty());

  Handoffs next(handoffs.services);
  ToolDoor other(server);
  other.openTo("token");
  addHandoffs(other, next);
  unwritten.set({{handoffStore.load().at(0).id, {"b", "ann", group}}});
  const HTTPResponse response = other.respond({"POST", "/handoff-keys", {{"authorization", "Bearer token"}}, wanted});
  EXPECT_EQ(errorOf(response), "key_exists");
  EXPECT_EQ(handoffStore.load().size(), 1u);
}

}  // namespace
}  // namespace PlimMCP
