#include "PlimDevice/Reach/LinkMachine.h"

#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimDevice/Reach/DialRace.h"
#include "PlimDevice/Reach/LinkWay.h"

using namespace PlimCore;

namespace {

TEST(LinkMachine, RedialsWithGrowingWaits) {
  using Event = LinkMachine::Event;
  using Effects = LinkMachine::Effects;
  using enum LinkMachine::Effect;
  LinkMachine machine(Policy::standard());
  for (Event event : {Event::tick, Event::lost, Event::connected, Event::foreground, Event::background, Event::close}) {
    EXPECT_TRUE(machine.handle(event, 0).empty());
  }
  EXPECT_EQ(machine.handle(Event::open, 0), (Effects{dial}));
  machine.handle(Event::connected, 0);
  EXPECT_EQ(machine.handle(Event::lost, 10), (Effects{dial}));
  EXPECT_TRUE(machine.handle(Event::tick, 10.3).empty());
  EXPECT_EQ(machine.handle(Event::tick, 10.4), (Effects{showReconnecting}));
  double now = 10.5;
  for (double wait : {0.2, 0.4, 0.8, 1.6, 3.2, 5.0, 5.0}) {
    EXPECT_TRUE(machine.handle(Event::lost, now).empty());
    EXPECT_TRUE(machine.handle(Event::tick, now + wait - 0.01).empty());
    EXPECT_EQ(machine.handle(Event::tick, now += wait + 0.01), (Effects{dial}));
  }
  EXPECT_TRUE(machine.handle(Event::foreground, now).empty()) << "a dial is under way";
  machine.handle(Event::lost, now);
  EXPECT_EQ(machine.handle(Event::foreground, now), (Effects{dial}));
  EXPECT_EQ(machine.handle(Event::background, now), (Effects{hangUp, hideStatus}));
  EXPECT_EQ(machine.handle(Event::foreground, now), (Effects{dial}));
  EXPECT_EQ(machine.handle(Event::connected, now), Effects());
  EXPECT_EQ(machine.handle(Event::close, now), (Effects{hangUp}));
}

TEST(LinkLoss, TellsSilenceFromNoAnswer) {
  const Policy& policy = Policy::standard();
  EXPECT_EQ(linkLoss(true, 1.5, policy), "no word from the Mac for 1.5 s");
  EXPECT_EQ(linkLoss(true, 0.8, policy), std::nullopt);
  EXPECT_EQ(linkLoss(false, 2.9, policy), std::nullopt);
  EXPECT_EQ(linkLoss(false, 3, policy), "the Mac did not answer");
}

TEST(DialRace, KeepsTheFirstThatOpens) {
  using Effects = DialRace::Effects;
  DialRace race({"b", "a", "", "b", "c"}, "a");
  EXPECT_EQ(race.addresses(), (std::vector<std::string>{"a", "b", "c"}));
  EXPECT_EQ(race.start(), (Effects{DialRace::Dial{0}}));
  EXPECT_EQ(race.stagger(), (Effects{DialRace::Dial{1}}));
  EXPECT_EQ(race.opened(1), (Effects{DialRace::Adopt{1}, DialRace::Close{0}}));
  EXPECT_EQ(race.opened(0), (Effects{DialRace::Close{0}}));
  EXPECT_TRUE(race.stagger().empty());
  EXPECT_TRUE(race.closed(0, "lost").empty());
  EXPECT_EQ(race.closed(1, "gone"), (Effects{DialRace::Lost{"gone"}}));

  DialRace hopeless({"a", "b"}, std::nullopt);
  hopeless.start();
  EXPECT_EQ(hopeless.closed(0, "refused"), (Effects{DialRace::Dial{1}}));
  EXPECT_TRUE(hopeless.closed(0, "again").empty());
  EXPECT_EQ(hopeless.closed(1, "silent"), (Effects{DialRace::Lost{"silent"}}));
  EXPECT_EQ(DialRace({}, std::nullopt).start(), (Effects{DialRace::Lost{"no address to dial"}}));
}

TEST(LinkWay, HasWordsForThePerson) {
  EXPECT_EQ(routeOf("192.168.0.2", PathKind::direct), LinkRoute::near);
  EXPECT_EQ(routeOf("203.0.113.5", PathKind::direct), LinkRoute::outside);
  EXPECT_EQ(nameOf(routeOf("203.0.113.5", PathKind::relay), PlimWords::Lang::en), "Relay");
  EXPECT_EQ(doing(LinkTry::punch, PlimWords::Lang::en), "Punching through to the computer");
}

}  // namespace
