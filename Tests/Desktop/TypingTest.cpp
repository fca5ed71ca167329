#include <xcb/xinput.h>
#include <xcb/xtest.h>
#define explicit explicit_  // a field of a struct there
#include <xcb/xkb.h>
#undef explicit

#include <atomic>
#include <thread>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Input/KeyMap.h"
#include "Desktop/Rerun.h"
#include "Desktop/X11/Connection.h"
#include "Fakes/TestApp.h"

using namespace Desktop;

namespace {

constexpr uint64_t control = Modifier::control;
constexpr uint16_t keyA = 0, keyS = 1, keyD = 2, returnKey = 36, shiftKey = 56, capsLock = 57;

/// Korean, capitals, signs, letters with accents and an emoji; the backspace takes a character away.
const std::string text =
    "안녕하세요, Hello WORLD! 닭갈비 값은 12,000원 (₩) – “Ünïcödé” ~`@#$%^&*_+-={}[]|\\:;\"'<>?/ 🎉 q\b끝";
const std::string arrived = Base::replaced(text, "q\b", "");

/// Keeps every core busy.
class Load {
 public:
  Load() {
    for (unsigned i = 0; i < std::thread::hardware_concurrency(); i++) {
      threads_.emplace_back([this] {
        while (!over_) continue;
      });
    }
  }
  ~Load() {
    over_ = true;
    for (std::thread& each : threads_) each.join();
  }

 private:
  std::atomic<bool> over_ = false;
  std::vector<std::thread> threads_;
};

/// All that the server knows of each keyboard.
std::string keyboard() {
  Base::Path file = Base::homeFolder() / "keyboard.xkb";
  std::string all;
  for (uint16_t each : keyboards(*X11::shared())) {
    std::string command = "xkbcomp -w0 -i " + std::to_string(each) + " $DISPLAY " + file.string();
    EXPECT_EQ(system(command.c_str()), 0);
    all += Base::readFile(file).value_or("");
  }
  return all;
}

struct TypingTest : testing::Test {
  std::unique_ptr<Input> input = makeInput();
  std::unique_ptr<Windows> windows = makeWindows();
  Base::Path file = Base::homeFolder() / testing::UnitTest::GetInstance()->current_test_info()->name();

  /// The manager gives the keyboard of a window that went away to another, a while later.
  void SetUp() override {
    ASSERT_TRUE(eventually([&] { return windows->windows(false).empty() && !windows->active(); }));
  }

  void press(uint16_t code, uint64_t modifiers = 0) {
    EXPECT_TRUE(input->key(code, true, modifiers) && input->key(code, false, modifiers));
  }
  void click(const Window& window) {
    ASSERT_TRUE(eventually([&] { return windows->raise(window.number) == Code::ok; }));
    Point middle = windows->window(window.number)->frame.center();  // the manager may have moved it since it came up
    EXPECT_TRUE(input->button(middle, Button::left, true, 1) && input->button(middle, Button::left, false, 1));
  }
  std::string title(const Window& window) {
    std::optional<Window> now = windows->window(window.number);
    return now ? now->title.value_or("") : "";
  }
  /// Waits for what a program saves.
  testing::AssertionResult saves(const std::string& expected) {
    std::string last;
    if (eventually([&] { return (last = Base::readFile(file).value_or("")) == expected; })) {
      return testing::AssertionSuccess();
    }
    std::optional<Window> front = windows->active();
    return testing::AssertionFailure() << "it holds: " << last << "\nin front is "
                                       << (front ? title(*front) : "nothing");
  }
  /// An editor with an empty file, in front.
  void openEditor() {
    Base::writeFile(file, "");
    editor.emplace("mousepad", std::vector<std::string>{"--disable-server", file});
    click(editor->window());
  }
  std::optional<TestApp> editor;
};

}  // namespace

TEST_F(TypingTest, ArrivesExactlyInGTK) {
  openEditor();
  Load load;
  EXPECT_TRUE(input->type(text + "\t1\r\n2\n"));
  press(keyS, control);
  EXPECT_TRUE(saves(arrived + "\t1\n2\n"));
}

TEST_F(TypingTest, ArrivesExactlyInQt) {
  Base::writeFile(file, "");
  TestApp app("featherpad", {"--standalone", file});
  click(app.window());
  Load load;
  EXPECT_TRUE(input->type(text));
  press(keyS, control);
  EXPECT_TRUE(saves(arrived + "\n")) << "the editor itself ends the last line";
}

TEST_F(TypingTest, ArrivesExactlyInATerminal) {
  TestApp app("xterm", {"-e", "sh", "-c", "stty -echo; exec cat > " + file.string()});
  click(app.window());
  ASSERT_TRUE(eventually([&] { return std::filesystem::exists(file); }));
  EXPECT_TRUE(input->type(text + "\n"));
  press(keyD, control);
  EXPECT_TRUE(saves(arrived + "\n"));
}

TEST_F(TypingTest, ArrivesExactlyInChromium) {
  TestApp app = TestApp::chromium(
      "data:text/html,<title>page</title><textarea onfocus='document.title=`ready`' style='width:100%25;height:90vh' "
      "oninput='document.title=encodeURIComponent(value)'>");
  Window window = app.window("page");
  ASSERT_TRUE(eventually([&] {
    click(window);  // bars at the top may still push the page down
    return title(window).starts_with("ready");
  }));
  // The second text comes as soon as the first was read: it finds the keys lent anew.
  for (std::string more : {"1", "2"}) {
    EXPECT_TRUE(input->type(text + more));
    std::string expected = Base::percentEncoded(arrived + more, "!*'()") + " - ";
    EXPECT_TRUE(eventually([&] { return title(window).starts_with(expected); })) << title(window);
    press(keyA, control);
  }
}

/// Pages look at the keys, and some fields take no others.
TEST_F(TypingTest, PressesTheKeysThatAPersonWould) {
  TestApp app = TestApp::chromium(
      "data:text/html,<title>page</title><input onfocus='document.title=`ready`' style='width:100%25;height:90vh' "
      "onkeydown='document.title%2B=event.key%2Bevent.code[3]'>");
  Window window = app.window("page");
  ASSERT_TRUE(eventually([&] {
    click(window);
    return title(window).starts_with("ready");
  }));
  EXPECT_TRUE(input->type("a7"));
  EXPECT_TRUE(eventually([&] { return title(window).starts_with("readyaA7i"); })) << title(window);
}

TEST_F(TypingTest, IsNotChangedByLayoutCapsLockOrShift) {
  openEditor();
  auto x = X11::Connection::open();
  auto lock = [&](bool caps, uint8_t layout) {
    uint8_t modifiers = caps ? XCB_MOD_MASK_LOCK : 0;
    xcb_xkb_latch_lock_state(*x, XCB_XKB_ID_USE_CORE_KBD, XCB_MOD_MASK_LOCK, modifiers, true, layout, 0, false, 0);
    x->synchronise();
  };
  auto state = [&] { return X11_ASK(*x, xkb_get_state, XCB_XKB_ID_USE_CORE_KBD); };
  ASSERT_EQ(system("setxkbmap us,ru"), 0);
  lock(true, 0);
  EXPECT_TRUE(input->type("Caps Lock, 한글\n"));
  EXPECT_EQ(state()->lockedMods, XCB_MOD_MASK_LOCK) << "it is on again";
  lock(false, 1);
  press(keyA);  // what the person would get
  EXPECT_TRUE(input->type(" Layout, 한글\n"));
  EXPECT_EQ(state()->group, 1);
  lock(false, 0);
  EXPECT_TRUE(input->key(shiftKey, true, Modifier::shift));
  EXPECT_TRUE(input->type("Own shift, 한글\n"));
  EXPECT_EQ(state()->mods, XCB_MOD_MASK_SHIFT);
  EXPECT_TRUE(input->key(shiftKey, false, 0));
  constexpr uint8_t rightShift = 62;
  xcb_test_fake_input(*x, XCB_KEY_PRESS, rightShift, 0, 0, 0, 0, 0), x->synchronise();
  EXPECT_TRUE(input->type("Shift, 한글"));
  xcb_test_fake_input(*x, XCB_KEY_RELEASE, rightShift, 0, 0, 0, 0, 0), x->synchronise();
  press(keyS, control);
  EXPECT_TRUE(saves("Caps Lock, 한글\nф Layout, 한글\nOwn shift, 한글\nShift, 한글"));
  ASSERT_EQ(system("setxkbmap us"), 0);
}

TEST_F(TypingTest, TakesTextsWithMoreCharactersThanThereAreKeys) {
  openEditor();
  std::string all;
  for (char32_t each = U'가'; each < U'가' + 200; each++) all += Base::utf8(each);
  auto ready = input->prepare(all);
  for (size_t i = 0; i < all.size(); i += 60) {
    EXPECT_TRUE(input->type(all.substr(i, 60)));
    const std::optional<KeyMap> now = KeyMap::read(*X11::shared(), XCB_XKB_ID_USE_CORE_KBD);
    ASSERT_TRUE(now);
    EXPECT_TRUE(std::ranges::all_of((*now)[8].keysyms, [](uint32_t each) { return each == 0; }))
        << "input methods take this key for none";
  }
  press(keyS, control);
  EXPECT_TRUE(saves(all));
}

TEST_F(TypingTest, KeepsClearOfKeysOnWhichTheDesktopWaits) {
  openEditor();
  const std::shared_ptr<X11::Connection> desktop = X11::Connection::open();
  const std::optional<KeyMap> map = KeyMap::read(*desktop, keyboards(*desktop).front());
  ASSERT_TRUE(map);
  constexpr uint32_t any = XCB_INPUT_MODIFIER_MASK_ANY, presses = XCB_INPUT_XI_EVENT_MASK_KEY_PRESS;
  for (int code = map->first(); code <= map->last(); code++) {
    const uint32_t says = (*map)[code].keysyms.empty() ? 0 : (*map)[code].keysyms[0];
    if (says < 0x1008ff00 || says > 0x1008ffff) continue;  // volume, brightness and their like
    if (code % 2) {
      xcb_grab_key(*desktop, false, desktop->root(), XCB_MOD_MASK_ANY, code, XCB_GRAB_MODE_ASYNC, XCB_GRAB_MODE_ASYNC);
      continue;
    }
    const auto answer = X11_ASK(*desktop, input_xi_passive_grab_device, XCB_CURRENT_TIME, desktop->root(), XCB_NONE,
                                code, map->keyboard(), 1, 1, XCB_INPUT_GRAB_TYPE_KEYCODE, XCB_INPUT_GRAB_MODE_22_ASYNC,
                                XCB_INPUT_GRAB_MODE_22_ASYNC, false, &presses, &any);
    ASSERT_TRUE(answer && answer->num_modifiers == 0) << code;
  }
  desktop->synchronise();
  EXPECT_TRUE(input->type(text));
  press(keyS, control);
  EXPECT_TRUE(saves(arrived));
}

TEST_F(TypingTest, LeavesTheKeyboardAsItWas) {
  ASSERT_EQ(system("setxkbmap de,ru -option grp:alt_shift_toggle"), 0);
  std::string before = keyboard();
  EXPECT_TRUE(input->type(text));
  EXPECT_NE(keyboard(), before);
  EXPECT_TRUE(eventually([&] { return keyboard() == before; }));

  EXPECT_TRUE(input->type(text));
  input = makeInput();
  EXPECT_EQ(keyboard(), before) << "the end of the host comes right after the text";

  // A second keyboard with a layout of its own.
  std::string device = std::to_string(keyboards(*X11::shared()).back());
  ASSERT_EQ(system(("setxkbmap -device " + device + " fr").c_str()), 0);
  before = keyboard();
  EXPECT_EQ(rerun("TypingTest.DISABLED_CrashesAfterwards"), killed);
  EXPECT_NE(keyboard(), before);
  EXPECT_TRUE(eventually([&] { return makeInput()->allowed() && keyboard() == before; }));
  EXPECT_EQ(system("setxkbmap us -option"), 0);
}

TEST_F(TypingTest, DISABLED_CrashesAfterwards) {
  if (input->type(text)) ::raise(SIGKILL);
}

TEST_F(TypingTest, FindsShortcutsOnOtherLayouts) {
  openEditor();
  EXPECT_TRUE(input->type("one"));
  ASSERT_EQ(system("setxkbmap fr"), 0);
  press(keyA, Modifier::command);  // where others have Q
  press(keyS, Modifier::command);
  ASSERT_TRUE(saves("one"));
  EXPECT_TRUE(input->type("two"));
  press(keyS, Modifier::command);
  EXPECT_TRUE(saves("two"));
  ASSERT_EQ(system("setxkbmap us"), 0);
}
