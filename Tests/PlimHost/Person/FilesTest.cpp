#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <filesystem>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Person/CardNumbers.h"
#include "PlimHost/Person/CommentFile.h"
#include "PlimHost/Person/MachineFile.h"
#include "PlimHost/Person/NeedsFile.h"
#include "PlimHost/Settings/StopFile.h"

namespace plim_host {
namespace {

using PlimCore::PinComment;

class PersonFiles : public testing::Test {
 protected:
  void TearDown() override { std::filesystem::remove_all(folder); }

  /// One run of the host: whatever it was to write is written afterwards.
  template <class Run>
  void run(Run run) {
    CommentFile file(folder, {.policy = policy, .clock = clock, .wallClock = wallClock, .log = log});
    run(file);
  }
  std::vector<PinComment> kept() const {
    return Base::JSONFile<std::vector<PinComment>>(list).read().value_or(std::vector<PinComment>());
  }

  const Base::Path folder = Base::homeFolder() / "plim-files";
  const Base::Path list = folder / "comments.json";
  FakeClock clock{86'400};
  FakeClock wallClock{1'700'000'000};
  PlimCore::Policy policy;
  std::string lines;
  std::function<void(const std::string&)> log = [this](const std::string& line) { lines += line + "\n"; };
};

TEST_F(PersonFiles, KeepCommentsAndTheirPictures) {
  policy.commentsKept = 1;
  std::string first;
  run([&](CommentFile& file) {
    first = file.keep("\x89PNG").value();
    file.board().add({.text = "old", .picture = first}, 1'700'000'000);
    EXPECT_EQ(file.picture(first), "\x89PNG");
    EXPECT_EQ(file.picture("../comments.json"), std::nullopt);
  });
  run([&](CommentFile& file) {
    EXPECT_EQ(file.board().all().at(0).text, "old");
    file.board().add({.text = "new"}, 1'700'000'001);
  });
  run([&](CommentFile& file) {
    EXPECT_EQ(file.board().all().at(0).id, "c2");
    EXPECT_EQ(file.picture(first), std::nullopt);
  });
  EXPECT_EQ(lines, "");
}

TEST_F(PersonFiles, SetADamagedListAside) {
  Base::writeFile(list, R"([{"id":"c1")");
  run([](CommentFile& file) { file.board().add({.text = "new"}, 1); });
  EXPECT_EQ(kept().size(), 1u);
  EXPECT_EQ(Base::readFile(folder / "comments.json.unreadable"), R"([{"id":"c1")");
  EXPECT_NE(lines.find("; starting a new list"), std::string::npos);
}

/// As with a full disk: the old list and all its pictures stay, and whoever made the change hears of it.
TEST_F(PersonFiles, KeepTheOldListWhenTheNewOneCannotBeWritten) {
  policy.commentsKept = 1;
  std::string picture;
  run([&](CommentFile& file) {
    picture = file.keep("png").value();
    file.board().add({.text = "old", .picture = picture}, 1);
  });
  const Base::Path blocked = folder / "comments.json.new";
  std::filesystem::create_directory(blocked);
  run([&](CommentFile& file) {
    EXPECT_THROW(file.board().add({.text = "lost"}, 2), Base::FileError);
    EXPECT_THROW(file.board().answer("c1", "done", 2), Base::FileError);
    ASSERT_EQ(file.board().open().size(), 1u);
    EXPECT_EQ(file.board().open()[0].text, "old");
  });
  EXPECT_NE(lines.find("comments.json: not kept: "), std::string::npos);
  EXPECT_EQ(kept().at(0).text, "old");
  run([&](CommentFile& file) {
    EXPECT_EQ(file.picture(picture), "png");
    std::filesystem::remove(blocked);
    file.board().add({.text = "new"}, 3);
  });
  EXPECT_EQ(kept().at(0).text, "new");
  EXPECT_FALSE(std::filesystem::exists(folder / "comments" / picture));
}

TEST_F(PersonFiles, MoveOldDatesToTheCalendar) {
  std::vector<PinComment> old{{.id = "c1", .text = "a", .at = 5000}, {.id = "c2", .text = "b", .at = 1'600'000'001}};
  Base::JSONFile<std::vector<PinComment>>(list).write(old);
  run([](CommentFile&) {});
  EXPECT_EQ(kept()[0].at, 1'700'000'000 - 86'400 + 5000);
  EXPECT_EQ(kept()[1], old[1]);
}

TEST_F(PersonFiles, NeverWriteOverADamagedBookOfPairs) {
  PairFile file(folder, log);
  PlimMCP::Pairs pairs(file);
  EXPECT_TRUE(std::holds_alternative<PlimMCP::Pair>(pairs.add({"1", "studio", "key", 1})));
  Base::writeFile(folder / "mcp-pairs.json", "[{");
  EXPECT_TRUE(pairs.all().empty());
  EXPECT_EQ(std::get<PlimMCP::PairRefusal>(pairs.add({"2", "attic", "key", 1})), PlimMCP::PairRefusal::notKept);
  EXPECT_EQ(Base::readFile(folder / "mcp-pairs.json"), "[{");
}

TEST_F(PersonFiles, GiveEachRunCardNumbersOfItsOwn) {
  const Base::Path numbers = folder / "card-numbers.json";
  int64_t first = firstCardNumber(numbers, CardNumbers::confirms, log);
  int64_t second = firstCardNumber(numbers, CardNumbers::confirms, log);
  EXPECT_EQ(first, 1'000'000);
  EXPECT_EQ(second, 1'100'000);
  Base::writeFile(numbers, "1999999999");
  EXPECT_EQ(firstCardNumber(numbers, CardNumbers::confirms, log), first);
  Base::writeFile(numbers, "{");
  int64_t byChance = firstCardNumber(numbers, CardNumbers::confirms, log);
  EXPECT_EQ(firstCardNumber(numbers, CardNumbers::confirms, log), byChance + 100'000);
}

/// A list of thousands is not written with each call of an agent.
TEST_F(PersonFiles, GatherChanges) {
  std::filesystem::create_directories(folder);
  const ListFile<std::string> file(folder / "deeds.json", log);
  std::atomic<int> readings = 0;
  constexpr double longerThanAnyTest = 100000;
  {
    ListWriter<std::string> writer(
        file, [&] { return std::vector{std::to_string(++readings)}; }, longerThanAnyTest);
    for (int i = 0; i < 100; i++) writer.changed();
    EXPECT_EQ(readings, 0);
  }
  EXPECT_EQ(file.load(), std::vector<std::string>{"1"}) << "its end waits for the last one";
}

TEST_F(PersonFiles, MoveTimesOfTheMachineToTheCalendar) {
  std::filesystem::create_directories(folder);
  const ListFile<PlimCore::PlimNeed> file(folder / "needs.json", log);
  auto at = [](double time, std::optional<double> answered) {
    PlimCore::PlimNeed need;
    need.at = time;
    need.answeredAt = answered;
    return need;
  };
  file.keep({at(86'280, 86'400), at(1'700'000'000, {}), at(90'000, {})});
  const std::vector<PlimCore::PlimNeed> needs = loadNeeds(file, clock, wallClock, log);
  EXPECT_EQ(needs[0].at, 1'700'000'000 - 120);
  EXPECT_EQ(needs[0].answeredAt, 1'700'000'000);
  EXPECT_EQ(needs[1].at, 1'700'000'000);
  EXPECT_EQ(needs[2].at, 90'000) << "the machine does not run that long";
  EXPECT_EQ(file.load(), needs);
  loadNeeds(file, clock, wallClock, log);
  EXPECT_EQ(lines, "needs.json: dates kept from the host clock moved to the calendar\n");
}

/// The next start is likely then.
TEST_F(PersonFiles, AFullDiskKeepsAgentsStoppedOverTheNextStart) {
  StopFile::file().remove();
  for (bool stopped : {true, false}) {
    const pid_t host = fork();
    if (host == 0) {
      const rlimit full{0, 0};  // no file takes a byte
      std::signal(SIGXFSZ, SIG_IGN);
      setrlimit(RLIMIT_FSIZE, &full);
      StopFile::save(stopped);
      _exit(0);
    }
    waitpid(host, nullptr, 0);
    EXPECT_EQ(StopFile::load(), stopped);
  }
}

}  // namespace
}  // namespace plim_host
