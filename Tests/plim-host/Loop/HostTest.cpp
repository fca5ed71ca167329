#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/Eventually.h"
#include "Fakes/FakeHost.h"
#include "PlimHost/Settings/StopFile.h"
#include "plim-host/Devices/DeviceInputs.h"
#include "plim-host/Loop/AgentSeen.h"
#include "plim-host/Loop/HostLoop.h"
#include "plim-host/Loop/StopPresses.h"
#include "plim-host/MenuBar/MenuPicks.h"
#include "plim-host/Options/AgentStop.h"

using namespace plim_host;
using PlimCore::Action;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;

namespace {

struct HostTest : FakeHost {
  ~HostTest() override { StopFile::file().remove(); }

  void handle(const Event& event) { event.handle(host); }
  void click(const std::string& client) { handle(agentSeen({.acted = {client, "click", std::nullopt}})); }
};

TEST_F(HostTest, TellsDevicesWhatAgentsDoAndNotWhatTheyLookAt) {
  handle(agentSeen({.acted = {"ann", "find", std::nullopt}, .reading = true}));
  handle(agentSeen({.acted = {"ann", "click", std::nullopt}, .waitingUntil = 7}));
  EXPECT_THAT(sent, ElementsAre());
  EXPECT_EQ(host.lastAgent->sight.waitingUntil, 7);

  for (const char* client : {"a", "b", "c", "d"}) click(client);
  EXPECT_EQ(sent.front(), R"(1 32 {"action":"click","client":"a"})");
  EXPECT_EQ(sent.size(), 8u);
  std::vector<std::string> lines;
  for (const AgentLine& line : host.agentLines) lines.push_back(line.acted.client);
  EXPECT_THAT(lines, ElementsAre("d", "c", "b")) << "the newest first";
}

TEST_F(HostTest, APickFromBeforeAStopLetsNobodyGoOn) {
  stopAgents(host, true, "phone 1");
  {
    const Event stop = host.stops->press(MenuPicks::stopAgents(true));
    stopAgents(host, false, "phone 1");  // it waited in the host's loop
    EXPECT_TRUE(session.core.agentsStopped());
    stop.handle(host);
  }
  stopAgents(host, false, "phone 1");
  EXPECT_FALSE(session.core.agentsStopped());
}

/// While the first press is still being written, the person has changed their mind twice.
TEST_F(HostTest, AnOldStopDoesNotFollowALaterPick) {
  {
    const Base::FileLock slow(StopFile::file().path().string() + ".new");  // which each write takes
    for (int turn = 0; turn < 2; turn++) {
      host.stops->press(MenuPicks::stopAgents(true)).handle(host);
      EXPECT_TRUE(session.core.agentsStopped());
      stopAgents(host, false, "phone 1");
      EXPECT_FALSE(session.core.agentsStopped());
    }
  }
  stopAgents(host, true, "phone 1");
  EXPECT_TRUE(eventually(StopFile::load)) << "all that was to be written is";
  stopAgents(host, false, "phone 1");
  EXPECT_TRUE(eventually([] { return !StopFile::load(); }));
  EXPECT_FALSE(session.core.agentsStopped());
}

// "Allow again" takes the place of "Stop", and gets the second press of a double click.
TEST_F(HostTest, ADoubleClickOnStopStops) {
  stopAgents(host, true, OwnScreen::who);
  stopAgents(host, false, OwnScreen::who);
  EXPECT_TRUE(session.core.agentsStopped());
  EXPECT_TRUE(eventually([&] {
    stopAgents(host, false, OwnScreen::who);
    return !session.core.agentsStopped();
  }));
}

TEST_F(HostTest, KeepsAgentsStoppedOverTheNextStart) {
  EXPECT_FALSE(StopFile::load());
  testing::internal::CaptureStdout();
  stopAgents(host, true, "plim's panel");
  stopAgents(host, true, "phone 1");
  EXPECT_THAT(testing::internal::GetCapturedStdout(),
              testing::AllOf(HasSubstr(" agents stopped by plim's panel\n"), testing::Not(HasSubstr("phone 1"))));
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[0], R"(1 33 {"stopped":true})");
  EXPECT_EQ(sent[1], R"(2 33 {"stopped":true})");
  EXPECT_TRUE(session.core.agentsStopped());
  EXPECT_TRUE(eventually(StopFile::load));

  stopAgents(host, false, "phone 1");
  EXPECT_FALSE(session.core.agentsStopped());
  EXPECT_TRUE(eventually([] { return !StopFile::load(); }));

  Base::writeFile(StopFile::file().path(), "{\"stop");
  EXPECT_TRUE(StopFile::load()) << "in doubt nothing runs";
}

TEST_F(HostTest, LooksAtAllThatItShowsAfterWhatMayHaveChangedIt) {
  HostLoop loop;
  const Post post = host.post = loop.post();
  int looks = 0;
  host.look = [&](Host&) { ++looks; };
  const auto after = [&](Event event) {
    post(std::move(event));
    post({"time", [this](Host&) { session.clock.advance(session.policy.lookAfter); }, true});
  };
  after({"tick", [](Host&) {}, true});
  post({"still", [&](Host&) { EXPECT_EQ(looks, 0); }, true});
  after({"file", [](Host&) {}});
  Base::Task end("end", [&] {
    EXPECT_TRUE(eventually([&] { return looks == 1; }));
    loop.end();
  });
  loop.run(host);
}

TEST_F(HostTest, SaysGoodbyeOnceAndEndsWhenDevicesHadTimeToHearIt) {
  HostLoop loop;
  Post post = loop.post();
  Event asked = stop([&] { loop.end(); });
  post(asked);
  post(asked);
  post({"after", [this](Host&) { session.clock.advance(session.policy.goodbyeFlush); }});
  loop.run(host);
  EXPECT_EQ(sent.size(), 2u);
  EXPECT_THAT(sent.front(), HasSubstr(R"({"message":"plim stopped on the computer.","reason":"quit"})"));
}

TEST_F(HostTest, LogsAnEventThatHeldUpTheOthers) {
  auto log = [&](double seconds) {
    testing::internal::CaptureStdout();
    timed({"clipboard", {}}, session.policy, session.clock, [&] { session.clock.advance(seconds); });
    return testing::internal::GetCapturedStdout();
  };
  EXPECT_EQ(log(0.25), "");
  EXPECT_THAT(log(0.5), EndsWith(" slow: the host loop spent 500 ms on clipboard\n"));
}

TEST(DeviceInputs, KeepTheirOrderAndLoseNothingButOldMoves) {
  std::string done;
  Base::Answer<bool> goesOn;
  const auto at = [](float x) { return PlimProtocol::PointerEvent{.x = x}; };
  testing::internal::CaptureStdout();
  {
    DeviceInputs inputs({[&](const auto& move) { done += fmt::format("m{} ", move.x); },
                         [&](const auto& scroll) { done += fmt::format("s{} ", scroll.dy); }});
    inputs.put("wait", [&] { goesOn.wait(std::stop_token()); });
    for (int letter = 0; letter < 100; letter++) {
      inputs.put("letter", [&, letter] {
        done += static_cast<char>('a' + letter % 26);
        if (letter == 99) throw std::runtime_error("no window");
      });
    }
    inputs.put(at(1));
    inputs.put(at(2));
    for (int each = 0; each < 3; each++) inputs.put(PlimProtocol::ScrollEvent{.dy = 1});
    inputs.put("press", [&] { done += "press "; });
    inputs.put(at(3));
    goesOn.settle(true);
  }
  EXPECT_THAT(testing::internal::GetCapturedStdout(), EndsWith(" letter: no window\n"));
  EXPECT_EQ(done.size(), 100 + std::string("m2 s3 press m3 ").size());
  EXPECT_THAT(done, EndsWith("m2 s3 press m3 "));
}

}  // namespace
