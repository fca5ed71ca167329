#include "plim-host/Devices/RemoteDoorNews.h"

#include <gmock/gmock.h>

#include "Fakes/FakeHost.h"
#include "plim-host/Loop/RemoteDoorState.h"

using namespace plim_host;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

struct RemoteDoorNewsTest : FakeHost {
  RemoteDoorNewsTest() {
    session.policy.mcpRelayTellAfter = 0.05;
    host.notify = [this](Host&, const auto& title, const auto& body) {
      notices.push_back(say(title, PlimWords::Lang::en) + " / " + say(body, PlimWords::Lang::en));
      return 1;
    };
  }
  void hear(const std::optional<std::string>& why) { relayLine(why).handle(host); }

  std::vector<std::string> notices;
};

TEST_F(RemoteDoorNewsTest, PhonesHearOfALongOutageWhileNothingHappens) {
  hear("no route");
  hear("still none");
  EXPECT_TRUE(notices.empty());
  Base::pause(Base::monotonicClock(), 0.05);
  session.clock.advance(0.05);
  events.take()->handle(host);
  EXPECT_THAT(notices, ElementsAre("The remote door has been shut for 0 minutes / Can't reach the plim.example relay "
                                   "(relay.plim.example): still none. You'll hear when it opens again."));
  hear({});
  EXPECT_EQ(notices.size(), 2u);
  hear("gone");
  hear({});
  session.clock.advance(1);
  events.take()->handle(host);
  EXPECT_EQ(notices.size(), 2u) << "a short one is not worth a word";
}

TEST_F(RemoteDoorNewsTest, ADoorWhosePortAnotherProgramHasIsNotOpen) {
  host.remoteDoor.watch.open = true;
  host.closedDoors[host.launch.mcpRemotePort] = PlimWords::phraseOf("taken");
  sendRemoteDoor(host, host.clients.at(1));
  EXPECT_THAT(sent.back(), testing::HasSubstr(R"("open":false)"));
  host.closedDoors.clear();
  lookAtRemoteDoor(host);
  EXPECT_THAT(sent.back(), testing::HasSubstr(R"("open":true)"));
}

}  // namespace
