#include "Fakes/Eventually.h"
#include "Fakes/TestDesktop.h"
#include "System/Processes/Child.h"

namespace {

struct SetupTest : TestDesktop {
  size_t shown() {
    return static_cast<size_t>(std::ranges::count(windows->windows(true), "plim Settings", &Desktop::Window::title));
  }
};

TEST_F(SetupTest, ShowsOneWindowHoweverOftenItIsOpened) {
  const Base::Path program = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host";
  const System::Launch opening{.program = program, .arguments = {"open"}};
  System::Child one(opening), other(opening);
  EXPECT_TRUE(eventually([&] { return shown() > 0 && one.running() != other.running(); }));
  EXPECT_EQ(shown(), 1u);
}

}  // namespace
