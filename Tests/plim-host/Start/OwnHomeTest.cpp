#include "plim-host/Start/OwnHome.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

namespace plim_host {
namespace {

mode_t modeOf(const Base::Path& path) {
  struct stat about {};
  stat(path.c_str(), &about);
  return about.st_mode & 0777;
}

TEST(OwnHome, IsNotAnothersUnlessNobodysOwn) {
  const Base::Path home = Base::homeFolder();
  struct stat about;
  ASSERT_EQ(stat(home.c_str(), &about), 0);
  EXPECT_EQ(othersHome(home, about.st_uid), std::nullopt);
  EXPECT_EQ(othersHome("/", 12345), std::nullopt);
  EXPECT_EQ(othersHome(home / "missing", 12345), std::nullopt);
  if (getuid() != 0) return;  // nobody else gives folders away
  const Base::Path others = home / "others";
  std::filesystem::create_directory(others);
  ASSERT_EQ(chown(others.c_str(), 12345, 12345), 0);
  const std::string why = othersHome(others, 0).value_or("");
  EXPECT_TRUE(why.ends_with("; run it as number 12345")) << why;
  std::filesystem::remove(others);
}

TEST(OwnHome, TakesTheRightsOfOthersAway) {
  const Base::Path folder = Base::homeFolder() / "copied";
  std::filesystem::create_directories(folder / "within");
  for (const char* name : {"open", "closed", "program"}) Base::writeFile(folder / name, "x");
  chmod(folder.c_str(), 0755);
  chmod((folder / "open").c_str(), 0644);
  chmod((folder / "program").c_str(), 0755);
  std::filesystem::create_symlink("/", folder / "link");
  EXPECT_EQ(closeToOthers(folder), 2);
  EXPECT_EQ(modeOf(folder), 0700u);
  EXPECT_EQ(modeOf(folder / "within") & 077, 0u);
  EXPECT_EQ(modeOf(folder / "open"), 0600u);
  EXPECT_EQ(modeOf(folder / "program"), 0700u);
  EXPECT_NE(modeOf("/") & 077, 0u) << "links lead elsewhere";
  EXPECT_EQ(closeToOthers(folder), 0);
  std::filesystem::remove_all(folder);
}

}  // namespace
}  // namespace plim_host
