#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Shell/RecipeDisk.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace plim_host;
using PlimCore::Recipe;

namespace {

mode_t modeOf(const Base::Path& path) {
  struct stat about;
  return stat(path.c_str(), &about) == 0 ? about.st_mode & 0777 : 0;
}

TEST(RecipeDiskTest, KeepsRecipesAndReplacesNone) {
  PlimCore::Policy policy;
  policy.recipeFolder = "recipes of tests";  // leads nowhere: the usual folder is taken
  const Base::Path folder = Base::homeFolder() / "plim/recipes";
  RecipeDisk disk(policy);
  EXPECT_THAT(disk.all(), testing::IsEmpty());
  EXPECT_EQ(disk.text("mail"), std::nullopt);
  const Recipe mail{"mail", "counts mail"}, news{"news", "reads 소식"};
  disk.keep(news, news.text("echo 1"));
  disk.keep(mail, mail.text("echo 2"));
  const auto later = std::filesystem::last_write_time(folder / "news.sh") + std::chrono::seconds(1);
  std::filesystem::last_write_time(folder / "mail.sh", later);
  for (const char* other : {"notes.txt", "Big.sh", ".mail.sh"}) Base::writeFile(folder / other, mail.text(""));
  Base::writeFile(folder / "plain.sh", "echo");
  EXPECT_THAT(disk.all(), testing::ElementsAre(mail, news));
  EXPECT_EQ(disk.text("mail"), mail.text("echo 2"));
  EXPECT_EQ(modeOf(folder), 0700u);
  EXPECT_EQ(modeOf(folder / "mail.sh"), 0600u);
  EXPECT_THROW(disk.keep(mail, "other"), Base::FileError);
  EXPECT_EQ(disk.text("mail"), mail.text("echo 2"));
}

}  // namespace
