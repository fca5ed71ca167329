#include "PlimMCP/Approval/ApprovalWire.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "Base/Files/Files.h"
#include "Fakes/FakeClock.h"
#include "Fakes/PlainFilter.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimMCP/Approval/ApprovalObservation.h"
#include "PlimMCP/Approval/CardMirror.h"
#include "PlimMCP/Approval/CardReaches.h"
#include "PlimMCP/Approval/SignInCard.h"

namespace PlimMCP {
namespace {

namespace Wire = ApprovalWire;
using Wire::Reply;
using Wire::Then;

TEST(ApprovalWire, WritesAsksAndWithdrawals) {
  Wire::Letter letter{.ask = {"what", "change/d", "why", 5}, .to = "9", .until = "2026-01-01T00:00:00Z", .id = "i"};
  EXPECT_EQ(Wire::postBody(letter),
            R"({"change":"change/d","id":"i","to":"9","until":"2026-01-01T00:00:00Z","what":"what","why":"why"})");
  letter.session = {"c", "p"};
  letter.number = "1";
  letter.reuse = true;
  EXPECT_EQ(Wire::postBody(letter),
            R"({"change":"change/d","for":{"conv":"c","phone":"p"},"id":"i","number":"1","reuse":true,"to":"9",)"
            R"("until":"2026-01-01T00:00:00Z","what":"what","why":"why"})");
  EXPECT_EQ(Wire::withdrawBody(std::string(250, 'n'), false), R"({"note":")" + std::string(200, 'n') + R"("})");
  EXPECT_EQ(Wire::withdrawBody("n", true), R"({"note":"n","returned":true})");
}

/// What was made of the reply, or the failure.
std::string outcome(const Wire::Posted& posted) {
  if (!posted.post) return posted.failure;
  return posted.post->ticket ? posted.post->ticket->name() : "reused";
}

TEST(ApprovalWire, ReadsRepliesToAsks) {
  const std::pair<Reply, const char*> replies[] = {
      {{200, R"({"conv":"c7","seq":12})"}, "c7/12"},
      {{200, R"({"reused":true})"}, "reused"},
      {{201, R"({"conv":"a/b","seq":1})"}, "reply with a conv that is not an id"},
      {{201, R"({"conv":"","seq":1})"}, "reply with a conv that is not an id"},
      {{200, R"({"conv":"c","seq":"1"})"}, "reply without conv and seq"},
      {{200, "no JSON"}, "reply without conv and seq"},
      {{409, R"({"error":"ask_taken"})"}, "409 ask_taken"},
      {{500, ""}, "500 "},
  };
  for (const auto& [reply, expected] : replies) EXPECT_EQ(outcome(Wire::post(reply)), expected) << reply.body;
  EXPECT_EQ(outcome(Wire::seatPost({202, R"({"id":"i"})"}, "i", "body")), "i");
  EXPECT_EQ(outcome(Wire::seatPost({202, R"({"id":"j"})"}, "i", "body")), "reply with another id than the one sent");
  EXPECT_EQ(outcome(Wire::seatPost({200, R"({"id":"i"})"}, "i", "body")), "200 ");
}

TEST(ApprovalWire, ReadsVerdicts) {
  const auto waiting = QueuedVerdict::waiting, yes = QueuedVerdict::yes, no = QueuedVerdict::no,
             over = QueuedVerdict::over;
  const std::pair<Reply, QueuedVerdict> network[] = {
      {{200, R"({"verdict":"approved"})"}, yes},
      {{200, R"({"verdict":"rejected"})"}, no},
      {{200, "[]"}, waiting},
      {{409, R"({"error":"ask_taken","verdict":"approved"})"}, yes},
      {{409, R"({"error":"ask_taken"})"}, over},
      {{404, R"({"error":"ask_unanswered","verdict":"waiting"})"}, waiting},
      {{404, R"({"error":"ask_unanswered","verdict":"approved"})"}, over},
      {{403, R"({"verdict":"approved"})"}, over},
      {{500, R"({"verdict":"approved"})"}, waiting},
      {{0, ""}, waiting},
  };
  for (const auto& [reply, verdict] : network) EXPECT_EQ(Wire::verdict(reply), verdict) << reply.status << reply.body;
  const std::pair<Reply, Wire::SeatRead> seat[] = {
      {{200, R"({"state":"approved","reused":true})"}, {yes, true}},
      {{200, R"({"state":"closed"})"}, {over, false, false, "closed"}},
      {{200, R"({"state":"closed","code":"late"})"}, {over, false, false, "late"}},
      {{404, R"({"error":"unknown_ask"})"}, {waiting, false, true}},
      {{404, R"({"state":"approved"})"}, {waiting}},
  };
  for (const auto& [reply, read] : seat) EXPECT_EQ(Wire::seatRead(reply), read) << reply.body;
}

TEST(ApprovalWire, KnowsWhatToDoAfterAFailure) {
  const std::tuple<int, const char*, Then> cases[] = {
      {0, "", Then::retry},
      {503, "", Then::retry},
      {504, "", Then::retry},
      {404, "", Then::fix},
      {409, "sending", Then::retry},
      {409, "closed", Then::reopen},
      {409, "ask_unanswered", Then::wait},
      {409, "x", Then::fix},
      {429, "", Then::wait},
      {401, "", Then::stop},
      {410, "", Then::stop},
  };
  for (const auto& [status, error, then] : cases) {
    EXPECT_EQ(Wire::then({status, R"({"error":")" + std::string(error) + R"("})"}), then) << status << error;
  }
  EXPECT_EQ(Wire::closedNumber({410, R"({"error":"number_closed","number":"5"})"}), "5");
  EXPECT_EQ(Wire::closedNumber({409, R"({"error":"number_closed","number":"5"})"}), std::nullopt);
  EXPECT_EQ(Wire::notOwner({409, R"({"error":"not_owner"})"}), "");
}

TEST(ApprovalWire, TakesOnlySafeAddresses) {
  auto seat = [](const std::string& url) { return Wire::seatURL(R"({"v":1,"url":")" + url + R"("})").value_or("-"); };
  EXPECT_EQ(seat("http://127.0.0.1:80/"), "http://127.0.0.1:80");
  EXPECT_EQ(seat("http://[::1]:80/"), "http://[::1]:80");
  for (const char* url : {"http://127.0.0.1/", "https://127.0.0.1:80", "http://127.0.0.1:80/a", "http://127.0.0.1:80?q",
                          "http://a@127.0.0.1:80", "http://10.0.0.1:80", "http://127.0.0.1.a.com:80"}) {
    EXPECT_EQ(seat(url), "-") << url;
  }
  EXPECT_EQ(Wire::seatURL(R"({"v":2,"url":"http://127.0.0.1:80"})"), std::nullopt);

  EXPECT_EQ(Wire::unusable("x", "a b"), "number is not an id (letters, digits, - and _ only)");
  EXPECT_EQ(Wire::unusable("x", "é"), "number is not an id (letters, digits, - and _ only)");
  EXPECT_EQ(Wire::unusable("a.com", "1"), "url is not an address");
  EXPECT_EQ(Wire::unusable("http://10.0.0.1", "1"), "url must be https: the key would go in the clear");
  EXPECT_EQ(Wire::unusable("http://[::1]:8", "1"), std::nullopt);
  EXPECT_EQ(Wire::unusable("HTTPS://a.com", "A-_1"), std::nullopt);
}

// Observations.

using Observation = ApprovalObservation;

TEST(ApprovalObservation, TellsWhatAReplyShows) {
  using enum Observation::Outcome;
  using Code = Observation::Code;
  const std::tuple<Reply, Observation::Outcome, Code> replies[] = {
      {{202, R"({"id":"i"})"}, accepted, Code::none},
      {{0, ""}, unknown, Code::noResponse},
      {{500, ""}, unknown, Code::unavailable},
      {{200, ""}, unknown, Code::invalidResponse},
      {{404, R"({"error":"unknown_ask"})"}, failed, Code::unknownAsk},
      {{404, R"({"error":""})"}, unknown, Code::invalidResponse},
      {{409, R"({"error":"sending"})"}, unknown, Code::unavailable},
      {{409, R"({"error":"x"})"}, failed, Code::rejectedRequest},
  };
  for (const auto& [reply, outcome, code] : replies) {
    Observation::Evidence evidence = Observation::submission(Observation::Route::seat, reply, "i");
    EXPECT_EQ(std::tie(evidence.outcome, evidence.errorCode), std::tie(outcome, code)) << reply.status << reply.body;
    EXPECT_EQ(evidence.httpStatus, reply.status ? std::optional<int64_t>(reply.status) : std::nullopt);
  }
  auto isEnd = [](Observation::Route route, Reply reply) { return Observation::terminal(route, reply).has_value(); };
  EXPECT_FALSE(isEnd(Observation::Route::legacy, {200, R"({"verdict":"waiting"})"}));
  EXPECT_TRUE(isEnd(Observation::Route::legacy, {200, R"({"reused":true})"}));
  EXPECT_TRUE(isEnd(Observation::Route::legacy, {409, R"({"error":"ask_taken","verdict":"rejected"})"}));
  EXPECT_TRUE(isEnd(Observation::Route::seat, {200, R"({"state":"closed"})"}));
}

class Journal : public testing::Test {
 protected:
  Observation observation(double at, std::string request = "R") {
    return Observation::of(std::move(request), Observation::Route::seat, {.outcome = Observation::Outcome::accepted},
                           at, "0123abc");
  }
  static Reply stored(const Observation& observation) {
    return {200, R"({"eventId":")" + observation.eventId + R"(","status":"stored"})"};
  }
  std::vector<std::string> pending() {
    std::vector<std::string> requests;
    for (const Observation& each : journal.pending([&](const std::string& line) { problems.push_back(line); })) {
      requests.push_back(each.requestId);
    }
    return requests;
  }
  size_t files() const { return static_cast<size_t>(std::distance(std::filesystem::directory_iterator(folder), {})); }

  const Base::Path folder = Base::homeFolder() / "journal";
  FakeClock clock{Base::Date::now().since1970};
  ApprovalObservationJournal journal{folder, clock};
  std::vector<std::string> problems;
  void TearDown() override { std::filesystem::remove_all(folder); }
};
using Requests = std::vector<std::string>;

TEST_F(Journal, KeepsEachObservationUntilItIsAcknowledged) {
  EXPECT_TRUE(pending().empty());
  Observation first = journal.record(observation(1.25));
  EXPECT_EQ(first.occurredAt, "1970-01-01T00:00:01.250Z");
  EXPECT_EQ(journal.record(observation(9)), first);
  journal.record(observation(0, "Q"));
  EXPECT_EQ(pending(), (Requests{"Q", "R"}));

  Reply reply = stored(first);
  EXPECT_FALSE(journal.acknowledge(first, {201, reply.body}));
  Observation changed = first;
  changed.occurredAt = "x";
  EXPECT_FALSE(journal.acknowledge(changed, reply));
  EXPECT_TRUE(journal.acknowledge(first, reply));
  EXPECT_EQ(pending(), Requests{"Q"});
}

TEST_F(Journal, KeepsWhatItCannotReadAndRemovesWhatIsLongDone) {
  Observation done = journal.record(observation(1, "done"));
  journal.acknowledge(done, stored(done));
  journal.record(observation(1, "open"));
  Base::writeFile(folder / "broken.json", "{");
  Base::writeFile(folder / "other.json", Base::toJSON(done).encoded());
  EXPECT_EQ(pending(), Requests{"open"});
  EXPECT_EQ(files(), 5u);
  clock.advance(40 * 86400);
  EXPECT_EQ(pending(), Requests{"open"});
  EXPECT_EQ(files(), 3u);
  EXPECT_EQ(problems.size(), 4u);
  EXPECT_EQ(problems.front().find("unreadable; retained") == std::string::npos, false);
}

// What is sent for other cards.

struct CardMirrorTest : testing::Test {
  struct Queue : ApprovalQueue {
    PlimWords::Lang language() const override { return lang; }
    std::optional<QueuedPost> post(const QueuedAsk&, const std::optional<PlimCore::AgentSession>&, bool) override {
      return std::nullopt;
    }
    QueuedVerdict verdict(const QueuedTicket&) override { return QueuedVerdict::over; }
    void withdraw(const QueuedTicket&, const std::string&, bool) override {}
    PlimWords::Lang lang = PlimWords::Lang::ko;
  };

  FakeClock clock;
  PlimCore::Policy policy;
  PlainFilter filter;
  Queue queue;
  CardMirror mirror{queue, filter, policy, clock, [](const std::string&) {}};
};

TEST_F(CardMirrorTest, FitsTheAskIntoItsLimit) {
  EXPECT_EQ(queue.notify("", ""), std::nullopt);
  EXPECT_EQ(queue.reading({}), PersonReading::over());

  auto ask = [&](size_t command, size_t text, bool late) {
    return mirror.ask({PlimCore::Action::Shell{std::string(command, 'c')}}, PlimWords::phraseOf(std::string(text, 't')),
                      late);
  };
  EXPECT_FALSE(ask(1850, 10, true));
  EXPECT_TRUE(ask(1812, 10, true));
  EXPECT_FALSE(ask(1813, 10, true));
  QueuedAsk full = ask(100, 5000, false).value();
  EXPECT_EQ(Base::characters(full.what + full.change + full.why), 1900u);
  EXPECT_TRUE(full.why.ends_with(" 여기서 승인하면 컴퓨터·폰의 plim 카드는 저절로 닫혀요."));
  EXPECT_EQ(full.lives, 300);
  EXPECT_EQ(ask(1, 1, true)->lives, 86400);
  EXPECT_EQ(mirror.ask({PlimCore::Action::Shell{"echo \u202eab"}}, PlimWords::phraseOf("t"), false)->change,
            "echo \\u{202e}ab");
}

TEST_F(CardMirrorTest, TellsWhatAHandOffMoves) {
  SignInCard card{.asker = "Deploy"};
  EXPECT_FALSE(mirror.handoffAsk(card, 60));
  const Handoff::Address address{"service", "account", "TEAM.group"};
  card.handoff = Handoff::Card{Handoff::Card::Key{{"A.a", "B.b"}, address}};
  EXPECT_EQ(mirror.handoffAsk(card, 60)->change, "키체인 TEAM.group: service / account, 쓸 수 있는 그룹: A.a, B.b");
  Handoff::Source key{Handoff::Source::AgentKey{"Claude", {{"work"}, {"mail"}, true}}};
  card.handoff = Handoff::Card{Handoff::Card::Move{key, {address}, true, "for the build"}};
  QueuedAsk move = mirror.handoffAsk(card, 60).value();
  EXPECT_EQ(move.change,
            "agent-key:Claude(모음 work, 항목 mail, 모든 이름 보기) → TEAM.group: service / account (덮어써요)");
  EXPECT_NE(move.why.find("for the build"), std::string::npos);
  queue.lang = PlimWords::Lang::en;
  move = mirror.handoffAsk(card, 60).value();
  EXPECT_EQ(move.what, "Move a value");
  EXPECT_TRUE(move.why.starts_with("plim: Deploy asks. The value shows nowhere.")) << move.why;
  card.handoff = Handoff::Card{Handoff::Card::Move{key, {address}, true, std::string(1900, 'n')}};
  EXPECT_FALSE(mirror.handoffAsk(card, 60));
}

TEST(CardReaches, RememberTheLastCards) {
  CardReaches reaches;
  for (int64_t card = 1; card <= 65; card++) reaches.set(card, {card, 0, true});
  reaches.set(65, {0, 2, false});
  EXPECT_EQ(reaches.reach(1), std::nullopt);
  EXPECT_EQ(reaches.reach(2)->connected, 2);
  EXPECT_EQ(reaches.reach(65), (CardReaches::Reach{0, 2, false}));
}

}  // namespace
}  // namespace PlimMCP
