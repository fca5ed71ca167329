#include "PlimHost/Devices/DeviceCommands.h"

#include <gtest/gtest.h>

#include "Fakes/Said.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Devices/PairingStore.h"

namespace plim_host {
namespace {

class DeviceCommandsTest : public testing::Test {
 protected:
  void SetUp() override { std::filesystem::remove(file); }
  void TearDown() override { std::filesystem::remove(file); }

  const Base::Path file = PlimCore::PlimFolder::path() / "devices.json";
};

TEST_F(DeviceCommandsTest, ListAndForgetDevices) {
  Said said = say(DeviceCommands::list, {});
  EXPECT_EQ(said.out, "No device is paired. Pair one with: plim-host pair\n");
  EXPECT_EQ(said.status, 0);
  PairingStore::change([](PairingStore::Devices& all) {
    all = {{"abcdef0123456789", "Phone", {1.5e9}, {}}, {"abcdef9", "Phone", {1.5e9}, Base::Date{1.7e9}}};
  });
  EXPECT_NE(Base::readFile(file)->find(R"("pairedAt": "2017-07-14T02:40:00Z")"), std::string::npos)
      << *Base::readFile(file);
  said = say(DeviceCommands::list, {});
  EXPECT_TRUE(said.out.starts_with("abcdef012345  Phone  paired ")) << said.out;
  EXPECT_TRUE(said.holds(", never seen since pairing\nabcdef9  Phone  paired ")) << said.out;
  EXPECT_TRUE(said.holds(", last seen ")) << said.out;

  said = say(DeviceCommands::forget, {});
  EXPECT_EQ(said.err, "usage: plim-host forget <name or the first 6+ digits of its key> [--all | --keep]\n");
  said = say(DeviceCommands::forget, {"phone"});
  EXPECT_EQ(said.err,
            "No paired device is called \"phone\" or has a key starting with it. plim-host devices lists them.\n");
  said = say(DeviceCommands::forget, {"Phone"});
  EXPECT_TRUE(said.err.starts_with("More than one device matches \"Phone\"; give its key instead:\nabcdef012345  "))
      << said.err;
  EXPECT_EQ(said.status, 2);
  said = say(DeviceCommands::forget, {"ABCDEF01"});
  EXPECT_EQ(said.out, "Forgot Phone (abcdef012345). A running plim-host closes its session within a second.\n");
  EXPECT_EQ(said.status, 0);
  ASSERT_EQ(PairingStore::devices().size(), 1u);
  EXPECT_EQ(PairingStore::devices()[0].key, "abcdef9");
}

/// A device that could not be forgotten still comes in: that must not look like success.
TEST_F(DeviceCommandsTest, FailWhenTheListCannotBeUsed) {
  PairingStore::change([](PairingStore::Devices& all) { all = {{"abcdef9", "Phone", {1.5e9}, {}}}; });
  const Base::Path blocked = file.string() + ".new";
  std::filesystem::create_directory(blocked);
  Said said = say(DeviceCommands::forget, {"Phone"});
  std::filesystem::remove(blocked);
  EXPECT_TRUE(said.err.starts_with("devices file: ")) << said.err;
  EXPECT_EQ(said.status, 2);
  EXPECT_EQ(PairingStore::devices().size(), 1u);

  const std::string damaged = R"([{"key":"a","pairedAt":"2017)";
  Base::writeFile(file, damaged);
  for (auto command : {DeviceCommands::list, DeviceCommands::forget}) {
    said = say(command, {"Phone"});
    EXPECT_TRUE(said.err.starts_with("devices file unreadable: ")) << said.err;
    EXPECT_EQ(said.status, 2);
  }
  EXPECT_THROW(PairingStore::change([](PairingStore::Devices& all) { all.clear(); }), Base::JSONError);
  EXPECT_EQ(Base::readFile(file), damaged);
}

TEST(PairingStoreTest, KeepsNoCodeThatPairsAndForgetsBrokenOffers) {
  const Base::Path file = PlimCore::PlimFolder::path() / "pairing-offer.json";
  PairingStore::save({"137a91f8f6f3206c", {1.5e9}});
  EXPECT_EQ(PairingStore::offer(), (PairingStore::Offer{PairingStore::keptCode("137a91f8f6f3206c"), {1.5e9}}));
  EXPECT_EQ(Base::readFile(file)->find("137a91f8f6f3206c"), std::string::npos) << "an editor would show it to agents";
  Base::writeFile(file, "{");
  EXPECT_FALSE(PairingStore::offer());
  PairingStore::removeOffer();
  EXPECT_FALSE(PairingStore::offer());
}

}  // namespace
}  // namespace plim_host
