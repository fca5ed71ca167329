#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "PlimCore/Reach/Backoff.h"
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
