#include "Fakes/Eventually.h"
#include "Fakes/FreePort.h"
#include "Fakes/HostProgram.h"
#include "Fakes/TestDesktop.h"
#include "System/Processes/Child.h"

namespace {

struct SetupTest : TestDesktop {
  size_t shown(const char* title = "plim Settings") {
    return static_cast<size_t>(std::ranges::count(windows->windows(true), title, &Desktop::Window::title));
  }
  const System::Launch opening{
      .program = std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host",
      .arguments = {"open"}};
};

TEST_F(SetupTest, ShowsOneWindowHoweverOftenItIsOpened) {
  System::Child one(opening), other(opening);
  EXPECT_TRUE(eventually([&] { return shown() > 0 && one.running() != other.running(); }));
  EXPECT_EQ(shown(), 1u);
}

/// Without a tray nothing else does, and the window of the first opening may lie forgotten behind others.
TEST_F(SetupTest, OpensThePanelAlsoWhileAWindowOfBeforeStandsAlone) {
  const System::Child first(opening);
  ASSERT_TRUE(eventually([&] { return shown() == 1; }));
  HostProgram host(true, {"--mcp-port", freePort()});
  ASSERT_TRUE(eventually([&] { return shown("plim") == 1; }));
  const auto all = windows->windows(true);
  windows->close(std::ranges::find(all, "plim", &Desktop::Window::title)->number);
  ASSERT_TRUE(eventually([&] { return shown("plim") == 0; }));
  EXPECT_TRUE(host.run({"open"}).exit.good());
  EXPECT_TRUE(eventually([&] { return shown("plim") == 1; }));
  EXPECT_EQ(shown(), 1u);
}

}  // namespace
