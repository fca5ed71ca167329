#include "PlimHost/Reach/Reach.h"

#include <gtest/gtest.h>

#include "PlimCore/Reach/NATPMP.h"

using namespace plim_host;

namespace {

PortMapper::Mapping mappingAt(std::string publicAddress) { return {.publicAddress = std::move(publicAddress)}; }

TEST(ReachTest, TellsDevicesThePublicAddresses) {
  Base::Mailbox<Reach::Addresses> posted;
  Reach reach{.rendezvous = &posted};
  const Reach::Addresses local = System::LocalAddresses::ipv4();
  EXPECT_EQ(reach.addresses(), local);
  EXPECT_FALSE(reach.mapsRead({}));
  EXPECT_TRUE(reach.mapsRead({mappingAt("203.0.113.5"), mappingAt("10.0.0.9")}));
  EXPECT_TRUE(reach.mapsRead({mappingAt("10.0.0.9"), mappingAt("203.0.113.5")}));
  EXPECT_FALSE(reach.mapsRead({mappingAt("10.0.0.9"), mappingAt("203.0.113.5")}));
  EXPECT_EQ(reach.addresses().size(), local.size() + 2);
  reach.postWhereabouts();
  EXPECT_EQ(posted.takeNow()->back(), "203.0.113.5");
  std::vector<std::string> dropped;
  reach.unmap([&](const PortMapper::Mapping& map) { dropped.push_back(map.publicAddress); });
  EXPECT_EQ(dropped, (std::vector<std::string>{"10.0.0.9", "203.0.113.5"}));
  EXPECT_EQ(reach.addresses(), local);
}

TEST(ReachTest, KnowsPublicAddresses) {
  for (const char* address :
       {"10.1.2.3", "100.64.0.1", "100.127.255.255", "169.254.1.1", "172.16.0.1", "172.31.255.255", "192.168.0.1",
        "127.0.0.1", "0.0.0.0", "224.0.0.1", "1.2.3", "1.2.3.x", ""}) {
    EXPECT_FALSE(PlimCore::NATPMP::isPublic(address)) << address;
  }
  for (const char* address : {"100.63.0.1", "100.128.0.1", "172.15.0.1", "172.32.0.1", "169.253.0.1", "203.0.113.5"}) {
    EXPECT_TRUE(PlimCore::NATPMP::isPublic(address)) << address;
  }
}

}  // namespace
