#include "PlimHost/Person/ListFile.h"

#include <gmock/gmock.h>

using testing::UnorderedElementsAre;

namespace {

struct Note {
  std::string id;
};
BASE_JSON(Note);
BASE_FIELDS(Note) { field("id", it.id); }

/// One that tells when it was made.
struct DatedNote {
  std::string id;
  double at = 0;
  bool operator==(const DatedNote&) const = default;
};
BASE_JSON(DatedNote);
BASE_FIELDS(DatedNote) {
  field("id", it.id);
  field("at", it.at);
}

struct ListFileTest : testing::Test {
  ~ListFileTest() override { std::filesystem::remove_all(folder); }

  std::vector<std::string> kept() const {
    std::vector<std::string> ids;
    const std::vector<Note> notes = Base::JSONFile<std::vector<Note>>(path).read().value();
    for (const Note& each : notes) ids.push_back(each.id);
    return ids;
  }

  const Base::Path folder = Base::homeFolder() / "list-file-test", path = folder / "notes.json";
  const plim_host::ListFile<Note> file{path, [](const std::string&) {}};
};

TEST_F(ListFileTest, WritesNothingOverAListThatItCouldNotRead) {
  Base::writeFile(path, R"([{"id":"a"}])");
  const Base::Path away = folder / "away";
  std::filesystem::rename(path, away);
  std::filesystem::create_directory(path);  // as a disk that fails
  EXPECT_TRUE(file.load().empty());
  EXPECT_ANY_THROW(file.keep({{"b"}}));
  std::filesystem::remove(path);
  std::filesystem::rename(away, path);
  file.keep({{"b"}});
  EXPECT_THAT(kept(), UnorderedElementsAre("a", "b"));
}

TEST_F(ListFileTest, NewIdsAreNoneOfTheFile) {
  EXPECT_EQ(file.lastNumber(), 0);
  Base::writeFile(path, R"([{"id":"n2"},{"id":"n12","newer":true},{"id":["n99"]},{"id":""},7])");
  EXPECT_EQ(file.lastNumber(), 12);
  std::filesystem::remove(path);
  std::filesystem::create_directory(path);
  EXPECT_GT(file.lastNumber(), 999'999) << "nobody can tell which are taken";
}

TEST_F(ListFileTest, JoinsWhatAnotherProgramPutThere) {
  Base::writeFile(path, R"([{"id":"a"}])");
  EXPECT_EQ(file.load().size(), 1u);
  Base::writeFile(path, R"([{"id":"a"},{"id":"of a backup"}])");
  file.keep({{"b"}, {"a"}});
  EXPECT_THAT(kept(), UnorderedElementsAre("a", "b", "of a backup"));
  file.keep({{"b"}});
  EXPECT_THAT(kept(), UnorderedElementsAre("b", "of a backup")) << "what the host removes itself is gone";
}

TEST_F(ListFileTest, WhatWasNotedOutlivesAHostThatWroteNoList) {
  Base::writeFile(path, R"([{"id":"a"}])");
  file.note({"b"});
  file.note({"c"});
  Base::appendLine(path.string() + ".new-lines", R"({"id":"torn)");

  const plim_host::ListFile<Note> next{path, [](const std::string&) {}};
  std::vector<std::string> ids;
  for (const Note& each : next.load()) ids.push_back(each.id);
  EXPECT_THAT(ids, UnorderedElementsAre("a", "b", "c"));
  next.keep({{"a"}, {"b"}});  // a list from before the last one came
  EXPECT_EQ(next.load().size(), 3u);
  next.keep({{"a"}, {"b"}, {"c"}, {"d"}});
  EXPECT_THAT(kept(), UnorderedElementsAre("a", "b", "c", "d"));
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1) << "nothing is left beside the list";
}

/// A home that was mounted late brings records with the numbers that the host has given meanwhile.
TEST_F(ListFileTest, KeepsOthersOfTheSameNumber) {
  const plim_host::ListFile<DatedNote> dated{path, [](const std::string&) {}};
  EXPECT_TRUE(dated.load().empty());
  Base::writeFile(path, R"([{"id":"n3","at":3},{"id":"n2","at":2},{"id":"n1","at":1}])");
  dated.keep({{"n2", 20}, {"n1", 1}});
  dated.keep({{"n5", 50}, {"n2", 20}, {"n1", 1}});
  EXPECT_THAT(dated.load(), UnorderedElementsAre(DatedNote{"n1", 1}, DatedNote{"n2", 20}, DatedNote{"n3", 3},
                                                 DatedNote{"n4", 2}, DatedNote{"n5", 50}));
}

}  // namespace
