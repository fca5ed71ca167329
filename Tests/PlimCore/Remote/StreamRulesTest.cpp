#include <gtest/gtest.h>

#include "PlimCore/Remote/Following.h"
#include "PlimCore/Remote/FramePacing.h"
#include "PlimCore/Remote/Mailbox.h"
#include "PlimCore/Remote/PlimScreenRule.h"
#include "PlimCore/Remote/StreamDirector.h"
#include "PlimCore/Remote/Watches.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;

namespace {

const Policy policy;

using Effects = StreamDirector::Effects;
using Source = StreamDirector::Source;
using Focus = StreamDirector::Focus;
using Show = StreamDirector::Show;
using Wake = StreamDirector::Wake;
using Open = StreamDirector::Open;
using Stop = StreamDirector::Stop;

constexpr uint32_t mainDisplay = 1;

}  // namespace

TEST(Mailbox, KeepsOnlyTheNewest) {
  Mailbox<int> mailbox;
  EXPECT_EQ(mailbox.put(1), 1);
  EXPECT_EQ(mailbox.put(2), std::nullopt);
  EXPECT_EQ(mailbox.put(3), std::nullopt);
  EXPECT_EQ(mailbox.takeCounts(), (Mailbox<int>::Counts{3, 1}));
  EXPECT_EQ(mailbox.done(), 3);
  mailbox.put(4);
  mailbox.dropWaiting();
  EXPECT_EQ(mailbox.putIfIdle(0), std::nullopt);
  EXPECT_EQ(mailbox.done(), std::nullopt);
  EXPECT_EQ(mailbox.putIfIdle(5), 5);
  EXPECT_EQ(mailbox.put(6), std::nullopt);
}

TEST(FramePacing, DropsForASlowDeviceUntilTheNextKeyframe) {
  FrameGate gate(policy);
  const int64_t budget = policy.backlogBudgetBytes;
  EXPECT_EQ(gate.judge(false, 0, 10), (FrameGate::Verdict{false, true}));
  EXPECT_EQ(gate.judge(false, 0, 10.4), (FrameGate::Verdict{false, false}));
  EXPECT_EQ(gate.judge(true, budget * 9, 10.5), (FrameGate::Verdict{true, false}));
  EXPECT_TRUE(gate.judge(false, budget, 10.6).send);
  EXPECT_EQ(gate.judge(false, budget + 1, 10.7), (FrameGate::Verdict{false, true}));
  EXPECT_FALSE(gate.judge(false, 0, 10.8).send);

  KeyframeScheduler scheduler(policy);
  EXPECT_TRUE(scheduler.want(1));
  EXPECT_FALSE(scheduler.want(1.4));
  EXPECT_TRUE(scheduler.want(1.5)) << "none came";
  scheduler.keyframeSent();
  EXPECT_TRUE(scheduler.want(1.6));
}

TEST(Watches, RestAndStart) {
  RestWatch rest(policy, 0);
  rest.frames(4, 30);
  EXPECT_FALSE(rest.tick(59.9));
  EXPECT_TRUE(rest.tick(60));
  rest.frames(60, 61);
  EXPECT_TRUE(rest.resting()) << "only a touch ends it";
  EXPECT_TRUE(rest.touched(62));
  rest.frames(5, 100);
  EXPECT_FALSE(rest.tick(159));
  rest.cards(true, 159);
  EXPECT_FALSE(rest.tick(999));
  rest.cards(false, 1000);
  EXPECT_TRUE(rest.tick(1060));

  PointerWatch pointer(policy);
  EXPECT_TRUE(pointer.read(0.5, 0.5, 1));
  EXPECT_FALSE(pointer.read(0.5002, 0.5002, 1.1));
  EXPECT_TRUE(pointer.read(0.5004, 0.5, 1.2));
  pointer.clientMoved(0.1, 0.1, 10);
  EXPECT_FALSE(pointer.read(0.9, 0.9, 10.24));
  EXPECT_TRUE(pointer.read(0.9, 0.9, 10.25));
}

TEST(StreamDirector, ShowsWhatWasChosenWhileSomebodyWatches) {
  StreamDirector director(policy, mainDisplay);
  director.listed({{7, "app.one"}, {8, "app.two"}}, 0);
  EXPECT_EQ(director.pick(Source::window(7), "phone"), (Effects{Focus{7, "phone"}}));
  EXPECT_EQ(director.watch(true), (Effects{Show{Source::window(7)}}));
  EXPECT_EQ(director.watch(true), Effects());
  EXPECT_EQ(director.pick(Source::window(99), "phone"), (Effects{Show{Source::window(99)}})) << "not listed";
  EXPECT_EQ(director.launch("app.two", "phone", 0),
            (Effects{Focus{8, "phone"}, Show{Source::window(8)}, Open{"app.two", "phone"}}));
  director.started(Source::window(8));

  EXPECT_EQ(director.launch("app.new", "phone", 0), (Effects{Open{"app.new", "phone"}}));
  EXPECT_EQ(director.listed({{8, "app.two"}}, 5), Effects());
  EXPECT_EQ(director.listed({{8, "app.two"}, {9, "app.new"}}, 10),
            (Effects{Focus{9, "phone"}, Show{Source::window(9)}}));
  director.launch("app.late", "phone", 20);
  EXPECT_EQ(director.listed({{8, "app.two"}, {10, "app.late"}}, 30.1), Effects());
  EXPECT_EQ(director.watch(false), (Effects{Stop{}}));
}

TEST(StreamDirector, FallsBackAndTriesAgain) {
  StreamDirector director(policy, mainDisplay);
  director.watch(true);
  director.started(Source::display(mainDisplay));
  director.displays({mainDisplay, 2}, mainDisplay);
  director.pick(Source::display(2), "phone");
  director.started(Source::display(2));
  director.listed({{7, std::nullopt}}, 0);
  director.pick(Source::window(7), "phone");
  director.started(Source::window(7));
  EXPECT_EQ(director.listed({}, 1), (Effects{Show{Source::display(2)}})) << "the display that was seen last";
  EXPECT_EQ(director.gone(7), Effects()) << "it is on its way back already";
  EXPECT_EQ(director.failed(Source::display(2), 2), (Effects{Show{Source::display(mainDisplay)}}));
  EXPECT_EQ(director.failed(Source::display(mainDisplay), 3), (Effects{Wake{4}}));
  EXPECT_EQ(director.wake(3.9), Effects());
  EXPECT_EQ(director.wake(4), (Effects{Show{Source::display(mainDisplay)}}));
  director.started(Source::display(mainDisplay));
  EXPECT_EQ(director.displays({3}, 3), (Effects{Show{Source::display(3)}}));
  director.started(Source::display(3));
  EXPECT_EQ(director.captureStopped(10), (Effects{Wake{11}}));
}

TEST(Following, FramesOrderAndDevices) {
  FrameFollow follow({0, 0, 400, 300});
  using Step = FrameFollow::Step;
  EXPECT_EQ(follow.read({5, 0, 400, 300}), (Step{Step::Kind::move, {5, 0, 400, 300}}));
  EXPECT_EQ(follow.read({5, 0, 800, 600}), Step());
  EXPECT_EQ(follow.read({6, 0, 800, 600}), (Step{Step::Kind::resize, {6, 0, 800, 600}}));
  EXPECT_EQ(follow.read({6, 0, 800, 600}), Step());

  EXPECT_EQ(StableOrder::order<std::string>({"c", "a", "d"}, {"a", "b", "c"}),
            (std::vector<std::string>{"a", "c", "d"}));

  ClientRoster<int> roster;
  EXPECT_EQ(roster.leave(1), std::nullopt);
  EXPECT_FALSE(roster.input(1, true));
  roster.join(1);
  roster.join(2);
  EXPECT_TRUE(roster.input(1, true));
  EXPECT_TRUE(roster.input(2, false));
  EXPECT_EQ(roster.leave(1), (ClientRoster<int>::Leave{true, false}));
  EXPECT_EQ(roster.leave(2), (ClientRoster<int>::Leave{false, true}));
  EXPECT_TRUE(roster.stop());
  EXPECT_FALSE(roster.stop() || roster.join(3) || roster.input(3, true));
}

TEST(PlimScreenRule, MakesTheDisplayWhenItIsWanted) {
  using enum PlimScreenRule::Effect;
  PlimScreenRule asked(false, false);
  EXPECT_EQ(asked.ask(true), make);
  EXPECT_EQ(asked.ask(false), none) << "the monitors are not counted yet";
  EXPECT_EQ(asked.counted(1), remove);

  PlimScreenRule automatic(false, true);
  EXPECT_EQ(automatic.counted(0), make);
  EXPECT_EQ(automatic.counted(1), remove);
  EXPECT_EQ(automatic.ended(), none);
  EXPECT_EQ(automatic.counted(0), make);
  EXPECT_EQ(automatic.ended(), make);
  automatic.makeFailed("no room");
  EXPECT_EQ(automatic.counted(0), none);
  EXPECT_EQ(automatic.ended(), none);
  EXPECT_EQ(automatic.setAutomatic(true), make);
}
