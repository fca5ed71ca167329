#include "System/Files/FolderWatch.h"

#include <gtest/gtest.h>

#include "Base/Time/Clock.h"

namespace System {

TEST(FolderWatch, NoticesWhatComesAndGoes) {
  const Base::Path folder = Base::homeFolder() / "watched", file = folder / "a.json";
  Base::makeFolders(folder);
  FolderWatch watch(folder);
  ASSERT_TRUE(watch.begin());
  const auto change = std::initializer_list<std::function<void()>>{[&] { Base::writeFile(file, "1"); },
                                                                   [&] { Base::removeFile(file); }};
  for (const std::function<void()>& each : change) {
    each();
    const double began = Base::monotonicClock().now();
    watch.wait(Limit::in(20));
    EXPECT_LT(Base::monotonicClock().now(), began + 10);
  }
}

/// Whoever still watched it there would miss what comes into the one that takes its place.
TEST(FolderWatch, NoticesThatTheFolderItselfIsMovedAway) {
  const Base::Path folder = Base::homeFolder() / "moved";
  Base::makeFolders(folder);
  FolderWatch watch(folder);
  const auto isTold = [&] {
    const double began = Base::monotonicClock().now();
    watch.wait(Limit::in(20));
    return Base::monotonicClock().now() < began + 10;
  };
  ASSERT_TRUE(watch.begin());
  std::filesystem::rename(folder, Base::homeFolder() / "elsewhere");
  EXPECT_TRUE(isTold());
  EXPECT_FALSE(watch.begin());
  Base::makeFolders(folder);
  ASSERT_TRUE(watch.begin());
  Base::writeFile(folder / "a.json", "1");
  EXPECT_TRUE(isTold());
}

TEST(FolderWatch, NoticesWhatChangesInTheFolderWithinIt) {
  const Base::Path folder = Base::homeFolder() / "outer", inner = folder / "inner";
  Base::makeFolders(folder);
  FolderWatch watch(folder, inner);
  const auto isTold = [&](const std::function<void()>& change) {
    EXPECT_TRUE(watch.begin());
    change();
    const double began = Base::monotonicClock().now();
    watch.wait(Limit::in(20));
    return Base::monotonicClock().now() < began + 10;
  };
  for (int time = 0; time < 2; time++) {
    EXPECT_TRUE(isTold([&] { Base::makeFolders(inner); }));
    EXPECT_TRUE(isTold([&] { Base::writeFile(inner / "a.js", "1"); }));
    EXPECT_TRUE(isTold([&] { std::filesystem::remove_all(inner); }));
  }
}

TEST(FolderWatch, LooksPastLocks) {
  const Base::Path folder = Base::homeFolder() / "locked";
  Base::makeFolders(folder);
  FolderWatch watch(folder);
  ASSERT_TRUE(watch.begin());
  Base::FileLock::ifFree(folder / "a.lock");
  const double until = Base::monotonicClock().now() + 0.1;
  watch.wait({&Base::monotonicClock(), until});
  EXPECT_GE(Base::monotonicClock().now(), until);
}

}  // namespace System
