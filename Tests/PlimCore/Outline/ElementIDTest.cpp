#include "PlimCore/Outline/ElementID.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Outline/MenuEntry.h"

using namespace PlimCore;

TEST(ElementID, ReadsWhatItWrites) {
  EXPECT_EQ(ElementID::parse("s3.e17"), (ElementID{"s3", 17}));
  EXPECT_EQ((ElementID{"b4", 12}).text(), "b4.e12");
  EXPECT_TRUE(ElementID::parse("b4.e12")->inBrowser());
  for (const char* wrong : {"", "focused", "s3", "s3.e", "s3.17", "x3.e17", "s3.e1.e2", "s3.e1x", "e17"}) {
    EXPECT_EQ(ElementID::parse(wrong), std::nullopt) << wrong;
  }
}

TEST(IDRun, ReservesABlockBeforeItGivesOutItsNumbers) {
  IDRun run;
  std::vector<int64_t> reserved;
  run.start(5, 3, [&](int64_t end) { reserved.push_back(end); });
  EXPECT_THAT(reserved, testing::ElementsAre(8));
  EXPECT_EQ(run.next(), 5);
  EXPECT_EQ(run.next(), 6);
  EXPECT_THAT(reserved, testing::ElementsAre(8));
  EXPECT_EQ(run.next(), 7);
  EXPECT_THAT(reserved, testing::ElementsAre(8, 11));
  EXPECT_EQ(run.next(), 8);
}

TEST(IDRun, KnowsAnIDFromBeforeTheRestart) {
  IDRun run;
  run.start(5000, 1000, nullptr);
  EXPECT_EQ(run.gone("s4999", "snapshot", "Observe again."),
            "snapshot s4999 is from before plim-host restarted; nothing from then is kept (this run's ids start at "
            "5000). Observe again.");
  EXPECT_EQ(run.gone("s5000", "snapshot", "Observe again."), "snapshot s5000 is unknown or too old. Observe again.");
  EXPECT_EQ(run.gone("what", "shell job", "Retry."), "shell job what is unknown or too old. Retry.");
}

TEST(MenuEntry, SpellsTheShortcut) {
  EXPECT_EQ(MenuEntry::shortcutText("S", 1), "cmd+shift+s");
  EXPECT_EQ(MenuEntry::shortcutText("Q", 8), "q");
  EXPECT_EQ(MenuEntry::shortcutText("x", 6), "cmd+ctrl+option+x");
  EXPECT_EQ(MenuEntry::shortcutText("Page_Down", 0), "cmd+pagedown");
}
