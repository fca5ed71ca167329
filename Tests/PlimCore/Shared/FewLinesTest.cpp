#include "PlimCore/Shared/FewLines.h"

#include <gtest/gtest.h>

#include <vector>

#include "Fakes/FakeClock.h"

TEST(FewLines, CountsWhatIsTooMuchForTheLog) {
  FakeClock clock;
  clock.advance(1000);
  std::vector<std::string> log;
  PlimCore::FewLines few([&](const std::string& line) { log.push_back(line); }, "more knocks", clock);
  for (int i = 0; i < 1000; i++) few.add("knock");
  EXPECT_EQ(log.size(), 10u);
  clock.advance(60);
  few.add("knock");
  ASSERT_EQ(log.size(), 12u);
  EXPECT_EQ(log[10], "990 more knocks");
}
