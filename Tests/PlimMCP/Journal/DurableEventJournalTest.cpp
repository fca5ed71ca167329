#include "PlimMCP/Journal/DurableEventJournal.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <future>

#include "PlimMCP/Handoff/HandoffOperationJournal.h"

namespace PlimMCP {
namespace {

using Kind = DurableJournalError::Kind;

struct Event {
  int64_t number = 0;
  std::string what;
  bool operator==(const Event&) const = default;
};
BASE_FIELDS(Event) {
  field("number", it.number);
  field("what", it.what);
}

class DurableEventJournalTest : public testing::Test {
 protected:
  using Journal = DurableEventJournal<std::string, Event>;

  void SetUp() override { std::filesystem::remove_all(folder); }
  void TearDown() override { std::filesystem::remove_all(folder); }

  void append(Event event) {
    journal.withBook([&](Journal::Book& book) { book.append(std::move(event)); });
  }
  std::vector<Event> events() {
    return journal.withBook([](Journal::Book& book) { return book.events(); });
  }
  /// What goes wrong when the journal is read; missing when nothing does.
  std::optional<Kind> problem() {
    try {
      events();
      return std::nullopt;
    } catch (const DurableJournalError& error) {
      return error.kind;
    }
  }
  std::string file(const char* name) { return Base::readFile(folder / name).value(); }

  const Base::Path folder = std::filesystem::temp_directory_path() / ("journal." + std::to_string(getpid()));
  const Journal journal{folder};
};

TEST_F(DurableEventJournalTest, KeepsEventsInOrder) {
  EXPECT_EQ(problem(), Kind::unavailable);
  EXPECT_FALSE(std::filesystem::exists(folder));
  journal.initialize("me");
  append({1, "a/b"});
  append({9007199254740993, "둘"});
  EXPECT_EQ(events(), (std::vector<Event>{{1, "a/b"}, {9007199254740993, "둘"}}));
  EXPECT_EQ(journal.withBook([](Journal::Book& book) { return book.identity(); }), "me");
  // The digest covers "me", then the first event behind that digest, then the second behind the next.
  EXPECT_EQ(Base::JSON::parse(file("anchor.json")),
            (Base::JSON{{"v", 1},
                        {"identity", "me"},
                        {"revision", 2},
                        {"digest", "6631c53a05fdbd8c2ac8d04dc88dc83514d9877d796b22d7d4fe57e30519f830"}}));
  try {
    journal.initialize("other");
    ADD_FAILURE() << "a second journal was begun";
  } catch (const DurableJournalError& error) {
    EXPECT_EQ(error.kind, Kind::exists);
  }
  EXPECT_EQ(events().size(), 2u);
}

/// The program may end between the two files: nobody was told that the event is kept, and the journal goes on.
TEST_F(DurableEventJournalTest, GoesOnAfterAnUnfinishedEvent) {
  journal.initialize("me");
  append({1, "kept"});
  const std::string anchor = file("anchor.json");
  append({2, "unfinished"});
  Base::writeFile(folder / "anchor.json", anchor);
  EXPECT_EQ(events(), (std::vector<Event>{{1, "kept"}}));
  append({3, "next"});
  EXPECT_EQ(events(), (std::vector<Event>{{1, "kept"}, {3, "next"}}));
}

TEST_F(DurableEventJournalTest, ForgetsAnEventThatCouldNotBeWritten) {
  journal.initialize("me");
  for (const char* blocked : {"journal.json.new", "anchor.json.new"}) {
    std::filesystem::remove(folder / blocked);
    std::filesystem::create_directory(folder / blocked);
    journal.withBook([&](Journal::Book& book) {
      EXPECT_THROW(book.append({1, blocked}), DurableJournalError);
      EXPECT_TRUE(book.events().empty());
    });
    std::filesystem::remove(folder / blocked);
    EXPECT_TRUE(events().empty()) << blocked;
  }
}

TEST_F(DurableEventJournalTest, RefusesWhatWasChanged) {
  journal.initialize("me");
  append({1, "a"});
  append({2, "b"});
  append({3, "c"});
  const std::string book = file("journal.json"), anchor = file("anchor.json");
  auto changed = [](std::string text, std::string_view from, std::string_view to) {
    text.replace(text.find(from), from.size(), to);
    return text;
  };
  struct Case {
    std::string book, anchor;
    std::optional<Kind> problem;
  };
  for (const Case& c : std::initializer_list<Case>{
           {book, anchor, std::nullopt},
           {changed(book, "\"a\"", "\"x\""), anchor, Kind::integrity},
           {changed(book, "\"me\"", "\"you\""), anchor, Kind::integrity},
           {book, changed(anchor, "3", "1"), Kind::integrity},
           {book, changed(anchor, "3", "4"), Kind::integrity},
           {book, changed(anchor, "3", "2"), Kind::integrity},
           {book.substr(0, 20), anchor, Kind::integrity},
           {R"({"v":2,"pages":[]})", anchor, Kind::versionUnsupported},
       }) {
    Base::writeFile(folder / "journal.json", c.book);
    Base::writeFile(folder / "anchor.json", c.anchor);
    EXPECT_EQ(problem(), c.problem) << c.book << c.anchor;
  }
  std::filesystem::remove(folder / "anchor.json");
  Base::writeFile(folder / "journal.json", book);
  EXPECT_EQ(problem(), Kind::unavailable);
}

/// Whatever the moment at which a program is killed: what it was told is kept, is kept.
TEST_F(DurableEventJournalTest, SurvivesBeingKilled) {
  journal.initialize("me");
  size_t known = 0;
  for (int round = 0; round < 30; round++) {
    int told[2];
    ASSERT_EQ(pipe(told), 0);
    const pid_t child = fork();
    if (child == 0) {
      for (int64_t i = 0;; i++) {
        append({i, "event"});
        if (write(told[1], "+", 1) != 1) _exit(1);
      }
    }
    close(told[1]);
    char first;
    ASSERT_EQ(read(told[0], &first, 1), 1);
    usleep(static_cast<useconds_t>(137 * round));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    char more[4096];
    known += 1;
    for (ssize_t count; (count = read(told[0], more, sizeof more)) > 0;) known += static_cast<size_t>(count);
    close(told[0]);
    const size_t kept = events().size();
    ASSERT_TRUE(kept == known || kept == known + 1) << kept << " of " << known;
    known = kept;
  }
}

TEST_F(DurableEventJournalTest, LosesNothingWhereTwoWriteAtOnce) {
  journal.initialize("me");
  constexpr int64_t each = 25;
  const auto writeAll = [&] {
    for (int64_t i = 0; i < each; i++)
      Journal(folder).withBook([&](Journal::Book& book) { book.append({i, "event"}); });
  };
  std::future<void> other = std::async(std::launch::async, writeAll);
  EXPECT_NO_THROW(writeAll());
  EXPECT_NO_THROW(other.get());
  EXPECT_EQ(events().size(), 2 * each);
}

TEST_F(DurableEventJournalTest, IsLeasedToOne) {
  auto lease = std::make_unique<DurableJournalLease>(folder);
  EXPECT_THROW(DurableJournalLease{folder}, DurableJournalError);
  lease.reset();
  DurableJournalLease again(folder);
}

TEST_F(DurableEventJournalTest, HoldsHandoffOperations) {
  const HandoffOperationJournal operations(folder);
  std::filesystem::create_directories(folder / "anchor.json.new");
  auto failure = [&]() -> std::string {
    try {
      operations.initialize();
      return {};
    } catch (const HandoffOperationError& error) {
      return error.what() + std::to_string(error.status);
    }
  };
  EXPECT_EQ(failure(), "journal_unavailable503");
  std::filesystem::remove(folder / "anchor.json.new");
  EXPECT_EQ(failure(), "");  // the failed try left nothing in the way
  const std::string book = file("journal.json");
  EXPECT_EQ(failure(), "journal_exists409");
  EXPECT_EQ(file("journal.json"), book);
}

}  // namespace
}  // namespace PlimMCP
