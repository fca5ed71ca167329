#include "PlimHost/Service/HostService.h"

#include <gtest/gtest.h>

#include "System/LoginAgent/PropertyList.h"

using namespace plim_host;

TEST(HostServiceTest, KnowsHowTheHostWasStarted) {
  const std::string app = "/Applications/plim.app/Contents/MacOS/plim-host";
  EXPECT_TRUE(HostService::isInApp(app));
  EXPECT_FALSE(HostService::isInApp("/usr/bin/plim-host"));
  EXPECT_FALSE(HostService::isInApp("/Applications/plim.app/Contents/MacOS"));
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

TEST(HostServiceTest, DescribesAnAgentThatIsNotStale) {
  const Base::JSON list = HostService::propertyList({"/plim & co", {"--password", "<a>"}, "/log", "/folder"});
  EXPECT_EQ(System::PropertyList::parse(System::PropertyList::text(list)), list);
  EXPECT_FALSE(HostService::isStale(list));
  EXPECT_TRUE(HostService::isStale(Base::JSON{{"MachServices", "app.plim.mac.fill"}}));
  EXPECT_EQ(HostService::status("x = {\n\tpid = none\n\tstate = running\n pid = 12\n"),
            (HostService::Status{"running", 12}));
}
