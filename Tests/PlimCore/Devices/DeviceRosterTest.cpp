#include "PlimCore/Devices/DeviceRoster.h"

#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"

namespace PlimCore {
namespace {

using Admission = DeviceRoster::Admission;
using Device = DeviceRoster::Device;
using Pairing = DeviceRoster::Pairing;
using Path = DeviceRoster::Path;

class DeviceRosterTest : public testing::Test {
 protected:
  /// Offers the code "1234" at second 100 and tries to pair with it.
  Pairing pair(const std::string& code, double at = 100, const std::string& name = "Phone") {
    roster.showQR("1234", {100});
    return roster.pair("k1", name, code, {at});
  }

  const Policy policy;
  DeviceRoster roster{{}, policy};
};

TEST_F(DeviceRosterTest, PairsOnceWithEachOffer) {
  EXPECT_EQ(roster.pair("k1", "Phone", "", {100}), Pairing::expired);
  EXPECT_EQ(pair("123"), Pairing::wrongCode);
  EXPECT_TRUE(roster.offer()) << "strangers who guess keep nobody from pairing";
  EXPECT_EQ(pair("1234", 220), Pairing::expired);
  EXPECT_TRUE(roster.devices().empty());

  EXPECT_EQ(pair("1234", 219), Pairing::paired);
  EXPECT_FALSE(roster.offer());
  roster.seen("k1", {300});
  EXPECT_EQ(pair("1234", 110, "New phone"), Pairing::paired);
  EXPECT_EQ(roster.devices(), (std::vector<Device>{{"k1", "New phone", {219}, Base::Date{300}}}));
}

/// A name is typed by a person, who tries again.
TEST_F(DeviceRosterTest, KeepsTheOfferWhenTheNameIsBad) {
  EXPECT_EQ(pair("1234", 100, std::string(101, 'x')), Pairing::badName);
  EXPECT_EQ(roster.unusableName(std::string(101, 'x')), "the name is 101 characters long; at most 100");
  EXPECT_EQ(roster.pair("k1", "a\tb", "1234", {100}), Pairing::badName);
  EXPECT_EQ(roster.unusableName("a\tb"), "the name has a control character");
  EXPECT_EQ(roster.pair({}, "Phone", "1234", {100}), Pairing::noKey);
  std::string hundred;
  for (int i = 0; i < 100; i++) hundred += "한";
  EXPECT_EQ(roster.pair("k1", hundred, "1234", {100}), Pairing::paired);
}

TEST_F(DeviceRosterTest, AdmitsPairedDevicesFromAnywhere) {
  pair("1234");
  EXPECT_EQ(roster.admit("k1", Path::away), Admission::allow);
  EXPECT_EQ(roster.admit("k2", Path::home), Admission::pairOnly);
  EXPECT_EQ(roster.admit({}, Path::home), Admission::pairOnly);
  EXPECT_EQ(roster.admit("k2", Path::away), Admission::refuse);
  EXPECT_TRUE(roster.forget("k1"));
  EXPECT_FALSE(roster.forget("k1"));
  EXPECT_EQ(roster.admit("k1", Path::away), Admission::refuse);
}

TEST_F(DeviceRosterTest, FindsWhatThePersonMeans) {
  roster.reload({{"abcdef01", "Phone", {}, {}},
                 {"abcdef02", "caf\u00e9", {}, {}},
                 {"123456", "abcdef", {}, {}},
                 {"99", "Phone", {}, {}}});
  auto keys = [&](std::string_view text) {
    std::string found;
    for (const Device& each : roster.matching(text)) found += each.key + " ";
    return found;
  };
  EXPECT_EQ(keys("Phone"), "abcdef01 99 ");
  EXPECT_EQ(keys("phone"), "");
  EXPECT_EQ(keys("cafe\u0301"), "abcdef02 ");
  EXPECT_EQ(keys("abcdef"), "123456 ");  // a name goes before a key
  EXPECT_EQ(keys("ABCDEF"), "abcdef01 abcdef02 ");
  EXPECT_EQ(keys("abcde"), "");
}

}  // namespace
}  // namespace PlimCore
