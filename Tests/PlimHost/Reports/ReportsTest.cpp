#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "Fakes/PlainFilter.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Log/HostRunFile.h"
#include "PlimHost/Reports/ApprovalObservationSender.h"
#include "PlimHost/Reports/CallTraceOutbox.h"
#include "PlimHost/Reports/HostPulseSender.h"

namespace plim_host {
namespace {

using testing::HasSubstr;
using testing::Not;

/// A service that answers as told, and the host's way to it.
struct ReportsTest : testing::Test {
  ReportsTest() {
    policy.pulseURL = policy.tracerURL = web.address();
    policy.approvalObservationURL = web.address() + "/observations";
    std::filesystem::remove_all(folder);
    Base::makeFolders(folder);
  }

  std::string log() const {
    std::lock_guard hold(lock);
    return text;
  }
  bool logged(const std::string& part) {
    return eventually([&] { return log().find(part) != std::string::npos; });
  }
  /// The same with time going on whenever somebody waits for it.
  template <class Holds>
  bool later(Holds holds) {
    return eventually([&] {
      if (clock.waitsUntil() > clock.now()) clock.advance(61);
      return holds();
    });
  }
  bool loggedLater(const std::string& part) {
    return later([&] { return log().find(part) != std::string::npos; });
  }
  size_t count(const std::string& path) const {
    size_t count = 0;
    for (const auto& each : web.requests()) count += each.path.starts_with(path);
    return count;
  }

  mutable std::mutex lock;
  std::string text;                              // guarded by lock
  std::atomic<int> status = 200;                 // of all answers
  std::atomic<bool> hasKey = true;               // the vault gives it
  std::function<std::string(std::string)> body;  // of the answers, by the request's
  WebServer web{[this](const WebServer::Request& request) {
    return WebServer::Answer{status, body ? body(request.body) : ""};
  }};
  const System::HTTPS::Client client;
  const ReportLine line{client,
                        [this](const std::string& item) {
                          if (!hasKey) throw std::runtime_error("the vault is locked");
                          return PlimCore::BearerKey{"key of " + item};
                        },
                        [this](const std::string& line) {
                          std::lock_guard hold(lock);
                          text += line + "\n";
                        }};
  PlimCore::Policy policy;
  FakeClock clock;
  const Base::Path folder = Base::homeFolder() / "reports";
};

TEST_F(ReportsTest, KeysGoOutEncryptedAndToNobodyElse) {
  for (const char* url : {"http://example.com/x", "https://status.plim.example/x", "status", "ftp://localhost/x"}) {
    EXPECT_THROW(ReportLine::check(url), System::HTTPS::Error) << url;
  }
  EXPECT_NO_THROW(ReportLine::check("https://example.com/x"));
}

TEST_F(ReportsTest, TheNewsOfTheLastRunWaitsForTheKeyAndTheMonitor) {
  hasKey = false;
  HostPulseSender pulse({policy, line, clock, clock, "abc"}, PlimCore::HostPulse::Beat{false, "it crashed"});
  ASSERT_TRUE(logged("pulse: not sent: key \"monitor-push-plim-mac\" not read (the vault is locked)"));
  EXPECT_EQ(web.requests().size(), 0);
  hasKey = true;
  status = 500;
  ASSERT_TRUE(loggedLater("pulse: not sent: monitor answered 500"));
  status = 200;
  ASSERT_TRUE(loggedLater("pulse: told monitor — it crashed"));
  EXPECT_THAT(web.requests().front().path, HasSubstr("success=false&error=it%20crashed"));
  EXPECT_EQ(web.requests().front().headers["authorization"], "Bearer key of monitor-push-plim-mac");
  EXPECT_TRUE(later([&] { return count("/api/v1/endpoints/host_mac-plim-host/external?success=true") > 0; }));
  EXPECT_TRUE(later([&] { return web.requests().back().path == "/running"; }));
  EXPECT_EQ(web.requests().back().body, R"({"commit":"abc","name":"host"})");
}

TEST_F(ReportsTest, ARunLeavesItsMark) {
  EXPECT_EQ(HostRunFile::begin(10), std::nullopt);
  HostRunFile::alive(20);
  std::optional<PlimCore::HostRunMark> last = HostRunFile::begin(30);
  ASSERT_TRUE(last);
  EXPECT_EQ(last->lastAlive, 20);
  EXPECT_EQ(last->end, std::nullopt);
  HostRunFile::ended({PlimCore::HostRunMark::Failed{"no port"}});
  EXPECT_EQ(HostRunFile::begin(40)->end, PlimCore::HostRunMark::End{PlimCore::HostRunMark::Failed{"no port"}});
}

PlimMCP::ApprovalObservation observation(const std::string& request, const std::string& build = "0123456") {
  return PlimMCP::ApprovalObservation::of(request, PlimMCP::ApprovalObservation::Route::seat, {}, 100, build);
}

TEST_F(ReportsTest, AnObservationStaysUntilTheServiceHasIt) {
  const std::string first = "6F9619FF-8B86-4011-B42D-00C04FC964FF", second = "6F9619FF-8B86-4011-B42D-00C04FC964FE";
  auto outbox = [&] {
    return std::make_unique<ApprovalObservationSender>(
        ApprovalObservationSender::Services{policy, line, clock, folder});
  };
  status = 503;
  auto sender = outbox();
  sender->add(observation(first));
  ASSERT_TRUE(logged("no matching storage ACK (HTTP 503); retained"));
  sender.reset();

  body = [](const std::string& sent) {
    const Base::JSON id = *Base::JSON::parse(sent)["eventId"];
    return Base::JSON{{"eventId", id}, {"status", "stored"}}.encoded();
  };
  status = 200;
  sender = outbox();  // as after a restart
  ASSERT_TRUE(logged("approval observation: stored event="));
  const size_t sent = web.requests().size();
  sender->add(observation(first));  // known already
  sender->add(observation(second, "unknown"));
  ASSERT_TRUE(logged("missing/invalid PlimCommit; evidence retained locally"));
  EXPECT_EQ(web.requests().size(), sent);
}

/// The outbox with the lines of earlier calls.
struct TracesTest : ReportsTest {
  TracesTest() { policy.tracerBatch = 3; }
  std::unique_ptr<CallTraceOutbox> outbox() {
    return std::make_unique<CallTraceOutbox>(CallTraceOutbox::Services{policy, line, filter, clock, clock, folder});
  }
  size_t lines() const {
    const std::string text = Base::readFile(folder / "call-trace.jsonl").value_or("");
    return size_t(std::ranges::count(text, '\n'));
  }
  static PlimCore::AgentCall call(const std::string& summary = "looked") {
    PlimCore::AgentCall call;
    call.tool = "observe";
    call.code = "ok";
    call.summary = summary;
    return call;
  }

  const PlainFilter filter{{{"hunter2", "{{secret}}"}}};
};

TEST_F(TracesTest, AFullBatchGoesAtOnceAndWithoutSecrets) {
  auto box = outbox();
  for (int each = 0; each < 2; each++) box->add(call("typed hunter2"));
  ASSERT_TRUE(eventually([&] { return lines() == 2; }));
  EXPECT_EQ(web.requests().size(), 0);
  box->add(call());
  ASSERT_TRUE(eventually([&] { return lines() == 0; }));
  ASSERT_EQ(count("/v1/ingest.events"), 1);
  const std::string sent = web.requests().front().body;
  EXPECT_THAT(sent, HasSubstr("typed {{secret}}"));
  EXPECT_THAT(sent, Not(HasSubstr("hunter2")));
  EXPECT_EQ(Base::JSON::parse(sent)["batch"]->array()->size(), 3);

  box->add(call());
  ASSERT_TRUE(eventually([&] { return lines() == 1; }));
  clock.advance(61);  // a lone one waits for its moment
  EXPECT_TRUE(eventually([&] { return lines() == 0; }));
}

TEST_F(TracesTest, WhatWaitsNeverGrowsBeyondItsLimit) {
  policy.tracerOutboxKept = 5;
  status = 500;
  std::string old;
  for (int each = 0; each < 8; each++) old += std::to_string(each) + "\n";  // none is a call
  Base::writeFile(folder / "call-trace.jsonl", old);
  auto box = outbox();
  ASSERT_TRUE(logged("tracer: 8 calls kept for later: 500"));
  ASSERT_TRUE(eventually([&] { return Base::readFile(folder / "call-trace.jsonl") == "3\n4\n5\n6\n7\n"; }));
  for (int each = 0; each < 4; each++) box->add(call());
  ASSERT_TRUE(eventually([&] { return lines() == 9; }));
  EXPECT_EQ(web.requests().size(), 1);  // a failure is followed by a pause, however much waits

  status = 413;
  clock.advance(5 * 60 + 1);
  EXPECT_TRUE(logged("tracer: 9 calls refused and let go: 413"));
  EXPECT_TRUE(eventually([&] { return lines() == 0; }));
}

TEST_F(TracesTest, NothingIsKeptWithoutACollector) {
  policy.tracerURL = "https://trace.plim.example";
  auto box = outbox();
  box->add(call());
  box.reset();  // ends once all was written
  EXPECT_EQ(lines(), 0);
  Base::writeFile(folder / "tracer.json", R"({"url": ")" + web.address() + R"("})");
  box = outbox();
  box->add(call("second"));
  EXPECT_TRUE(eventually([&] { return lines() == 1; }));
  Base::writeFile(folder / "tracer.json", R"({"on": false})");
  box->add(call("third"));
  box.reset();
  const std::string kept = Base::readFile(folder / "call-trace.jsonl").value_or("");
  EXPECT_EQ(lines(), 1);
  EXPECT_THAT(kept, HasSubstr("second"));
}

}  // namespace
}  // namespace plim_host
