#include <gtest/gtest.h>
#include <sqlite3.h>

#include <filesystem>

#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Fakes/Eventually.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Browser/ChromeDesk.h"
#include "PlimHost/Browser/SessionCookieFile.h"

using namespace plim_host;
using PlimCore::HandsBatch;

TEST(HandsFeed, GivesWhatIsNewAndWaitsForIt) {
  HandsFeed feed(2, Base::monotonicClock());
  EXPECT_EQ(feed.after(0, 0), (HandsBatch{0, {}}));
  for (const char* each : {"1", "2", "3"}) feed.add(each);
  EXPECT_EQ(feed.after(-1, 9), (HandsBatch{3, {}}));
  EXPECT_EQ(feed.after(0, 9), (HandsBatch{3, {{"2"}, {"3"}}})) << "it keeps two";
  EXPECT_EQ(feed.after(2, 9), (HandsBatch{3, {{"3"}}}));
  EXPECT_EQ(feed.after(57, 9), (HandsBatch{3, {{"2"}, {"3"}}})) << "a number from an earlier run";
  EXPECT_EQ(feed.after(3, 0.01), (HandsBatch{3, {}}));
  HandsBatch late;
  Base::Task reader("reader", [&] { late = feed.after(3, 60); });
  feed.add("4");
  reader.join();
  EXPECT_EQ(late, (HandsBatch{4, {{"4"}}}));
}

TEST(ChromeDesk, MatchesAnswersToCommands) {
  HandsFeed feed(64, Base::monotonicClock());
  ChromeDesk desk(feed, Base::monotonicClock());
  std::optional<std::string> first, second;
  Base::Task one("one", [&] { first = desk.run("t1", Base::JSON{{"op", "read"}}, 60); });
  ASSERT_EQ(feed.after(0, 60).seq, 1);
  Base::Task two("two", [&] { second = desk.run("t1", Base::JSON{{"op", "click"}}, 60); });
  HandsBatch commands = feed.after(1, 60);
  commands.events.insert(commands.events.begin(), feed.after(0, 60).events.front());
  auto answer = [&](size_t command, const char* result) {
    Base::JSON json = Base::JSON::parse(commands.events[command].bytes);
    const Base::JSON& asked = *json["plimDo"];
    EXPECT_EQ(*asked["tab"], "t1");
    desk.settle(Base::JSON{{"id", *asked["id"]}, {"result", result}}.encoded());
  };
  desk.settle("no JSON");
  desk.settle(R"({"id": "other", "result": 1})");
  answer(1, "clicked");
  answer(0, "read");
  answer(0, "again");
  one.join();
  two.join();
  EXPECT_EQ(first, "\"read\"");
  EXPECT_EQ(second, "\"clicked\"");
  EXPECT_EQ(desk.run("t1", Base::JSON(), 0), std::nullopt);
}

TEST(SessionCookieFile, LetsCookiesOutliveTheBrowser) {
  PlimCore::Policy policy;
  const Base::Path profile = Base::homeFolder() / "profile";
  SessionCookieFile::keep(profile, policy);  // a new profile has none
  std::filesystem::create_directories(profile / "Default");
  sqlite3* store = nullptr;
  ASSERT_EQ(sqlite3_open((profile / "Default" / "Cookies").c_str(), &store), SQLITE_OK);
  sqlite3_exec(store,
               "create table cookies (is_persistent, has_expires, expires_utc);"
               "insert into cookies values (0, 0, 0), (1, 1, 5)",
               nullptr, nullptr, nullptr);
  SessionCookieFile::keep(profile, policy);
  int kept = 0;
  sqlite3_exec(
      store, "select * from cookies where is_persistent = 1 and has_expires = 1 and expires_utc > 13000000000000000",
      [](void* kept, int, char**, char**) { return ++*static_cast<int*>(kept), 0; }, &kept, nullptr);
  EXPECT_EQ(kept, 1);
  sqlite3_close(store);
}
