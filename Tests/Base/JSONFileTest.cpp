#include "Base/Files/JSONFile.h"

#include <gmock/gmock.h>

namespace {

struct Entry {
  std::string id;
  std::optional<std::string> note;
};
BASE_JSON(Entry);
BASE_FIELDS(Entry) {
  field("id", it.id);
  field("note", it.note);
}

struct KeptEntries : testing::Test {
  KeptEntries() { std::filesystem::create_directories(folder); }
  ~KeptEntries() override { std::filesystem::remove_all(folder); }

  const Base::Path folder = Base::homeFolder() / "json-file-test", path = folder / "keys.json";
  const Base::JSONFile<std::vector<Entry>> file{path};
};

TEST_F(KeptEntries, KeepsWhatANewerBuildWrote) {
  Base::writeFile(path, R"([{"id":"a","note":"old","only":["vault"]},{"id":7},{"id":"b","note":"x"},{"id":"c"}])");
  EXPECT_EQ(file.read()->size(), 3u) << "an entry that cannot be read counts for nothing";
  file.change({}, [](std::vector<Entry>& keys) {
    keys[0].note.reset();
    keys[1].note = "new";
    keys.pop_back();
    keys.push_back({"d", {}});
  });
  EXPECT_EQ(Base::JSON::parse(*Base::readFile(path)),
            Base::JSON::parse(R"([{"id":"a","only":["vault"]},{"id":7},{"id":"b","note":"new"},{"id":"d"}])"));
}

/// Its number may be the next one for a build that does not see it.
TEST_F(KeptEntries, ANewEntryReplacesNoneThatCannotBeRead) {
  const std::string newer = R"({"id":"a","note":["newer"]})";
  Base::writeFile(path, "[" + newer + "]");
  file.change({}, [](std::vector<Entry>& entries) { entries.push_back({"a", "own"}); });
  file.change({}, [](std::vector<Entry>& entries) { entries.at(0).note = "changed"; });
  EXPECT_EQ(Base::JSON::parse(*Base::readFile(path)),
            Base::JSON::parse("[" + newer + R"(,{"id":"a","note":"changed"}])"));
  file.change({}, [](std::vector<Entry>& entries) { entries.clear(); });
  EXPECT_EQ(Base::JSON::parse(*Base::readFile(path)), Base::JSON::parse("[" + newer + "]"));
}

TEST_F(KeptEntries, WritesWhereALinkLeads) {
  std::filesystem::create_symlink("elsewhere.json", path);
  file.write({{"a", {}}});
  EXPECT_TRUE(std::filesystem::is_symlink(path));
  EXPECT_EQ(file.read()->size(), 1u);
  EXPECT_TRUE(Base::readFile(folder / "elsewhere.json"));
}

}  // namespace
