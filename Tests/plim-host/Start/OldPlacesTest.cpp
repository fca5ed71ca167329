#include "plim-host/Start/OldPlaces.h"

#include <gtest/gtest.h>

#include "Base/Files/PersonFolders.h"
#include "System/Processes/Child.h"

using namespace plim_host;
namespace fs = std::filesystem;

namespace {

/// What an earlier build left, in a home of its own.
struct OldPlacesTest : testing::Test {
  OldPlacesTest() {
    fs::remove_all(home);
    setenv("HOME", home.c_str(), true);
    Base::writeFile(settings / "mcp-token", "token");
    Base::writeFile(home / "Library/Keychains/login.plim-keychain", "values");
    Base::writeFile(home / "Library/LaunchAgents/app.plim.mac.plist", "list");
    Base::writeFile(home / "Library/LaunchAgents/another.plist", "another's");
    Base::writeFile(home / "Applications/plim.app/Contents/MacOS/plim-host", "program");
  }
  ~OldPlacesTest() override { setenv("HOME", before.c_str(), true); }

  const std::string before = getenv("HOME");
  const Base::Path home = Base::Path(before) / "moving", settings = home / "Library/Application Support/plim";
};

TEST_F(OldPlacesTest, MoveWholeAndLeaveALink) {
  moveOldPlaces();
  moveOldPlaces();
  EXPECT_EQ(Base::readFile(home / ".config/plim/mcp-token"), "token");
  EXPECT_EQ(Base::readFile(settings / "mcp-token"), "token");
  EXPECT_EQ(fs::read_symlink(settings), home / ".config/plim");
  EXPECT_EQ(Base::readFile(home / ".local/share/plim/keychains/login.plim-keychain"), "values");
  EXPECT_EQ(Base::readFile(home / ".config/plim/app.plim.mac.plist"), "list");
  EXPECT_EQ(Base::readFile(home / "Library/LaunchAgents/app.plim.mac.plist"), "list");
  EXPECT_EQ(Base::readFile(home / "Library/LaunchAgents/another.plist"), "another's");
  EXPECT_EQ(Base::readFile(home / ".local/share/plim/plim.app/Contents/MacOS/plim-host"), "program");
}

TEST_F(OldPlacesTest, StayWhileAHostWorksThere) {
  const Base::FileLock host(settings / "host.lock");
  moveOldPlaces();
  EXPECT_FALSE(fs::is_symlink(settings));
  EXPECT_FALSE(fs::exists(home / ".config/plim"));
  EXPECT_EQ(Base::PersonFolders::movedOr(settings, home / ".config/plim"), settings);
}

TEST_F(OldPlacesTest, GoOnWhereTheLastStartEnded) {
  fs::create_directories(home / ".config");
  fs::rename(settings, home / ".config/plim");
  fs::create_symlink(home / ".config/plim", settings.string() + ".moved");
  moveOldPlaces();
  EXPECT_EQ(Base::readFile(settings / "mcp-token"), "token");
}

TEST_F(OldPlacesTest, NeverReplaceWhatIsThere) {
  Base::writeFile(home / ".config/plim/mcp-token", "newer");
  moveOldPlaces();
  EXPECT_EQ(Base::readFile(home / ".config/plim/mcp-token"), "newer");
  EXPECT_EQ(Base::readFile(settings / "mcp-token"), "token");
}

}  // namespace
