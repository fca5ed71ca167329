#include "PlimHost/Capture/AgentCapture.h"

#include <gmock/gmock.h>
#include <unistd.h>

#include <random>

#include "Base/Text/Text.h"
#include "Base/Threads/Timer.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Secrets/SecretWords.h"
#include "PlimHost/Reader/ElementActs.h"
#include "PlimHost/Reader/SecretFrames.h"
#include "PlimHost/Windows/HiddenWindows.h"
#include "PlimHost/Windows/WindowCatalog.h"
#include "System/Processes/Programs.h"

using namespace plim_host;
using PlimMCP::ShotSource;

namespace {

/// Finds what any host hides in pictures.
struct CheckingFilter : PlainFilter {
  std::vector<Base::Range> runs(std::string_view read, const PlimCore::TextSource& from) const override {
    return rules->runs(read, from);
  }
  std::shared_ptr<PlimCore::RuleFilter> rules = PlimCore::RuleFilter::standard(PlimCore::Policy::standard());
};

struct AgentCaptureTest : TestDesktop {
  std::unique_ptr<Desktop::Capture> capture = Desktop::makeCapture(*windows, HiddenWindows::holds);
  Base::Timer timer{Base::monotonicClock()};
  std::unique_ptr<Desktop::TextReader> text = Desktop::makeTextReader(timer);
  AgentCapture shots{{policy, filter, *capture, *text, *windows, *apps,
                      [this](const Desktop::Rectangle& area, auto window) { return coversOf(reader, area, window); }}};

  /// The brightest part of a pixel; 0 is black.
  static int brightness(const Desktop::Picture& picture, Desktop::Point at) {
    const uint8_t* pixel = picture.pixels() + size_t(at.y) * picture.stride() + size_t(at.x) * 4;
    return std::max({pixel[0], pixel[1], pixel[2]});
  }
};

}  // namespace

TEST_F(AgentCaptureTest, ShowsTheScreenWithEverySecretCovered) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  std::string name = id(app, "AXTextField", "Name"), mail = id(app, "AXTextField", "mail address");
  setValue(reader, name, "hunter2");
  setValue(reader, mail, "no secret");
  auto middleOf = [&](const std::string& id) {
    Desktop::Rectangle frame = *reader.properties(id)->frame;
    return Desktop::Point{frame.x + 8, frame.center().y};
  };
  AgentCapture::Still still = shots.still({ShotSource::Front{}}, std::nullopt, 4000);
  EXPECT_EQ(still.picture.width(), 1280);
  EXPECT_GE(still.hidden, 1);
  // Above and below the letters the field itself is covered too.
  const Desktop::Rectangle other = *reader.properties(mail)->frame;
  const Desktop::Point secret = middleOf(name), plain{other.right() - 20, other.center().y};
  for (int y = -5; y <= 5; y++) EXPECT_EQ(brightness(still.picture, {secret.x, secret.y + y}), 0);
  EXPECT_GT(brightness(still.picture, plain), 200);

  Desktop::Rectangle frame = app.window().frame;
  AgentCapture::Still part = shots.still({ShotSource::Window{app.window().number}}, frame, 100);
  EXPECT_EQ(std::max(part.picture.width(), part.picture.height()), 100);
  EXPECT_EQ(part.geometry.originX, frame.x);
  EXPECT_EQ(failure([&] {
              shots.still({ShotSource::Front{}}, Desktop::Rectangle{5000, 0, 10, 10}, 100);
            }),
            "the region is outside what was captured");
}

TEST_F(AgentCaptureTest, ShowsNothingWhereSecretsCouldNotBeLookedFor) {
  const AgentCapture blind({policy, filter, *capture, *text, *windows, *apps,
                            [](const auto&, auto) -> Covers { throw std::runtime_error("no room"); }});
  EXPECT_EQ(failure([&] { shots.still({ShotSource::Front{}}, std::nullopt, 100); }), "");
  EXPECT_THROW(blind.still({ShotSource::Front{}}, std::nullopt, 100), std::runtime_error);
}

/// A dialog over a field with a secret can be read, one that lets the field through can not.
TEST_F(AgentCaptureTest, ShowsWhatLiesBeforeASecret) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  const std::string name = id(app, "AXTextField", "Name");
  setValue(reader, name, "hunter2");
  const Desktop::Rectangle field = *reader.properties(name)->frame;
  const Desktop::Point secret{field.x + 8, field.center().y};
  const auto shown = [&] { return shots.still({ShotSource::Front{}}, std::nullopt, 4000, false); };
  EXPECT_EQ(brightness(shown().picture, secret), 0);

  const std::string place = "+" + std::to_string(int(field.x) - 20) + "+" + std::to_string(int(field.y) - 40);
  TestApp dialog("xterm", {"-bg", "#3060c0", "-geometry", "60x9" + place, "-T", "Dialog", "-e", "sleep 100"});
  const uint32_t window = dialog.window("Dialog").number;
  ASSERT_TRUE(eventually([&] { return brightness(shown().picture, secret) == 0xc0; }));
  EXPECT_EQ(shown().hidden, 0);
  TestApp("xprop", {"-id", std::to_string(window), "-f", "_NET_WM_WINDOW_OPACITY", "32c", "-set",
                    "_NET_WM_WINDOW_OPACITY", "3000000000"})
      .process()
      .wait();
  for (int y = -5; y <= 5; y++) EXPECT_EQ(brightness(shown().picture, {secret.x, secret.y + y}), 0);
}

/// A terminal tells nothing of its text, and a reader of pictures takes letters for others and puts in blanks.
TEST_F(AgentCaptureTest, CoversEveryKeyInATerminal) {
  constexpr std::string_view letters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789";
  std::mt19937 random(20270101);
  CheckingFilter rules;
  AgentCapture own({policy, rules, *capture, *text, *windows, *apps,
                    [this](const Desktop::Rectangle& area, auto window) { return coversOf(reader, area, window); }});
  struct Case {
    const char *font, *size;
  };
  for (const Case& each : {Case{"DejaVu Sans Mono", "9"},
                           {"DejaVu Sans Mono", "11"},
                           {"DejaVu Sans Mono", "14"},
                           {"Noto Sans Mono CJK KR", "11"}}) {
    std::string keys;
    for (int line = 0; line < 20; line++) {
      keys += line % 2 ? "token: gh" : "GITHUB_TOKEN=gh";
      keys += "p_";
      for (int i = 0; i < 36; i++) keys += letters[random() % letters.size()];
      keys += "\n";
    }
    Base::writeFile(Base::homeFolder() / "keys", keys);
    TestApp terminal("xterm", {"-geometry", "80x24", "-fa", each.font, "-fs", each.size, "-T", "Keys", "-e",
                               "cat ~/keys; printf READY; exec sleep 100"});
    const uint32_t window = terminal.window("Keys").number;
    std::vector<Desktop::TextLine> shown;
    ASSERT_TRUE(eventually([&] {
      shown = text->recognise(own.still({ShotSource::Window{window}}, std::nullopt, 4000).picture, {"en-US"});
      return std::ranges::any_of(shown, [](const auto& line) { return line.text.find("READY") != std::string::npos; });
    }));
    // A narrow part shows pieces that do not look like a key, and is covered as the whole is.
    constexpr double left = 150, width = 70;
    const Desktop::Rectangle frame = terminal.window().frame;
    const Desktop::Picture whole = own.still({ShotSource::Window{window}}, std::nullopt, 4000, false).picture,
                           part =
                               own.still({ShotSource::Window{window}},
                                         Desktop::Rectangle{frame.x + left, frame.y, width, frame.height}, 4000, false)
                                   .picture;
    int covered = 0, open = 0;
    for (int y = 0; y < part.height(); y++) {
      const auto isBlack = [&](const Desktop::Picture& picture, double from) {
        int x = 0;
        while (x < width && brightness(picture, {from + x, double(y)}) == 0) x++;
        return x == width;
      };
      if (!isBlack(whole, left)) continue;
      covered++;
      open += !isBlack(part, 0);
    }
    EXPECT_GT(covered, 100) << each.font << each.size;
    EXPECT_LT(open, covered / 10) << each.font << each.size;
    for (const Desktop::TextLine& line : shown) {
      for (std::string_view word : Base::words(line.text)) {
        EXPECT_LT(PlimCore::SecretWords::withoutWords(word), 8u) << each.font << " " << each.size << ": " << line.text;
      }
    }
  }
}

/// An agent can make a window so narrow that each line has a few letters of a key.
TEST_F(AgentCaptureTest, CoversAKeyThatIsBrokenIntoLines) {
  CheckingFilter rules;
  AgentCapture own({policy, rules, *capture, *text, *windows, *apps,
                    [this](const Desktop::Rectangle& area, auto window) { return coversOf(reader, area, window); }});
  const std::string key = "ghp_Kx7RmTq2WvZd9HsLbN4cYfJp6GuEa3XhRk8w";
  TestApp terminal("xterm", {"-geometry", "9x12", "-fa", "DejaVu Sans Mono", "-fs", "14", "-T", "Keys", "-e",
                             "printf '" + key + "\\nREADY'; exec sleep 100"});
  const uint32_t window = terminal.window("Keys").number;
  std::vector<Desktop::TextLine> shown;
  ASSERT_TRUE(eventually([&] {
    shown = text->recognise(own.still({ShotSource::Window{window}}, std::nullopt, 4000).picture, {"en-US"});
    return std::ranges::any_of(shown, [](const auto& line) { return line.text.find("READY") != std::string::npos; });
  }));
  for (const Desktop::TextLine& line : shown) {
    EXPECT_TRUE(line.text.size() < 4 || key.find(line.text) == std::string::npos) << line.text;
  }
}

/// An agent can push a window over the edge and read it piece by piece.
TEST_F(AgentCaptureTest, ShowsNoKeyInASlitOfAWindow) {
  CheckingFilter rules;
  AgentCapture own({policy, rules, *capture, *text, *windows, *apps,
                    [this](const Desktop::Rectangle& area, auto window) { return coversOf(reader, area, window); }});
  TestApp terminal("xterm", {"-geometry", "60x12", "-bg", "white", "-fa", "DejaVu Sans Mono", "-fs", "11", "-T", "Keys",
                             "-e", "printf '\\n\\nghp_Kx7RmTq2WvZd9HsLbN4cYfJp6GuEa3XhRk8w'; exec sleep 100"});
  const uint32_t window = terminal.window("Keys").number;
  const auto shownAt = [&](const char* x) {
    TestApp("xdotool", {"windowmove", std::to_string(window), x, "300"}).process().wait();
    EXPECT_TRUE(eventually([&] { return std::abs(windows->window(window)->frame.x - std::stod(x)) < 20; }));
    const Desktop::Picture screen = own.still({ShotSource::Front{}}, std::nullopt, 4000, false).picture;
    const Desktop::Rectangle frame = windows->window(window)->frame;
    int dark = 0;  // rows without a light place
    for (int y = int(frame.y) + 30; y < frame.bottom() - 10; y++) {
      int x = int(frame.x) + 10;
      while (x < frame.x + 60 && brightness(screen, {double(x), double(y)}) == 0) x++;
      dark += x >= frame.x + 60;
    }
    return dark;
  };
  for (const char* x : {"700", "1200"}) {
    const int dark = shownAt(x);
    EXPECT_GT(dark, 10) << "the key is covered at " << x;
    EXPECT_LT(dark, 60) << "and nothing else";
  }
}

TEST_F(AgentCaptureTest, CoversTheSecretsOfWindowsOutOfSight) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  const std::string name = id(app, "AXTextField", "Name");
  setValue(reader, name, "hunter2");
  const Desktop::Rectangle field = *reader.properties(name)->frame;
  const Desktop::Window window = app.window();
  EXPECT_GE(shots.still({ShotSource::Window{window.number}}, std::nullopt, 4000).hidden, 1);
  windows->minimise(window.number, true);
  ASSERT_TRUE(eventually([&] { return !windows->window(window.number)->onScreen; }));
  AgentCapture::Still still = shots.still({ShotSource::Window{window.number}}, std::nullopt, 4000);
  EXPECT_GE(still.hidden, 1);
  const Desktop::Point secret{field.x + 8 - window.frame.x, field.center().y - window.frame.y};
  for (int y = -5; y <= 5; y++) EXPECT_EQ(brightness(still.picture, {secret.x, secret.y + y}), 0);
}

/// What was looked through lay elsewhere than what the picture shows.
TEST_F(AgentCaptureTest, TakesAnotherPictureOfWhatHasMoved) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  setValue(reader, id(app, "AXTextField", "Name"), "hunter2");
  const Desktop::Window window = app.window();
  int looks = 0;
  AgentCapture moving({policy, filter, *capture, *text, *windows, *apps, [&](const auto& area, auto only) {
                         const Covers covers = coversOf(reader, area, only);
                         if (looks++ == 0) windows->move(window.number, {window.frame.x + 150, window.frame.y});
                         eventually([&] { return app.window().frame.x != window.frame.x; });
                         return covers;
                       }});
  const AgentCapture::Still still = moving.still({ShotSource::Window{window.number}}, std::nullopt, 4000);
  EXPECT_EQ(looks, 2);
  EXPECT_EQ(still.geometry.originX, app.window().frame.x);
  EXPECT_GE(still.hidden, 1);
}

TEST_F(AgentCaptureTest, ThePersonsOwnWindowsAreNotThere) {
  PlainWindow vault({200, 200, 300, 200}, "Vault");
  vault.setText("WM_WINDOW_ROLE", std::string(HiddenWindows::role));
  PlainWindow turn({200, 500, 300, 200}, "Tab");
  turn.setText("WM_WINDOW_ROLE", std::string(HiddenWindows::role));
  PlainWindow other({700, 200, 300, 200}, "other");
  for (PlainWindow* each : {&vault, &turn, &other}) {
    uint32_t white = 0xffffff;
    xcb_change_window_attributes(each->x(), each->number(), XCB_CW_BACK_PIXEL, &white);
    xcb_clear_area(each->x(), 0, each->number(), 0, 0, 0, 0);
    each->x().synchronise();
  }
  Desktop::Picture screen;
  EXPECT_TRUE(eventually([&] {
    screen = shots.still({ShotSource::Front{}}, std::nullopt, 4000).picture;
    return brightness(screen, windows->window(other.number())->frame.center()) > 200;
  }));
  for (PlainWindow* each : {&vault, &turn}) {
    EXPECT_LT(brightness(screen, windows->window(each->number())->frame.center()), 200);
  }
  for (PlainWindow* each : {&vault, &other}) {
    EXPECT_EQ(failure([&] { shots.still({ShotSource::Window{each->number()}}, std::nullopt, 100); }),
              "no window " + std::to_string(each->number()) + "; list_apps with app shows the current ids");
  }
}

TEST_F(AgentCaptureTest, NobodySeesWhatThePersonTellsPlimInAnotherProcess) {
  const Base::Path copy = Base::homeFolder() / "copy" / System::programOf(getpid()).filename();
  Base::makeFolders(copy.parent_path(), 0700);
  std::filesystem::copy_file(System::companion("QtFields"), copy);
  TestApp other(copy);
  const std::string wish = R"({"password":{"sites":["a.example"]}})";
  TestApp sheet("sh", {"-c", "echo '" + wish + "' > ~/wish; exec \"$0\" < ~/wish", System::companion("plim-autofill")});
  for (TestApp* each : {&other, &sheet}) {
    const Desktop::Window window = each->window();
    EXPECT_THAT(failure([&] { reader.read({.window = window.number}); }), testing::HasSubstr("plim's own windows"));
  }
  EXPECT_THAT(failure([&] { shots.still({ShotSource::Window{sheet.window().number}}, std::nullopt, 100); }),
              testing::HasSubstr("no window"));
  EXPECT_TRUE(WindowCatalog::read(*windows, *apps, policy).empty()) << "devices get pictures of all that it lists";
}
