#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimCore/Reach/Backoff.h"
#include "PlimCore/Reach/DialRace.h"
#include "PlimCore/Reach/LinkMachine.h"
#include "PlimCore/Reach/LinkWay.h"
#include "PlimCore/Reach/NATPMP.h"
#include "PlimCore/Reach/PunchRules.h"
#include "PlimCore/Reach/RelayLineWatch.h"
#include "PlimCore/Settings/Policy.h"

using namespace PlimCore;

namespace {

TEST(Backoff, DoublesUpToItsLimit) {
  Backoff backoff(5, 300);
  for (double wait : {5, 10, 20, 40, 80, 160, 300, 300}) EXPECT_EQ(backoff.failed(), wait);
  backoff.succeeded();
  EXPECT_EQ(backoff.failed(), 5);
}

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

TEST(PunchRules, RefuseForTheFirstReason) {
  using PunchRules::Refusal;
  const auto check = [](const char* address, uint16_t port, int64_t at, bool paired) {
    return PunchRules::check({address, port}, at, paired, 1000, Policy::standard());
  };
  EXPECT_EQ(check("203.0.113.5", 9, 940, true), std::nullopt);
  EXPECT_EQ(check("203.0.113.5", 9, 1061, true), Refusal::stale);
  EXPECT_EQ(check("203.0.113.5", 0, 1000, true), Refusal::notPublic);
  EXPECT_EQ(check("10.0.0.1", 9, 1000, true), Refusal::notPublic);
  EXPECT_EQ(check("10.0.0.1", 0, 0, false), Refusal::notPaired);
  EXPECT_EQ(check("203.0.113.5", 9, INT64_MIN, true), Refusal::stale);
}

TEST(RelayLineWatch, TellsOfLongOutagesOnce) {
  const Policy& policy = Policy::standard();
  RelayLineWatch watch;
  EXPECT_FALSE(watch.line(false, "a", 0, policy));
  EXPECT_FALSE(watch.line(true, {}, 179, policy)) << "too short to speak of";
  watch.line(false, "b", 200, policy);
  EXPECT_EQ(watch.line(false, "c", 380, policy), RelayLineWatch::Tell(RelayLineWatch::Out{180, "c"}));
  EXPECT_FALSE(watch.line(false, "d", 900, policy));
  EXPECT_EQ(watch.line(true, {}, 901, policy), RelayLineWatch::Tell(RelayLineWatch::Back{}));
  EXPECT_EQ(watch, RelayLineWatch());
}

TEST(NATPMP, SpeaksWithRouters) {
  EXPECT_EQ(Base::hex(NATPMP::mapUDP(4433, 3600)), "000100001151115100000e10");
  EXPECT_EQ(Base::hex(NATPMP::mapUDP(4433, 0)), "000100001151000000000000");
  const auto bytes = [](const char* hex) { return Base::fromHex(hex).value(); };
  EXPECT_EQ(NATPMP::address(bytes("0080000000000001cb007105")), "203.0.113.5");
  EXPECT_EQ(NATPMP::mapped(bytes("008100000000000111511152000000c8")), (NATPMP::Mapped{4433, 4434, 200}));
  const std::pair<const char*, const char*> failures[] = {
      {"0080000000000001", "not a NAT-PMP answer"},
      {"0081000000000001cb007105", "not a NAT-PMP answer"},
      {"0080000200000001cb007105", "the router refuses mappings (turned off in its settings?)"},
      {"0080000900000001cb007105", "the router said no (code 9)"}};
  for (const auto& [answer, why] : failures) {
    try {
      NATPMP::address(bytes(answer));
      ADD_FAILURE() << answer;
    } catch (const NATPMP::Failure& failure) {
      EXPECT_STREQ(failure.what(), why);
    }
  }
}

}  // namespace
