#include "PlimHost/Service/HostService.h"

#include <gtest/gtest.h>

#include "Desktop/Apps/Start.h"
#include "PlimHost/Service/Launcher.h"
#include "System/LoginAgent/PropertyList.h"
#include "System/Processes/Programs.h"

using namespace plim_host;

TEST(HostServiceTest, KnowsHowTheHostWasStarted) {
  const std::string app = "/Applications/plim.app/Contents/MacOS/plim-host";
  EXPECT_TRUE(HostService::isInApp(app));
  EXPECT_FALSE(HostService::isInApp("/usr/bin/plim-host"));
  EXPECT_FALSE(HostService::isInApp("/Applications/plim.app/Contents/MacOS"));
  for (const char* place : {"/home/ann/Downloads/plim.app/", "/media/ann/stick/plim.app/", "/Volumes/plim/plim.app/"}) {
    EXPECT_TRUE(HostService::isMovedAside(place)) << place;
  }
  EXPECT_FALSE(HostService::isMovedAside("/home/ann/Applications/plim.app/"));
  EXPECT_TRUE(HostService::opensSetup({}, app, "other"));
  EXPECT_FALSE(HostService::opensSetup({}, app, "app.plim.mac"));
  EXPECT_FALSE(HostService::opensSetup({"--port", "1"}, app, {}));
  EXPECT_FALSE(HostService::opensSetup({}, std::nullopt, {}));
}

TEST(HostServiceTest, KeepsArgumentsThatHoldInAnyFolder) {
  using Words = std::vector<std::string>;
  EXPECT_EQ(HostService::arguments({"--port", "1"}, "/a"), (Words{"--port", "1", "--identity", "/a/plim-spike.p12"}));
  EXPECT_EQ(HostService::arguments({"--identity", "../b.p12"}, "/a/c"), (Words{"--identity", "/a/b.p12"}));
  EXPECT_EQ(HostService::arguments({"--identity", "/b.p12"}, "/a"), (Words{"--identity", "/b.p12"}));
  EXPECT_EQ(HostService::arguments({"--identity"}, "/a"), (Words{"--identity"}));
}

TEST(LauncherTest, StartsTheProgramWhateverItsPath) {
  for (const std::string path : {"/home/ann/plim.app/plim-host", R"(/home/a b/"50%" $x \y.app/plim-host)"}) {
    const std::string entry = Launcher::entry(path);
    const std::string word = "\nExec=";
    const size_t begin = entry.find(word) + word.size();
    // The value of a key has backslashes of its own.
    std::string line;
    for (size_t at = begin; entry[at] != '\n'; at++) line += entry[entry[at] == '\\' ? ++at : at];
    EXPECT_EQ(Desktop::commandOf(line, {.addresses = {"plim://show"}}),
              (std::vector<std::string>{System::companion("plim-start"), path, "open", "plim://show"}));
  }
}

TEST(HostServiceTest, DescribesAnAgentThatIsNotStale) {
  const Base::JSON list = HostService::propertyList({"/plim & co", {"--password", "<a>"}, "/log", "/folder"});
  EXPECT_EQ(System::PropertyList::parse(System::PropertyList::text(list)), list);
  EXPECT_FALSE(HostService::isStale(list));
  EXPECT_TRUE(HostService::isStale(Base::JSON{{"MachServices", "app.plim.mac.fill"}}));
  EXPECT_EQ(HostService::status("x = {\n\tpid = none\n\tstate = running\n pid = 12\n"),
            (HostService::Status{"running", 12}));
}
