#include <future>

#include "PlimCore/Filter/RuleFilter.h"

#include "PlimMCP/SignIn/KeyRequest.h"
#include "PlimMCP/SignIn/Remote.h"

namespace PlimMCP {
namespace {

using PlimCore::CardAsk;
using End = std::optional<bool>;

/// A queue whose answer the test gives.
struct Queue : ApprovalQueue {
  std::atomic<QueuedVerdict> now = QueuedVerdict::waiting;
  Base::Answer<bool> takes;  ///< whether it accepts the ask; it thinks about that until the test says so
  Base::Answer<std::string> withdrawn;

  std::optional<QueuedPost> post(const QueuedAsk&, const std::optional<PlimCore::AgentSession>&, bool) override {
    if (!takes.wait().value_or(false)) return std::nullopt;
    return QueuedPost::asked(QueuedTicket::network("c", 1));
  }
  QueuedVerdict verdict(const QueuedTicket&) override { return now; }
  void withdraw(const QueuedTicket&, const std::string& note, bool returned) override {
    withdrawn.settle(note + (returned ? " returned" : ""));
  }
};

class KeyAsksTest : public RemoteDoor {
 protected:
  SignIn::Services withQueue() {
    SignIn::Services all = services();
    all.mirror = &mirror;
    return all;
  }
  /// An ask that nobody waits for; `handoff` ones go to the queue as well.
  SignIn::Held hold(const std::string& asker, double life, std::optional<double> deviceLife = {},
                    bool handoff = false) {
    SignInCard card{.asker = asker, .session = PlimCore::AgentSession{"c", "p"}};
    if (handoff) card.handoff = Handoff::Card{Handoff::Card::Key{{"group"}, {"s", "a", "group"}}};
    return signIn.hold(card, {CardAsk::AgentKey{asker}},
                       {.life = life, .deviceLife = deviceLife, .ended = [this, asker](End approved, const auto&) {
                          std::lock_guard hold(lock);
                          ends.emplace_back(asker, approved);
                        }});
  }
  bool ended(const std::string& asker, End approved) {
    return eventually([&] {
      std::lock_guard hold(lock);
      return std::ranges::count(ends, std::pair(asker, approved)) == 1;
    });
  }

  std::shared_ptr<PlimCore::RuleFilter> filter = PlimCore::RuleFilter::standard(policy);
  Queue queue;
  CardMirror mirror{queue, *filter, policy, clock, [](const std::string&) {}};
  std::mutex lock;
  std::vector<std::pair<std::string, End>> ends;  // guarded by lock
  SignIn signIn{withQueue()};
};

TEST_F(KeyAsksTest, ShowsOneCardAfterTheOther) {
  queue.takes.settle(true);
  const int64_t first = hold("first", 100, 10, true).id;
  const int64_t second = hold("second", 50).id;
  const int64_t third = hold("third", 500).id;
  EXPECT_EQ(devices.last().id, first);
  EXPECT_EQ(devices.last().life, 10);
  clock.advance(10);
  EXPECT_TRUE(eventually([&] { return devices.last().id == second; }));
  EXPECT_TRUE(devices.dropped(first));
  EXPECT_EQ(devices.last().life, 40);
  EXPECT_TRUE(signIn.withdraw(third));  // before any device had it
  EXPECT_FALSE(signIn.withdraw(third));
  EXPECT_EQ(signIn.reaches().reach(third), CardReaches::Reach());
  EXPECT_FALSE(devices.dropped(third));
  EXPECT_TRUE(ended("third", {}));
  clock.advance(40);
  EXPECT_TRUE(ended("second", {}));
  EXPECT_TRUE(signIn.answer(first, true, "phone"));  // no device shows it, but the queue does
  EXPECT_FALSE(signIn.answer(first, true, "phone"));
  EXPECT_TRUE(ended("first", true));
}

/// An asker can only ask anew once the old card has ended.
TEST_F(KeyAsksTest, EndsACardThatNobodyCanAnswer) {
  hold("plain", 1000, 10);
  clock.advance(10);
  EXPECT_TRUE(ended("plain", {}));
  queue.takes.settle(true);
  const int64_t queued = hold("queued", 1000, 10, true).id;
  clock.advance(10);
  EXPECT_TRUE(eventually([&] { return devices.dropped(queued); }));
  queue.now = QueuedVerdict::over;
  EXPECT_TRUE(eventually([&] {
    clock.advance(1);
    std::lock_guard hold(lock);
    return ends.size() == 2;
  }));
  EXPECT_LT(clock.now(), 1900) << "long before its life is over";
}

TEST_F(KeyAsksTest, TakesTheAnswerOfTheQueue) {
  queue.takes.settle(true);
  SignIn::Held held = hold("a", 1000, {}, true);
  EXPECT_TRUE(held.queued);
  queue.now = QueuedVerdict::yes;
  clock.advance(policy.agentQueuePoll);
  EXPECT_TRUE(eventually([&] {
    clock.advance(policy.agentQueuePoll);
    return devices.dropped(held.id);
  }));
  EXPECT_TRUE(ended("a", true));
  EXPECT_EQ(cards.all().at(0).device, SignIn::queueName);
  EXPECT_FALSE(queue.withdrawn.settled());
}

/// The person is faster than the network.
TEST_F(KeyAsksTest, WithdrawsWhatTheQueueTookTooLate) {
  std::future<SignIn::Held> held = std::async(std::launch::async, [&] { return hold("a", 1000, {}, true); });
  ASSERT_TRUE(eventually([&] { return devices.last().id == 1; }));
  EXPECT_TRUE(signIn.answer(1, false, "phone"));
  queue.takes.settle(true);
  EXPECT_TRUE(held.get().queued);
  EXPECT_EQ(queue.withdrawn.wait(), "here:reject returned");
}

/// Also what waits for its turn or the person: each step asks again whether its agent is still let in.
TEST_F(KeyAsksTest, ACutKeyEndsWhatItsAgentHasBegun) {
  addAgentKeys(door, keys);
  const KeyBook::Material cut = keys.issue("Ann", {}).value(), other = keys.issue("Ben", {}).value();
  auto comesIn = [&](const KeyBook::Material& key) {
    return std::get<Caller>(door.callerOf({"POST", "/mcp", {{"authorization", "Bearer " + key.value}}, ""}))
        .actor(PlimCore::AgentDoor::remote);
  };
  const PlimCore::Actor ann = comesIn(cut), ben = comesIn(other);
  EXPECT_TRUE(ann.holds());
  keys.cut(cut.record.id);
  EXPECT_FALSE(ann.holds());
  EXPECT_TRUE(ben.holds());
}

TEST_F(KeyAsksTest, GivesAgentsTheirKeys) {
  addAgentKeys(door, keys);
  door.openTo("token");
  addKeyRequests(door, signIn, [] { return VaultNames{{"Work"}, {"bank"}}; });
  auto request = [&](const std::string& body, const std::string& token = "token") {
    return ask("POST", "/agent-keys", body, {{"authorization", "Bearer " + token}});
  };
  struct Case {
    std::string body, error;
  };
  for (const Case& c : std::initializer_list<Case>{{"", "bad_request"},
                                                   {R"({"agent":" \t"})", "bad_request"},
                                                   {R"({"agent":"a","names":1})", "bad_request"},
                                                   {R"({"agent":"a","items":["a/b{"]})", "bad_request"},
                                                   {R"({"agent":"a","collections":["Work"," Work "]})", "bad_request"},
                                                   {R"({"agent":"a","collections":["Home"]})", "unknown_collection"},
                                                   {R"({"agent":"a","items":["mail"]})", "unknown_item"}}) {
    HTTPResponse response = request(c.body);
    EXPECT_EQ(response.status, 400);
    EXPECT_NE(response.body.find("\"" + c.error + "\""), std::string::npos) << response.body;
  }
  const std::string good = R"({"agent":" Ann ","collections":["Work"],"names":true})";
  EXPECT_EQ(request(good, "wrong").status, 401);
  EXPECT_TRUE(devices.shown.empty());

  auto asked = [&](int64_t id, const std::function<void()>& answer) {
    std::future<HTTPResponse> response = std::async(std::launch::async, [&] { return request(good); });
    EXPECT_TRUE(eventually([&] { return devices.last().id == id; }));
    answer();
    return response.get();
  };
  EXPECT_EQ(asked(1, [&] { signIn.answer(1, false, {}); }).status, 403);
  EXPECT_EQ(asked(2, [&] { clock.advance(policy.mcpSignInAskLife); }).status, 408);
  HTTPResponse given = asked(3, [&] { desk.answer(3, 1, {}, "phone", "phone-key"); });
  EXPECT_EQ(given.status, 200);
  EXPECT_EQ(keyStore.load().at(0).approvedBy, "phone-key");
  const JSON key = JSON::parse(given.body);
  EXPECT_EQ(keys.holder(*key["key"]->string())->reach, (AgentKeys::Reach{{"Work"}, {}, true}));
  EXPECT_EQ(ask("POST", "/mcp", "{}", {{"authorization", "Bearer " + *key["key"]->string()}}).status, 202);
  keyStore.broken = true;
  EXPECT_EQ(asked(4, [&] { signIn.answer(4, true, {}); }).status, 500);
}

/// Nobody would get the key any more.
TEST_F(KeyAsksTest, WithdrawsTheCardOfACallerWhoHasGone) {
  Base::Task call("call", [&] { signIn.askKey("Ann", {}); });
  ASSERT_TRUE(eventually([&] { return devices.last().id == 1; }));
  call.stop();
  call.join();
  EXPECT_TRUE(devices.dropped(1));
  EXPECT_FALSE(signIn.answer(1, true, "phone"));
  EXPECT_TRUE(keyStore.load().empty());
}

}  // namespace
}  // namespace PlimMCP
