#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "Fakes/QueueCompanion.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Approval/ApprovalQueueNet.h"

namespace plim_host {
namespace {

using PlimMCP::ApprovalObservation;
using PlimMCP::QueuedPost;
using PlimMCP::QueuedTicket;
using PlimMCP::QueuedVerdict;

const PlimMCP::QueuedAsk ask{"run", "ls", "because", 300};
const PlimCore::AgentSession session{"conv", "phone"};

/// The host's client with short pauses.
class Client {
 public:
  Client() {
    policy.agentQueueSendWait = 0.001;
    policy.agentQueueCallTimeout = 1;
  }

  bool logged(const std::string& part) const { return count(part) > 0; }
  size_t count(const std::string& part) const {
    std::lock_guard hold(lock_);
    return static_cast<size_t>(std::count_if(
        lines_.begin(), lines_.end(), [&](const std::string& line) { return line.find(part) != std::string::npos; }));
  }
  /// The error codes of what was observed.
  std::string observed() const {
    std::lock_guard hold(lock_);
    return observed_;
  }

  PlimCore::Policy policy;
  const Base::Path settings = PlimCore::PlimFolder::path() / "approval-queue.json";
  const Base::Path seat = Base::homeFolder() / "Library/Logs/queue-porch/host-ask.json";

 private:
  void note(std::string line) {
    std::lock_guard hold(lock_);
    lines_.push_back(std::move(line));
  }

  mutable std::mutex lock_;
  std::vector<std::string> lines_;  // guarded by lock_, as the next
  std::string observed_;
  System::HTTPS::Client web_;

 public:
  ApprovalQueueNet queue{{.policy = policy,
                          .web = web_,
                          .clock = Base::monotonicClock(),
                          .wallClock = Base::systemWallClock(),
                          .settingsFile = settings,
                          .seatFiles = QueueSeat::files(),
                          .log = [this](const std::string& line) { note(line); },
                          .observe =
                              [this](const std::string&, auto, const ApprovalObservation::Evidence& evidence) {
                                std::lock_guard hold(lock_);
                                observed_ += std::string(Base::textOf(evidence.errorCode)) + " ";
                              },
                          .isAgents = [this](pid_t) { return isAgents; }}};
  bool isAgents = false;  ///< the companion
};

TEST(ApprovalQueueSeat, CarriesAnAskToThePersonAndBack) {
  Client client;
  EXPECT_EQ(client.queue.post(ask, session, false), std::nullopt);
  EXPECT_EQ(client.observed(), "");

  QueueCompanion companion(PlimCore::PlimFolder::path());
  std::optional<QueuedPost> post = client.queue.post(ask, session, false);
  ASSERT_TRUE(post && post->ticket);
  EXPECT_TRUE(post->ticket->observationID);
  EXPECT_EQ(client.queue.verdict(*post->ticket), QueuedVerdict::waiting);
  companion.decide(companion.asks().at(0).id, true);
  EXPECT_EQ(client.queue.verdict(*post->ticket), QueuedVerdict::yes);
  EXPECT_EQ(companion.asks()[0].change, "ls");

  post = client.queue.post(ask, session, false);
  client.queue.withdraw(*post->ticket, "here:approve", true);
  EXPECT_EQ(companion.asks()[1].note, "here:approve");

  const Base::Path older = Base::homeFolder() / "Library/Logs/ostrel/host-ask.json";
  std::filesystem::create_directories(older.parent_path());
  std::filesystem::rename(companion.seat, older);
  EXPECT_TRUE(client.queue.post(ask, session, false));
  Base::removeFile(older);
}

TEST(ApprovalQueueSeat, IsNoProgramOfAnAgent) {
  Client client;
  QueueCompanion companion(PlimCore::PlimFolder::path());
  std::optional<QueuedPost> post = client.queue.post(ask, session, false);
  ASSERT_TRUE(post && post->ticket);
  companion.decide(companion.asks().at(0).id, true);
  client.isAgents = true;
  EXPECT_EQ(client.queue.verdict(*post->ticket), QueuedVerdict::waiting);
  client.queue.post(ask, session, false);
  EXPECT_EQ(companion.asks().size(), 1u) << "it does not even hear of an ask";
}

TEST(ApprovalQueueSeat, IsNotTriedOverTheQueueOfThePerson) {
  const Base::Path settings = PlimCore::PlimFolder::path() / "approval-queue.json";
  const std::string own = R"({"url":"https://queue.example"})";
  Base::writeFile(settings, own);
  EXPECT_THROW(QueueCompanion{PlimCore::PlimFolder::path()}, std::runtime_error);
  EXPECT_EQ(Base::readFile(settings), own);
  Base::removeFile(settings);
}

TEST(ApprovalQueueSeat, TakesOnlyAYesForAnEarlierAnswer) {
  Client client;
  QueueCompanion companion(PlimCore::PlimFolder::path());
  client.queue.post(ask, session, true);
  std::optional<QueuedPost> open = client.queue.post(ask, session, true);
  ASSERT_TRUE(open);
  EXPECT_FALSE(open->isReused());
  companion.decide(companion.asks()[0].id, true);
  EXPECT_TRUE(client.queue.post(ask, session, true)->isReused());
  EXPECT_FALSE(client.queue.post(ask, session, true)->isReused());
}

TEST(ApprovalQueueSeat, AsksAgainWhatTheSeatForgot) {
  Client client;
  QueueCompanion companion(PlimCore::PlimFolder::path());
  QueuedTicket ticket = *client.queue.post(ask, session, false)->ticket;
  companion.forget();
  EXPECT_EQ(client.queue.verdict(ticket), QueuedVerdict::waiting);
  companion.decide(ticket.name(), false);
  EXPECT_EQ(client.queue.verdict(ticket), QueuedVerdict::no);
}

/// It is asked several times a second.
TEST(ApprovalQueueSeat, ThatDoesNotAnswerIsLoggedOnce) {
  Client client;
  QueueCompanion companion(PlimCore::PlimFolder::path());
  const QueuedTicket ticket = *client.queue.post(ask, session, false)->ticket;
  client.isAgents = true;
  for (int times = 0; times < 3; times++) client.queue.verdict(ticket);
  EXPECT_EQ(client.count("nobody listens at the seat's door"), 1u);
  client.isAgents = false;
  client.queue.verdict(ticket);
  client.isAgents = true;
  client.queue.verdict(ticket);
  EXPECT_EQ(client.count("nobody listens at the seat's door"), 2u) << "it had answered in between";
}

/// Somebody else may listen where the companion program did, or may have written the file.
TEST(ApprovalQueueSeat, TrustsNobodyInThePlaceOfTheCompanion) {
  Client client;
  QueueCompanion companion(PlimCore::PlimFolder::path());
  companion.announce(4'194'305);  // beyond the highest process id
  std::optional<QueuedPost> post = client.queue.post(ask, session, false);
  ASSERT_TRUE(post && post->ticket);
  EXPECT_EQ(client.queue.verdict(*post->ticket), QueuedVerdict::waiting);
  EXPECT_TRUE(client.logged("pid 4194305 is gone: the seat is not running); keeping it on the seat"));
  EXPECT_TRUE(companion.server().requests().empty());

  companion.announce(getpid());
  chmod(companion.seat.c_str(), 0622);
  EXPECT_EQ(client.queue.post(ask, session, false), std::nullopt);
  chmod(companion.seat.c_str(), 0600);
  chmod(companion.seat.parent_path().c_str(), 0777);
  EXPECT_EQ(client.queue.post(ask, session, false), std::nullopt);
  chmod(companion.seat.parent_path().c_str(), 0700);
  EXPECT_TRUE(companion.server().requests().empty());
  // Back at its place, the companion hears of the ask that it was to get.
  client.queue.verdict(*post->ticket);
  EXPECT_EQ(companion.asks().at(0).id, post->ticket->name());
}

/// The queue's service on the network.
class ApprovalQueueNetwork : public testing::Test {
 protected:
  void SetUp() override { set("host-1"); }
  void TearDown() override { Base::removeFile(client.settings); }
  void set(const std::string& number, const std::string& url = {}) {
    Base::JSON settings{
        {"number", number}, {"key", "k"}, {"human", "person"}, {"url", url.empty() ? server.address() : url}};
    Base::writeFile(client.settings, settings.encoded());
  }
  std::string lastPath() const { return server.requests().back().path; }

  Client client;
  std::function<WebServer::Answer()> reply = [] { return WebServer::Answer{200, R"({"conv":"c","seq":3})"}; };
  WebServer server{[this](const WebServer::Request&) { return reply(); }};
};

TEST_F(ApprovalQueueNetwork, CarriesAsks) {
  QueuedTicket ticket = *client.queue.post(ask, session, false)->ticket;
  EXPECT_EQ(lastPath(), "/n/host-1/approvals");
  EXPECT_EQ(server.requests()[0].headers.at("authorization"), "Bearer k");
  EXPECT_EQ(client.observed(), "missing_endpoint none ");
  reply = [] { return WebServer::Answer{200, R"({"verdict":"approved"})"}; };
  EXPECT_EQ(client.queue.verdict(ticket), QueuedVerdict::yes);
  EXPECT_EQ(lastPath(), "/n/host-1/c/c/asks/3/take");
  reply = [] { return WebServer::Answer{200, R"({"verdict":"approved","conv":"d"})"}; };
  EXPECT_EQ(client.queue.verdict(ticket), QueuedVerdict::waiting) << "that is about somebody else's";
  client.queue.withdraw(ticket, "note", false);
  EXPECT_EQ(lastPath(), "/n/host-1/c/c/asks/3/withdraw");
}

TEST_F(ApprovalQueueNetwork, TakesNoOpenAskForAYes) {
  reply = [] { return WebServer::Answer{200, R"({"reused":true})"}; };
  EXPECT_TRUE(client.queue.post(ask, session, true)->isReused());
  reply = [] { return WebServer::Answer{200, R"({"reused":true,"conv":"c","seq":3,"verdict":"waiting"})"}; };
  EXPECT_FALSE(client.queue.post(ask, session, true)->isReused());
  reply = [] { return WebServer::Answer{200, R"({"reused":true,"conv":"c","seq":3,"verdict":"approved"})"}; };
  EXPECT_TRUE(client.queue.post(ask, session, true)->isReused());
  EXPECT_EQ(client.queue.post(ask, session, false), std::nullopt) << "this one needs an answer of its own";
  reply = [] { return WebServer::Answer{200, R"({"reused":true})"}; };
  EXPECT_EQ(client.queue.post(ask, session, false), std::nullopt);
}

TEST_F(ApprovalQueueNetwork, TriesAgainWhatMayStillWork) {
  reply = [] { return WebServer::Answer{500, ""}; };
  EXPECT_EQ(client.queue.post(ask, session, false), std::nullopt);
  EXPECT_EQ(server.requests().size(), 3u);
  EXPECT_EQ(server.requests()[0].body, server.requests()[2].body);
  EXPECT_TRUE(client.logged("queue: ask not made after 3 tries; the card is the only way to answer"));
  reply = [] { return WebServer::Answer{400, ""}; };
  client.queue.post(ask, session, false);
  EXPECT_EQ(server.requests().size(), 4u);
}

TEST_F(ApprovalQueueNetwork, StopsWhenItIsRefusedForGood) {
  const QueuedTicket earlier = QueuedTicket::network("c", 1);
  reply = [] { return WebServer::Answer{410, R"({"error":"number_closed","number":"person"})"}; };
  client.queue.post(ask, session, false);
  client.queue.post(ask, session, false);
  EXPECT_EQ(server.requests().size(), 1u);
  reply = [] { return WebServer::Answer{401, ""}; };
  EXPECT_EQ(client.queue.verdict(earlier), QueuedVerdict::over);
  EXPECT_EQ(client.queue.verdict(earlier), QueuedVerdict::over);
  EXPECT_EQ(server.requests().size(), 2u);
  EXPECT_EQ(client.count("no more asks until approval-queue.json changes"), 2u);
  set("host-2");
  client.queue.post(ask, session, false);
  EXPECT_EQ(lastPath(), "/n/host-2/approvals");
}

TEST_F(ApprovalQueueNetwork, NeedsSettingsThatAreSafe) {
  chmod(client.settings.c_str(), 0644);
  EXPECT_EQ(client.queue.post(ask, session, false), std::nullopt);
  EXPECT_TRUE(client.logged("approval-queue.json can be read by others (mode 644); chmod 600 it."));
  set("host-1", "http://10.0.0.1");
  EXPECT_EQ(client.queue.notify("text", "title"), std::nullopt);
  EXPECT_TRUE(client.logged("url must be https: the key would go in the clear; no card is asked in the queue"));
  EXPECT_TRUE(server.requests().empty());
}

TEST_F(ApprovalQueueNetwork, PutsQuestionsToThePerson) {
  const std::string title(100, 't');
  EXPECT_EQ(client.queue.choose("text", title, {{"b0", "No"}}), std::nullopt);
  PlimMCP::PersonTicket ticket = client.queue.choose("text", title, {{"b0", "No"}, {"b1", "Yes"}}).value();
  EXPECT_EQ(server.requests()[0].body,
            R"({"body":"text","fields":[{"id":"choice","label":")" + title.substr(0, 80) +
                R"(","options":[{"id":"b0","label":"No"},{"id":"b1","label":"Yes"}],"required":true,"type":"one"}],)"
                R"("kind":"ask","need":"decision","root":true,"title":")" +
                title + R"(","to":"person"})");
  using PlimMCP::PersonReading;
  const std::pair<const char*, PersonReading> conversations[] = {
      {R"({"messages":[{"kind":"answer","re":2,"values":{"choice":"b0"}}]})", PersonReading::waiting()},
      {R"({"messages":[{"kind":"answer","re":3,"values":{"choice":"b1"}}]})", PersonReading::chose("b1")},
      {R"({"messages":[{"kind":"answer","re":3}]})", PersonReading::over()},
      {R"({"closed":"now","messages":[{"kind":"answer","re":3,"values":{"choice":"b1"}}]})", PersonReading::over()},
      {"?", PersonReading::waiting()},
  };
  for (const auto& [conversation, reading] : conversations) {
    reply = [&] { return WebServer::Answer{200, conversation}; };
    EXPECT_EQ(client.queue.reading(ticket), reading) << conversation;
  }
  EXPECT_EQ(lastPath(), "/n/host-1/c/c");
  client.queue.finish(ticket, "done");
  EXPECT_EQ(server.requests().back().body, R"({"body":"done","conv":"c","kind":"close"})");
}

}  // namespace
}  // namespace plim_host
