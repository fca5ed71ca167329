#include "PlimTrails/Trail.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>

#include "PlimCore/Settings/Policy.h"
#include "PlimTrails/TrailFolder.h"

using namespace PlimTrails;
using Base::JSON;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

const TrailPolicy trailPolicy = TrailPolicy::of(PlimCore::Policy::standard());

Trail sample(std::string name = "export-pdf", double kept = 1.7e9) {
  TrailLocator save{"AXButton", "Save", {}, {{"AXSheet", "Export", {}}}, {}, {}};
  return {.name = std::move(name),
          .about = "exports",
          .params = {"file"},
          .start = {"com.example.Reports", {}},
          .steps = {{"click", {}, TrailTarget{"target", save}, "com.example.Reports", TrailAfter{{}, 2, "AXSheet"}},
                    {"type", {{"text", "{{param:file}}"}}, {}, {}, {}}},
          .check = {"com.example.Reports", "Saved", {}, false},
          .kept = {kept}};
}

class Folder : public testing::Test {
 protected:
  Folder() : path(std::filesystem::path(testing::TempDir()) / "trails" / std::to_string(getpid()) / "inner") {
    std::filesystem::remove_all(path);
  }
  ~Folder() override { std::filesystem::remove_all(path); }
  void write(const std::string& name, const std::string& text) { std::ofstream(path / name) << text; }
  static mode_t modeOf(const std::filesystem::path& file) {
    struct stat about {};
    stat(file.c_str(), &about);
    return about.st_mode & 0777;
  }

  std::filesystem::path path;
  TrailFolder folder{path};
};

TEST_F(Folder, KeepsTrailsForTheirOwnerAlone) {
  EXPECT_EQ(folder.all(), TrailShelf::Listing());
  folder.put(sample());
  folder.put(sample("newer", 1.8e9));
  EXPECT_EQ(modeOf(path), 0700);
  EXPECT_EQ(modeOf(path / "newer.json"), 0600);
  EXPECT_EQ(folder.trail("export-pdf"), sample());
  EXPECT_THAT(folder.all().trails, ElementsAre(sample("newer", 1.8e9), sample()));
  EXPECT_THROW(folder.put(sample("../out")), std::exception);
  EXPECT_EQ(folder.trail("../inner/newer"), std::nullopt);
}

TEST_F(Folder, HasOneHolderAtATime) {
  {
    const TrailShelf::Hold held = folder.hold();
    EXPECT_FALSE(Base::FileLock::ifFree(path / ".lock"));
    folder.put(sample());
  }
  EXPECT_TRUE(Base::FileLock::ifFree(path / ".lock"));
  EXPECT_EQ(folder.all().trails.size(), 1);
}

TEST_F(Folder, OneBadFileHidesNoOther) {
  folder.put(sample());
  for (const char* name : {"bad.json", "notes.txt", ".x.json", "x.JSON", "My Trail.json"}) write(name, "{");
  std::string newer = Base::toJSON(sample(), {Base::JSONForm::Dates::iso8601}).encoded();
  newer.replace(newer.find("\"format\":1"), 10, "\"format\":2");
  write("later.json", newer);
  TrailShelf::Listing listing = folder.all();
  EXPECT_EQ(listing.trails.size(), 1);
  EXPECT_THAT(listing.unreadable, ElementsAre("My Trail.json", "bad.json", "later.json"));
  try {
    folder.trail("later");
    ADD_FAILURE();
  } catch (const std::exception& error) {
    EXPECT_THAT(error.what(), HasSubstr("trail format 2 is newer than 1"));
  }
}

TEST_F(Folder, ATrailIsCalledAsItsFileIs) {
  folder.put(sample());
  std::filesystem::copy_file(path / "export-pdf.json", path / "copy.json");
  EXPECT_EQ(folder.trail("copy")->name, "copy");
}

TEST(Trail, AnOldFileReadsWithWhatItLeavesOut) {
  Trail trail = Base::fromJSON<Trail>(JSON::parse(R"({"format":0,"name":"a","about":"b","start":{"app":"x"},"steps":[],
      "check":{"app":"x","exact":true},"kept":"2026-03-02T18:30:00+09:00","more":1})"),
                                      {Base::JSONForm::Dates::iso8601});
  EXPECT_EQ(trail.rules, 0);
  EXPECT_TRUE(trail.stale(trailPolicy));
  EXPECT_EQ(trail.kept.iso8601(), "2026-03-02T09:30:00Z");
}

TEST(Trail, SaysItsStepsInALine) {
  Trail trail = sample();
  EXPECT_EQ(trail.steps[0].said(), R"(click AXButton "Save" in AXSheet "Export")");
  trail.steps[0].target->locator = {"AXCell", "", "", {}, 2, 5};
  trail.steps[0].arguments = {{"b", 2.5}, {"a", JSON::Array{"File", "Export", 3}}, {"c", JSON::Object()}};
  EXPECT_EQ(trail.steps[0].said(), "click AXCell #3 a=File > Export > 3 b=2.5 c={…}");
  trail.steps[0].target->locator.identifier = "total";
  trail.steps[0].target->locator.row = TrailRow{"AXRow", {"Ann"}};
  EXPECT_THAT(trail.steps[0].said(), HasSubstr("AXCell #total in AXRow \"Ann\""));
  EXPECT_THAT(trail.texts(), ElementsAre("exports", "Saved", "File", "Export", "Ann", "{{param:file}}"));
}

TEST(Trail, TellsNoTextThatMayHoldAPassword) {
  auto said = [](const char* text, const char* app, std::optional<TrailInto> into = {}) {
    return TrailStep{"type", {{"text", text}}, {}, app, {}, into}.said();
  };
  EXPECT_EQ(said("ann\tbirchwood", "org.editor"), "type text=(not told)");
  EXPECT_EQ(said("birchwood\n", "plim.browser"), "type text=(not told)");
  EXPECT_EQ(said("Dear Ann\n", "org.editor"), "type text=\"Dear Ann\n\"");
  EXPECT_EQ(said("{{param:who}}\t{{vault:mail}}\n", "plim.browser"), "type text=\"{{param:who}}\t{{vault:mail}}\n\"");
  EXPECT_EQ(said("a\tb", "plim.browser", TrailInto()), "type text=\"a\tb\"") << "it was looked at when it was kept";
}

TEST(Trail, StopsInARowMakeItStale) {
  TrailRuns runs;
  for (int i = 0; i < 3; i++) runs = runs.after("changed", {1});
  Trail trail = sample();
  trail.runs = runs;
  EXPECT_TRUE(trail.stale(trailPolicy));
  trail.runs = runs.after("done", {2});
  EXPECT_FALSE(trail.stale(trailPolicy));
}

TEST(TrailAfter, AListHasTheKeyboardAlsoThroughItsEntry) {
  auto differ = [](const char* kept, TrailAfter now) { return TrailAfter{"app", {}, kept}.differences(now); };
  EXPECT_THAT(differ("AXCell", {"app", {}, "AXTable"}), IsEmpty());
  EXPECT_THAT(differ("AXTextField", {"app", {}, "AXTable"}), ElementsAre("focused"));
  EXPECT_THAT(differ("AXCell", {"app", {}, {}}), ElementsAre("focused"));
  const TrailAfter ann{"app", {}, "AXCell", "Ann"};
  EXPECT_THAT(ann.differences({"app", {}, "AXTable", "Bo"}), ElementsAre("focused"));
}

TEST(TrailCheck, LooksAtLabelValueAndIdentifier) {
  TrailNode tree{1,  "AXWindow", "",
                 {}, {},         {{2, "AXStaticText", "All SAVED", {}, {}, {}}, {3, "AXCell", "", "42", "id", {}}}};
  auto passes = [&](std::optional<std::string> text, std::optional<std::string> role, bool exact = false) {
    return TrailCheck{"app", text, role, exact}.passes(tree);
  };
  EXPECT_TRUE(passes("saved", {}));
  EXPECT_FALSE(passes("saved", {}, true));
  EXPECT_FALSE(passes("saved", "AXCell"));
  EXPECT_TRUE(passes("42", "AXCell", true));
  EXPECT_TRUE(passes("id", "", true));
  EXPECT_TRUE(passes("", "AXCell"));
  EXPECT_FALSE(passes({}, "AXButton"));
}

TEST(TrailRoute, LeavesOutWhatChanges) {
  EXPECT_EQ(TrailRoute::key("https://mail.example:8443/u/0/inbox/m4?q=1#x"), "https://mail.example:8443/u/*/inbox/*");
  EXPECT_EQ(TrailRoute::key("https://mail.example"), "https://mail.example/");
  EXPECT_EQ(TrailRoute::key("https://mail.example/my%20doc/"), "https://mail.example/my%20doc");
  EXPECT_EQ(TrailRoute::key("file:///tmp/a"), std::nullopt);
  EXPECT_EQ(TrailRoute::key("no address"), std::nullopt);
}

TEST(TrailValue, MarksWholeTextsAndFillsEveryMark) {
  TrailParameters params = {{"file", "report.pdf"}};
  JSON value = JSON::parse(R"({"report.pdf":["report.pdf","my report.pdf",3]})");
  JSON kept = marked(value, params);
  EXPECT_EQ(kept.encoded(), R"({"report.pdf":["{{param:file}}","my report.pdf",3]})");
  EXPECT_EQ(filled(kept, params), value);
  EXPECT_EQ(filled("{{param:file}} and {{param:file}}, {{param:other}}", params),
            JSON("report.pdf and report.pdf, {{param:other}}"));
  EXPECT_EQ(shown(1e300), "1e+300");
  EXPECT_EQ(shown(int64_t{1} << 62), "4611686018427387904");
  EXPECT_EQ(shown(-12.0), "-12");
}

}  // namespace
