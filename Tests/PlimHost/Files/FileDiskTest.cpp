#include "PlimHost/Files/FileDisk.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "Base/Files/Files.h"
#include "PlimCore/Settings/Policy.h"

namespace plim_host {
namespace {

namespace fs = std::filesystem;

class FileDiskTest : public testing::Test {
 protected:
  void SetUp() override {
    fs::remove_all(home);
    fs::create_directories(home + "/docs/more");
    fs::create_directories(home + "/plim/inbox");
    Base::writeFile(home + "/docs/a.txt", "a");
    Base::writeFile(home + "/docs/.hidden", "h");
    fs::create_directory_symlink(home + "/docs", home + "/link");
    fs::create_directory_symlink(home + "/docs", home + "/plim/inbox/link");
  }
  void TearDown() override { fs::remove_all(home); }

  static void write(FileDisk& disk, const std::string& data, const std::string& path) {
    auto file = disk.write(path);
    file->append(data);
    file->keep();
  }

  template <class Work>
  std::string refusal(Work work) {
    try {
      work();
      return "";
    } catch (const std::exception& error) {
      return error.what();
    }
  }

  const std::string home = fs::canonical(Base::homeFolder()).string() + "/file-disk";
  PlimCore::Policy policy;
  FileDisk disk{policy, home};
};

TEST_F(FileDiskTest, ReadsPlainFilesOnly) {
  EXPECT_EQ(disk.read("~/docs/more/../a.txt"), "a");
  EXPECT_EQ(disk.read(home + "/docs/a.txt"), "a");
  struct Case {
    std::string path, refusal;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"docs/a.txt", "path starts with / or ~/"},
           {"~root/x", "path starts with / or ~/"},
           {"~/none", "~/none is not there"},
           {"~/docs", "~/docs is not a file"},
           {"~/link/a.txt", "~/link/a.txt leads to " + home + "/docs/a.txt through a link; name that path itself"}}) {
    EXPECT_EQ(refusal([&] { disk.read(c.path); }), c.refusal);
    EXPECT_EQ(refusal([&] { disk.attachable(c.path); }), c.refusal);
  }
  policy.fileLinkMaxBytes = 3;
  policy.vaultFileMaxBytes = 2;
  Base::writeFile(home + "/three", "123");
  EXPECT_EQ(disk.read("~/three"), "123");
  EXPECT_EQ(refusal([&] { disk.keepable("~/three"); }), "~/three is over 2 bytes, larger than a key file");
  Base::writeFile(home + "/three", "1234");
  EXPECT_EQ(refusal([&] { disk.read("~/three"); }), "~/three is over 3 bytes");
  EXPECT_EQ(disk.attachable("~/three"), home + "/three");
}

TEST_F(FileDiskTest, WritesNewFilesOnly) {
  write(disk, "new", "~/plim/inbox/deep/er/x");
  EXPECT_EQ(Base::readFile(home + "/plim/inbox/deep/er/x"), "new");
  write(disk, "", "~/docs/empty");
  EXPECT_EQ(Base::readFile(home + "/docs/empty"), "");
  EXPECT_EQ(refusal([&] { write(disk, "b", "~/docs/a.txt"); }), "~/docs/a.txt is already there; pick another name");
  EXPECT_EQ(Base::readFile(home + "/docs/a.txt"), "a");
  EXPECT_EQ(refusal([&] { write(disk, "b", "~/none/x"); }), home + "/none is not there");
  EXPECT_NE(refusal([&] { write(disk, "b", "~/link/x"); }), "");
  EXPECT_NE(refusal([&] { write(disk, "b", "~/plim/inbox/link/new/x"); }), "");
  EXPECT_FALSE(fs::exists(home + "/docs/new"));
  fs::create_symlink(home + "/nowhere", home + "/docs/dangling");
  EXPECT_NE(refusal([&] { write(disk, "b", "~/docs/dangling"); }), "");
  EXPECT_FALSE(fs::exists(home + "/nowhere"));
  disk.write("~/docs/half")->append("half");
  EXPECT_FALSE(fs::exists(home + "/docs/half"));
  policy.fileLinkMaxBytes = 1;
  EXPECT_EQ(refusal([&] { write(disk, "12", "~/docs/big"); }), "the file is over 1 bytes");
}

/// Where a path leads counts, not how it is written.
TEST_F(FileDiskTest, NeverReachesProtectedFilesThroughLinks) {
  fs::create_directories(home + "/.ssh");
  Base::writeFile(home + "/.ssh/id", "key");
  fs::create_directory_symlink(home + "/.ssh", home + "/docs/keys");
  const std::string never = "~/.ssh is never reached by agents";
  EXPECT_EQ(refusal([&] { disk.checkShown("file://" + home + "/docs/keys/id"); }), never);
  EXPECT_EQ(refusal([&] { disk.checkShown("file://" + home + "/docs/a.txt"); }), "");
  EXPECT_EQ(refusal([&] { disk.checkShown("file://" + home + "/none"); }), "");

  const std::string other = home + "-link";
  fs::remove(other);
  fs::create_directory_symlink(home, other);
  FileDisk behindLink(policy, other);
  EXPECT_EQ(behindLink.read("~/docs/a.txt"), "a");
  write(behindLink, "b", "~/plim/inbox/b.txt");
  EXPECT_EQ(behindLink.list("~/plim/inbox").at(0).path, "~/plim/inbox/b.txt");
  EXPECT_EQ(refusal([&] { behindLink.read(home + "/.ssh/id"); }), never);
  EXPECT_EQ(refusal([&] { write(behindLink, "", home + "/.ssh/new"); }), never);
  fs::remove(other);
}

TEST_F(FileDiskTest, MakesTheFoldersForAgents) {
  std::string lines;
  policy.fileInbox = "~/docs/a.txt/inbox";
  disk.makeShares([&](const std::string& line) { lines += line; });
  EXPECT_TRUE(fs::is_directory(home + "/plim/outbox"));
  EXPECT_TRUE(lines.starts_with("files: " + home + "/docs/a.txt/inbox not made: ")) << lines;
}

TEST_F(FileDiskTest, ListsTheNewestFirst) {
  Base::writeFile(home + "/docs/more/b.txt", "bb");
  fs::last_write_time(home + "/docs/a.txt", fs::last_write_time(home + "/docs/more/b.txt") - std::chrono::hours(1));
  std::vector<PlimMCP::ShelfFile> files = disk.list("~/docs");
  ASSERT_EQ(files.size(), 2u);
  EXPECT_EQ(files[0].path, "~/docs/more/b.txt");
  EXPECT_EQ(files[0].bytes, 2);
  EXPECT_EQ(files[1].path, "~/docs/a.txt");
  EXPECT_NEAR(files[0].modified - files[1].modified, 3600, 1);
  EXPECT_TRUE(disk.list("~/none").empty());
  EXPECT_EQ(refusal([&] { disk.list("docs"); }), "docs starts with neither / nor ~/");
}

}  // namespace
}  // namespace plim_host
