#include "Desktop/TextReader/TextReader.h"

#include <gmock/gmock.h>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Timer.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Windows/Windows.h"
#include "Fakes/FakeClock.h"
#include "Fakes/TestApp.h"

using namespace Desktop;

namespace {

const std::string key = "ghp_16C7e42F292c6912E7710c838347Ae178B4a";

/// A terminal that shows a text.
class Terminal {
 public:
  Terminal(const std::string& text, const std::string& ground, const std::string& colour)
      : app_("xterm", {"-fa", "DejaVu Sans Mono", "-fs", "10", "-geometry", "80x12", "-bg", ground, "-fg", colour, "-e",
                       "sh", "-c", "cat " + written(text) + "; printf '\\033]2;shown\\007'; sleep 1000"}),
        number_(app_.window("shown").number) {}

  Picture picture() { return capture_->still({{Subject::Kind::window, number_}}); }

 private:
  static std::string written(const std::string& text) {
    const Base::Path file = Base::homeFolder() / "text";
    Base::writeFile(file, text);
    return file.string();
  }

  std::unique_ptr<Windows> windows_ = makeWindows();
  std::unique_ptr<Capture> capture_ = makeCapture(*windows_, [](const Window&) { return false; });
  TestApp app_;
  const uint32_t number_;
};

/// The first line that holds the text, without regard to spaces: a recogniser is not sure of them.
std::optional<TextLine> lineWith(const std::vector<TextLine>& lines, const std::string& text) {
  for (const TextLine& each : lines) {
    if (Base::replaced(each.text, " ", "").find(text) != std::string::npos) return each;
  }
  return std::nullopt;
}

struct TextReaderTest : testing::Test {
  FakeClock clock;
  Base::Timer timer{clock};
  std::unique_ptr<TextReader> reader = makeTextReader(timer);
};

}  // namespace

TEST_F(TextReaderTest, FindsAKeyOnDarkAndLightGround) {
  for (auto [ground, colour] :
       {std::pair("#1e1e1e", "#d4d4d4"), std::pair("white", "black"), std::pair("#203070", "#c0a040")}) {
    Terminal terminal("Settings of the account\n\ntoken: " + key + " of today\n\nLast used on Monday\n", ground,
                      colour);
    Picture picture = terminal.picture();
    std::vector<TextLine> lines = reader->recognise(picture, {"en-US"});
    std::optional<TextLine> line = lineWith(lines, key);
    ASSERT_TRUE(line) << ground;
    const size_t from = line->text.find("ghp_");
    std::optional<Rectangle> box = line->boxOf(from, line->text.find(" of") - from);
    ASSERT_TRUE(box) << ground;
    EXPECT_GT(box->width, 300);
    EXPECT_LT(box->width, 340);

    // Covering the box takes the key away and nothing else.
    picture.fill(*box, {});
    lines = reader->recognise(picture, {"en-US"});
    EXPECT_FALSE(lineWith(lines, "7710c"));
    EXPECT_TRUE(lineWith(lines, "token:"));
    EXPECT_TRUE(lineWith(lines, "oftoday"));
    EXPECT_TRUE(lineWith(lines, "LastusedonMonday"));
  }
}

TEST_F(TextReaderTest, ReadsKorean) {
  Terminal terminal("Open the 설정 화면\n\n안녕하세요 세계\n", "white", "black");
  std::vector<TextLine> lines = reader->recognise(terminal.picture(), {"ko-KR", "en-US"});
  std::optional<TextLine> line = lineWith(lines, "세계");
  ASSERT_TRUE(line);
  std::optional<Rectangle> box = line->boxOf(line->text.find("세계"), std::string("세계").size());
  ASSERT_TRUE(box);
  EXPECT_GT(box->x, line->box.center().x);
  EXPECT_TRUE(lineWith(lines, "Openthe"));
}

TEST_F(TextReaderTest, ReadsOnAfterItLetGoOfItsEngines) {
  EXPECT_TRUE(reader->recognise(Picture(200, 100), {"en-US"}).empty());
  Terminal terminal("Settings of the account\n", "white", "black");
  EXPECT_TRUE(lineWith(reader->recognise(terminal.picture(), {"en-US"}), "Settings"));
  clock.advance(1000);
  EXPECT_TRUE(lineWith(reader->recognise(terminal.picture(), {"en-US"}), "Settings"));
  EXPECT_THROW(reader->recognise(terminal.picture(), {"xx-XX"}), std::runtime_error);
  EXPECT_TRUE(reader->recognise(Picture(), {"en-US"}).empty());
}

TEST(TextLine, KnowsNoPlaceAcrossATear) {
  TextLine line{.text = "abcd",
                .marks = {{0, 1, {0, 0, 5, 10}}, {1, 1, {5, 2, 5, 10}}, {2, 1, {8, 0, 5, 10}}, {3, 1, {13, 0, 5, 10}}},
                .tears = {2}};
  EXPECT_EQ(line.boxOf(0, 2), (Rectangle{0, 0, 10, 12}));
  EXPECT_EQ(line.boxOf(2, 2), (Rectangle{8, 0, 10, 10}));
  EXPECT_EQ(line.boxOf(1, 2), std::nullopt);
  EXPECT_EQ(line.boxOf(4, 2), std::nullopt);
}
