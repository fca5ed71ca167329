#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "Base/Text/Coding.h"
#include "Fakes/FakeClock.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Pairing/PairClient.h"
#include "PlimMCP/Pairing/PairWindow.h"

namespace PlimMCP {
namespace {

/// Any function of the bytes does here.
std::string digest(const std::string& bytes) {
  std::string digest;
  uint64_t state = 14695981039346656037u;
  for (size_t i = 0; i < 32; i++) {
    for (char byte : bytes) state = (state ^ static_cast<unsigned char>(byte)) * 1099511628211u;
    digest += static_cast<char>(state >> 40);
  }
  return digest;
}

class Window : public testing::Test {
 protected:
  std::string admit() {
    auto admitted = window.admit();
    if (auto* refusal = std::get_if<PairWindow::Refusal>(&admitted)) return std::string(Base::textOf(*refusal));
    ticket = std::get<PairWindow::Ticket>(admitted);
    return "admitted";
  }

  FakeClock clock{5000};
  PlimCore::Policy policy;
  PairWindow window{policy, clock, clock};
  PairWindow::Ticket ticket;
};

TEST_F(Window, OpensForATime) {
  EXPECT_EQ(admit(), "not_open");
  EXPECT_EQ(window.issueChallenge("a"), std::nullopt);
  window.open();
  clock.advance(599);
  EXPECT_TRUE(window.isOpen());
  clock.advance(1);
  EXPECT_FALSE(window.isOpen());
  window.open();
  window.wrongNumber();
  EXPECT_TRUE(window.isOpen());
  window.wrongNumber();
  EXPECT_FALSE(window.isOpen());
}

TEST_F(Window, HoldsOneChallengeForOneUse) {
  window.open();
  window.issueChallenge("a");
  window.issueChallenge("b");
  EXPECT_FALSE(window.takeChallenge("a"));
  EXPECT_FALSE(window.takeChallenge("b"));
  window.issueChallenge("c");
  EXPECT_TRUE(window.takeChallenge("c"));
  EXPECT_FALSE(window.takeChallenge("c"));
  window.issueChallenge("d");
  clock.advance(120);
  EXPECT_FALSE(window.takeChallenge("d"));
}

TEST_F(Window, LetsFewCardsOut) {
  window.open();
  EXPECT_EQ(admit(), "admitted");
  EXPECT_EQ(admit(), "busy");
  PairWindow::Ticket first = ticket;
  window.end(first);
  clock.advance(59);
  EXPECT_EQ(admit(), "cooling");
  window.end(first);  // ended already: the pause does not begin again
  clock.advance(1);
  for (int card = 2; card <= 6; card++) {
    EXPECT_EQ(admit(), "admitted") << card;
    window.end(ticket);
    clock.advance(60);
  }
  EXPECT_EQ(admit(), "cooling");
  clock.set(5000 + 3600);
  window.open();
  EXPECT_EQ(admit(), "admitted");
}

TEST(PairNumber, StandsAmongOthers) {
  std::set<size_t> places;
  for (int i = 0; i < 50; i++) {
    std::string number = PairNumber::make("key", std::to_string(i), digest);
    EXPECT_EQ(number.size(), 6u);
    auto choices = PairNumber::choices(number, std::to_string(i), digest);
    EXPECT_EQ(std::set<std::string>(choices.begin(), choices.end()).size(), 4u);
    places.insert(static_cast<size_t>(std::find(choices.begin(), choices.end(), number) - choices.begin()));
  }
  EXPECT_EQ(places, (std::set<size_t>{0, 1, 2, 3}));
  EXPECT_TRUE(PairNumber::matches("123 4-56", "123456"));
  EXPECT_FALSE(PairNumber::matches("123456", "123 456"));
  EXPECT_FALSE(PairNumber::matches("12345", "123456"));
}

template <class Machine>
class FakeStore : public MachineStore<Machine> {
 public:
  std::vector<Machine> load() override { return list; }
  bool change(const std::function<void(std::vector<Machine>&)>& change) override {
    if (isFull) return false;
    change(list);
    return true;
  }
  std::vector<Machine> list;
  bool isFull = false;
};

std::string outcome(const std::variant<Pair, PairRefusal>& added) {
  auto* pair = std::get_if<Pair>(&added);
  return pair ? pair->name + " " + pair->hostKey : std::string(Base::textOf(std::get<PairRefusal>(added)));
}

TEST(Pairs, AreKnownByIDAndName) {
  FakeStore<Pair> store;
  Pairs pairs(store);
  EXPECT_EQ(outcome(pairs.add({"1", "studio", "k", 1})), "studio k");
  EXPECT_EQ(outcome(pairs.add({"1", "studio", "newer", 2})), "studio k");
  EXPECT_EQ(outcome(pairs.add({"1", "other", "k", 1})), "paired");
  EXPECT_EQ(outcome(pairs.add({"2", "studio", "k", 1})), "name_taken");
  for (const char* name : {"", "2mac", "-mac", "Mac", "my mac", "maç", "abcdefghijklmnopqrstuvwxyz1"}) {
    EXPECT_EQ(outcome(pairs.add({"3", name, "k", 1})), "bad_name") << name;
  }
  EXPECT_TRUE(Pairs::isName("abcdefghijklmnopqrstuvwxyz"));
  EXPECT_EQ(Pairs::id("", digest).size(), 16u);
}

TEST(Pairs, NeverClaimWhatIsNotStored) {
  FakeStore<Pair> store;
  Pairs pairs(store);
  store.isFull = true;
  EXPECT_EQ(outcome(pairs.add({"1", "studio", "k", 1})), "not_kept");
  store.isFull = false;
  pairs.add({"1", "studio", "k", 1});

  std::vector<std::string> revoked;
  bool keysStay = true;
  auto revoke = [&](const std::string& pair) -> std::optional<int64_t> {
    if (keysStay) return std::nullopt;
    revoked.push_back(pair);
    return 2;
  };
  EXPECT_EQ(pairs.cut("9", revoke), std::nullopt);
  EXPECT_EQ(pairs.cut("1", revoke), std::nullopt);
  EXPECT_TRUE(pairs.withID("1"));  // so that it can be cut again
  keysStay = false;
  EXPECT_EQ(pairs.cut("1", revoke), 2);
  EXPECT_EQ(revoked, std::vector<std::string>{"1"});
  EXPECT_TRUE(pairs.all().empty());
}

TEST(Peers, AreReadFromWhatThePersonTypes) {
  const std::string id = "0123456789abcdef0123456789abcdef";
  auto entry = [](const std::string& text) -> std::string {
    auto read = Peers::entry(text, 1);
    auto* peer = std::get_if<Peer>(&read);
    return peer ? peer->name + " " + peer->id + " " + peer->door : std::string(Base::textOf(std::get<1>(read)));
  };
  EXPECT_EQ(entry(" studio\thttps://m-" + id + ".a-b.com// "), "studio 0123456789abcdef https://m-" + id + ".a-b.com");
  EXPECT_EQ(entry("studio"), "shape");
  EXPECT_EQ(entry("my studio https://m-" + id + ".a.com"), "shape");
  for (const std::string& door :
       {"http://m-" + id + ".a.com", "https://m-" + id + "0.a.com", "https://m-" + id.substr(1) + ".a.com",
        "https://m-A" + id.substr(1) + ".a.com", "https://m-" + id + "..com", "https://m-" + id,
        "https://m-" + id + ".a.com:1", "https://m-" + id + ".a.com/x", "https://m-" + id + ".a_b"}) {
    EXPECT_EQ(entry("studio " + door), "door") << door;
  }
  FakeStore<Peer> store;
  Peers peers(store);
  peers.add({"studio", "1", "door", 1});
  EXPECT_FALSE(peers.forget("other"));
  EXPECT_TRUE(peers.forget("studio"));
}

/// A peer's door that gives these answers, one after the other.
class PeerDoor {
 public:
  explicit PeerDoor(std::vector<HTTPResponse> answers) : answers_(std::move(answers)) {}

  std::string ask(bool signs = true) {
    PairClient client{.hostKey = "key",
                      .sha256 = digest,
                      .sign = [&](const std::string& message) -> std::optional<std::string> {
                        signed_ = message;
                        return signs ? std::optional<std::string>("signature") : std::nullopt;
                      },
                      .send = [&](const HTTPRequest& request) -> std::optional<HTTPResponse> {
                        requests.push_back(request);
                        if (requests.size() > answers_.size()) return std::nullopt;
                        return answers_[requests.size() - 1];
                      }};
    auto outcome = client.ask({"studio", "Claude", {{"b", "a"}, {}, true}, "hash"},
                              [&](const std::string& number) { numbers.push_back(number); });
    auto* done = std::get_if<PairClient::Done>(&outcome);
    return done ? done->keyID + " " + done->pair + " " + done->mcpURL.value_or("-") + (done->already ? " already" : "")
                : std::get<PairClient::Failure>(outcome).code;
  }

  std::vector<HTTPRequest> requests;
  std::vector<std::string> numbers;
  std::string signed_;

 private:
  std::vector<HTTPResponse> answers_;
};

TEST(PairClient, GetsAKeyFromAPeer) {
  const HTTPResponse challenge{.body = R"({"challenge":"c"})"};
  PeerDoor door({challenge,
                 {.status = 400, .body = R"({"error":"bad_challenge"})"},
                 challenge,
                 {.body = R"({"ok":true,"key_id":"k","pair":"p","mcp_url":5})"}});
  EXPECT_EQ(door.ask(), "k p -");
  EXPECT_EQ(door.numbers, std::vector<std::string>(2, PairNumber::make("key", "c", digest)));
  EXPECT_EQ(door.signed_, "plim-pair-v1\nc\nstudio\nClaude\nhash\na,b\n\n1");
  EXPECT_EQ(door.requests.back().body,
            R"({"agent":"Claude","challenge":"c","host_key":"a2V5","key_sha256":"hash","name":"studio",)"
            R"("reach":{"collections":["b","a"],"items":[],"names":true},"signature":"c2lnbmF0dXJl"})");
  const PlimCore::Policy policy;
  EXPECT_EQ(PairClient::wait(door.requests[0], policy), 30);
  EXPECT_EQ(PairClient::wait(door.requests[1], policy), 330);
}

TEST(PairClient, TellsWhyThereIsNoKey) {
  const HTTPResponse challenge{.body = R"({"challenge":"c"})"};
  const HTTPResponse late{.status = 400, .body = R"({"error":"bad_challenge"})"};
  const std::pair<std::vector<HTTPResponse>, const char*> doors[] = {
      {{}, "unreachable"},
      {{challenge}, "unreachable"},
      {{{.body = "{}"}}, "bad_reply"},
      {{{.status = 403, .body = R"({"error":"not_open"})"}}, "not_open"},
      {{challenge, {.body = R"({"ok":true,"key_id":"k"})"}}, "bad_reply"},
      {{challenge, {.status = 403, .body = "nope"}}, "bad_reply"},
      {{challenge, late, challenge, late}, "bad_challenge"},
  };
  for (const auto& [answers, code] : doors) EXPECT_EQ(PeerDoor(answers).ask(), code);
  PeerDoor door({challenge});
  EXPECT_EQ(door.ask(false), "unsigned");
  EXPECT_TRUE(door.numbers.empty());
  EXPECT_EQ(PeerLink::status("busy"), 429);
  EXPECT_EQ(PeerLink::status("unsigned"), 400);
}

}  // namespace
}  // namespace PlimMCP
