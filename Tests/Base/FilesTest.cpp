#include "Base/Files/Files.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <map>

#include "Base/Files/JSONFile.h"
#include "Base/Files/NewFile.h"
#include "Base/Files/OwnWrites.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Task.h"

using namespace Base;
using Map = std::map<std::string, int>;

namespace {

struct JSONFileTest : testing::Test {
  Path folder = homeFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();
  JSONFile<Map> file{folder / "deep" / "a.json"};
  std::vector<std::string> logged;
  JSONFile<Map>::Log log = [this](const std::string& line) { logged.push_back(line); };
};

}  // namespace

TEST_F(JSONFileTest, WritesWholeFilesForTheOwnerAlone) {
  EXPECT_EQ(file.read(), std::nullopt);
  makeFolders(folder / "deep");
  std::ofstream(folder / "deep" / "a.json.new") << "left over from a crash, and longer than what comes";
  file.write({{"a/b", 1}});
  EXPECT_EQ(readFile(file.path()), "{\n  \"a/b\": 1\n}");
  struct stat about;
  ASSERT_EQ(stat(file.path().c_str(), &about), 0);
  EXPECT_EQ(about.st_mode & 0777, 0600u);
  EXPECT_FALSE(std::filesystem::exists(folder / "deep" / "a.json.new"));
}

TEST_F(JSONFileTest, EachOwnWriteIsKnownOnce) {
  makeFolders(folder);
  const Path one = folder / "one";
  writeFile(one, "a");
  writeFile(one, "b");
  EXPECT_FALSE(takeOwnWrite(one, "c"));
  EXPECT_TRUE(takeOwnWrite(one, "b"));
  EXPECT_FALSE(takeOwnWrite(one, "b")) << "somebody else's";
}

TEST_F(JSONFileTest, IsNotHeldUpByWhatIsNoFile) {
  makeFolders(folder);
  const Path pipe = folder / "pipe", huge = folder / "huge", left = folder / "a.new";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  EXPECT_THROW(readFile(pipe), FileError);
  writeFile(huge, "");
  std::filesystem::resize_file(huge, 1ull << 40);
  EXPECT_THROW(readFile(huge), FileError);

  std::filesystem::create_symlink(huge, left);
  writeFile(folder / "a", "1");
  EXPECT_EQ(readFile(folder / "a"), "1");
  EXPECT_EQ(std::filesystem::file_size(huge), 1ull << 40);
  ASSERT_EQ(mkfifo(left.c_str(), 0600), 0);
  EXPECT_THROW(writeFile(folder / "a", "2"), FileError);
  writeFile(folder / "a", "3");
  EXPECT_EQ(readFile(folder / "a"), "3");
}

TEST_F(JSONFileTest, NeverWritesOverWhatItCannotRead) {
  writeFile(file.path(), "{broken");
  EXPECT_FALSE(file.changeKept(log, [](Map& map) { map["a"] = 1; }));
  EXPECT_EQ(file.loadClosed(log), Map());
  EXPECT_EQ(readFile(file.path()), "{broken");
  ASSERT_EQ(logged.size(), 2u);
  EXPECT_TRUE(logged[0].starts_with("a.json: ") && logged[0].ends_with("; not changed")) << logged[0];
  EXPECT_TRUE(logged[1].ends_with("; nothing in it counts until it is fixed, and it is not written over")) << logged[1];
}

TEST_F(JSONFileTest, LosesNoChangeOfThreadsAndProcesses) {
  auto count = [&](int times) {
    for (int i = 0; i < times; i++) file.changeKept(log, [](Map& map) { map["n"]++; });
  };
  std::vector<pid_t> children;
  for (int i = 0; i < 3; i++) {
    if (pid_t child = fork()) {
      children.push_back(child);
    } else {
      count(100);
      _exit(0);
    }
  }
  {
    std::vector<Task> tasks;
    for (int i = 0; i < 3; i++) tasks.emplace_back("test", [&] { count(100); });
  }
  for (pid_t child : children) waitpid(child, nullptr, 0);
  EXPECT_EQ(file.read(), (Map{{"n", 600}}));
  EXPECT_TRUE(logged.empty());
}

TEST_F(JSONFileTest, ShowsTheWholeOldOrNewFileThroughKillsAndRivals) {
  // Writers without a common lock, of texts of different lengths, killed at any moment.
  auto writeForever = [&](int size) {
    while (true) file.write({{std::string(static_cast<size_t>(size), 'x'), size}});
  };
  file.write({{"x", 1}});
  for (int round = 0; round < 20; round++) {
    std::vector<pid_t> children;
    for (int size : {1, 5000, 90000}) {
      if (pid_t child = fork()) {
        children.push_back(child);
      } else {
        writeForever(size);
      }
    }
    for (int i = 0; i < 20; i++) {
      std::optional<Map> map = file.read();
      ASSERT_TRUE(map && map->size() == 1);
      ASSERT_EQ(map->begin()->first.size(), static_cast<size_t>(map->begin()->second));
    }
    for (pid_t child : children) kill(child, SIGKILL);
    for (pid_t child : children) waitpid(child, nullptr, 0);
  }
  file.write({{"end", 3}});
  EXPECT_EQ(file.read(), (Map{{"end", 3}}));
}

TEST_F(JSONFileTest, StartsARecordAnewWithoutLosingTheUnreadableOne) {
  writeFile(file.path(), "{oops");
  EXPECT_EQ(file.loadAnew(log), Map());
  ASSERT_EQ(logged.size(), 1u);
  EXPECT_TRUE(logged[0].starts_with(file.name()) && logged[0].ends_with("; starting a new log")) << logged[0];
  file.write({{"new", 1}});
  EXPECT_EQ(readFile(file.path().string() + ".unreadable"), "{oops");
  EXPECT_EQ(file.loadAnew(log), (Map{{"new", 1}}));
  writeFile(file.path(), "{again");
  file.loadAnew(log);
  EXPECT_EQ(readFile(file.path().string() + ".unreadable"), "{oops");
  EXPECT_EQ(readFile(file.path().string() + ".unreadable-2"), "{again");
}

TEST_F(JSONFileTest, ReadsDatesInTheFormOfTheFile) {
  JSONFile<std::vector<Date>> dates(folder / "dates.json", true);
  dates.write({Date{1714555800.9}});
  EXPECT_EQ(readFile(dates.path()), "[\n  \"2024-05-01T09:30:00Z\"\n]");
  EXPECT_EQ(dates.read(), (std::vector<Date>{{1714555800}}));
  writeFile(dates.path(), R"(["2024-05-01T09:30:00.5Z"])");
  EXPECT_THROW(dates.read(), JSONError);
}

TEST(LastSeen, GivesTheValueBeforeWhenItWasAnother) {
  LastSeen<int> seen;
  EXPECT_EQ(seen.changed(1), std::nullopt);
  EXPECT_EQ(seen.changed(1), std::nullopt);
  EXPECT_EQ(seen.changed(2), 1);
  EXPECT_EQ(seen.changed(2), std::nullopt);
}

TEST_F(JSONFileTest, MakesNoFileThroughALink) {
  makeFolders(folder);
  std::filesystem::create_symlink(folder / "planted", folder / "link");
  EXPECT_THROW(createFile(folder / "link", "a"), FileError);
  EXPECT_EQ(readFile(folder / "planted"), std::nullopt);
  createFile(folder / "new", "a");
  EXPECT_THROW(createFile(folder / "new", "b"), FileError);
  EXPECT_EQ(readFile(folder / "new"), "a");
}

TEST_F(JSONFileTest, ANewFileAppearsWhole) {
  makeFolders(folder);
  const std::string bytes(50'000'000, 'a');
  std::atomic<bool> isDone = false;
  std::thread writer([&] {
    createFile(folder / "new", bytes);
    isDone = true;
  });
  std::error_code missing;
  while (!isDone) {
    const uintmax_t size = std::filesystem::file_size(folder / "new", missing);
    if (!missing && size != bytes.size()) {
      ADD_FAILURE() << size;
      break;
    }
  }
  writer.join();
}
