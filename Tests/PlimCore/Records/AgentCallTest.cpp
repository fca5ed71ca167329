#include "PlimCore/Records/AgentCall.h"

#include <gtest/gtest.h>

#include "Fakes/FakeClock.h"

using namespace PlimCore;

TEST(CallSteps, OnlyCountsWhatIsTooMuch) {
  auto steps = std::make_shared<CallSteps>(2);
  CallSteps::note({"lost", "ok"});
  auto bound = CallSteps::current.with(steps);
  for (int i = 0; i < 5; i++) CallSteps::note({"step", std::to_string(i)});
  EXPECT_EQ(steps->all(), (std::vector<CallStep>{{"step", "0"}, {"step", "1"}, {"more", "3"}}));
}

TEST(CallBudget, CapsEveryWaitOfTheCall) {
  FakeClock clock;
  EXPECT_EQ(CallBudget::cap(5), 5);
  auto bound = CallBudget::left.with(CallBudget::of(10, clock));
  clock.advance(7.5);
  EXPECT_EQ(CallBudget::cap(5), 2.5);
  clock.advance(7.5);
  EXPECT_EQ(CallBudget::cap(5), 0);
}

TEST(AgentCall, KeepsTheNewestOfTheLastDays) {
  auto at = [](double time) { return AgentCall{.at = time}; };
  double day = 86400;
  EXPECT_EQ(AgentCall::kept({at(9 * day), at(8.5 * day), at(7.9 * day), at(8 * day)}, 10 * day, 2, 2),
            (std::vector<AgentCall>{at(8.5 * day), at(9 * day)}));
}

TEST(AgentCall, WritesShortLines) {
  EXPECT_EQ(AgentCall::shortText(" a\r\n\nb\u2028", 10), "a b");
  EXPECT_EQ(AgentCall::shortText("abcdef", 4), "abc…");
  EXPECT_EQ(AgentCall::shortText("\n \n", 4), std::nullopt);
  EXPECT_EQ(AgentCall::appOf(" plim.browser/3"), "plim.browser");
  EXPECT_EQ(AgentCall::appOf("plim.browser/"), "plim.browser/");
  EXPECT_EQ(AgentCall::siteOf("https://User@EXAMPLE.com:8/x"), "example.com");
  EXPECT_EQ(AgentCall::siteOf("mailto:x"), std::nullopt);
}
