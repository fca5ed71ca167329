#include "Desktop/Clipboard/Clipboard.h"

#include <unistd.h>

#include <atomic>
#include <future>

#include "Base/Files/Files.h"
#include "Desktop/Clipboard/Reading.h"
#include "Desktop/Input/Input.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/X11/Connection.h"
#include "Fakes/TestApp.h"

using namespace Desktop;

TEST(Clipboard, HoldsTextsForOthers) {
  auto clipboard = makeClipboard(), other = makeClipboard();
  int64_t count = clipboard->changeCount();
  EXPECT_GT(count, 0);
  EXPECT_EQ(other->text(), std::nullopt);
  std::string large;
  while (large.size() < 3'000'000) large += "큰 텍스트 " + std::to_string(large.size()) + "\n";
  for (const std::string& text : {std::string("한글 🎉"), std::string("한글 🎉"), large, std::string()}) {
    clipboard->setText(text);
    EXPECT_TRUE(other->text() == text) << "a text of " << text.size();
    EXPECT_TRUE(eventually([&] { return clipboard->changeCount() == count + 1; })) << "the same text counts too";
    count++;
  }
  other->setText("from the other");
  EXPECT_EQ(clipboard->text(), "from the other");
  EXPECT_TRUE(eventually([&] { return clipboard->changeCount() == count + 1; }));
  other = nullptr;
  EXPECT_EQ(clipboard->text(), std::nullopt) << "it went with its program";
}

TEST(Clipboard, ExchangesLongTextsWithPrograms) {
  auto clipboard = makeClipboard();
  auto input = makeInput();
  auto press = [&](uint16_t code) {
    EXPECT_TRUE(input->key(code, true, Modifier::command) && input->key(code, false, Modifier::command));
  };
  constexpr uint16_t keyA = 0, keyC = 8, keyV = 9, keyS = 1;
  Base::Path file = Base::homeFolder() / "copied.txt";
  std::string text;
  for (int i = 0; text.size() < 1'000'000; i++) text += "줄 " + std::to_string(i) + "\n";
  Base::writeFile(file, text);
  TestApp app("mousepad", {"--disable-server", file});
  Window window = app.window();
  ASSERT_TRUE(eventually([&] { return makeWindows()->raise(window.number) == Code::ok; }));
  int64_t count = clipboard->changeCount();
  press(keyA);
  press(keyC);
  ASSERT_TRUE(eventually([&] { return clipboard->changeCount() > count; }));
  EXPECT_TRUE(clipboard->text() == text);

  text += "끝";
  clipboard->setText(text);
  press(keyA);
  press(keyV);
  EXPECT_TRUE(eventually([&] { return makeWindows()->window(window.number)->title->starts_with("*"); })) << "unsaved";
  press(keyS);
  EXPECT_TRUE(eventually([&] { return Base::readFile(file) == text; }));
}

TEST(Clipboard, MarksSecrets) {
  auto clipboard = makeClipboard();
  auto x = X11::Connection::open();
  xcb_window_t window = xcb_generate_id(*x);
  xcb_create_window(*x, 0, window, x->root(), 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0, 0, nullptr);
  auto mark = [&] {
    xcb_atom_t kind = x->atom("x-kde-passwordManagerHint");
    xcb_convert_selection(*x, window, x->atom("CLIPBOARD"), kind, kind, XCB_CURRENT_TIME);
    auto event = x->waitForEvent();
    return reinterpret_cast<xcb_selection_notify_event_t*>(event.get())->property != XCB_NONE;
  };
  clipboard->setText("plain");
  EXPECT_FALSE(mark());
  EXPECT_EQ(makeClipboard()->text(), "plain");
  clipboard->setText("hidden", {.secret = true});
  EXPECT_TRUE(mark());
  EXPECT_EQ(makeClipboard()->text(), std::nullopt);
}

namespace {

/// Tells whoever asked that the answer for a kind lies there; nowhere when there is none.
void tell(PlainWindow& holder, const xcb_selection_request_event_t& request, xcb_atom_t kind, xcb_atom_t place) {
  xcb_selection_notify_event_t told = {.response_type = XCB_SELECTION_NOTIFY,
                                       .time = request.time,
                                       .requestor = request.requestor,
                                       .selection = request.selection,
                                       .target = kind,
                                       .property = place};
  xcb_send_event(holder.x(), false, request.requestor, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&told));
  xcb_flush(holder.x());
}

}  // namespace

TEST(Clipboard, ReadsWhatAnotherCopiesMeanwhile) {
  auto clipboard = makeClipboard();
  PlainWindow before({0, 0, 20, 20}, "before");
  xcb_set_selection_owner(before.x(), before.number(), before.x().atom("CLIPBOARD"), XCB_CURRENT_TIME);
  before.x().synchronise();
  auto text = std::async(std::launch::async, [] { return makeClipboard()->text(); });
  for (bool isHolder = true; isHolder;) {
    auto event = before.x().waitForEvent();
    if ((event->response_type & 0x7f) != XCB_SELECTION_REQUEST) continue;
    auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(*event);
    isHolder = request.target != before.x().atom("UTF8_STRING");
    if (!isHolder) clipboard->setText("한글");
    tell(before, request, request.target, XCB_NONE);
  }
  EXPECT_EQ(text.get(), "한글");
}

TEST(Clipboard, TakesNoLateAnswerForAnother) {
  constexpr int questions = 5;  // for the text, and on both sides whether it is a secret
  PlainWindow holder({0, 0, 20, 20}, "slow");
  const xcb_atom_t text = holder.x().atom("UTF8_STRING");
  xcb_set_selection_owner(holder.x(), holder.number(), holder.x().atom("CLIPBOARD"), XCB_CURRENT_TIME);
  holder.x().synchronise();
  auto read = std::async(std::launch::async, [] { return makeClipboard()->text(); });
  for (int i = 0; i < questions;) {
    auto event = holder.x().waitForEvent();
    if ((event->response_type & 0x7f) != XCB_SELECTION_REQUEST) continue;
    auto& request = reinterpret_cast<const xcb_selection_request_event_t&>(*event);
    const bool isText = request.target == text;
    if (isText) {
      xcb_change_property(holder.x(), XCB_PROP_MODE_REPLACE, request.requestor, request.property, text, 8, 4, "slow");
    }
    tell(holder, request, holder.x().atom("text/html"), XCB_NONE);
    tell(holder, request, request.target, isText ? request.property : xcb_atom_t(XCB_NONE));
    i++;
  }
  EXPECT_EQ(read.get(), "slow");
}

TEST(Clipboard, KnowsWhoseTextIsThere) {
  using Selection = Clipboard::Selection;
  auto clipboard = makeClipboard();
  std::atomic<int32_t> asked = 0;
  clipboard->setText("for some", {.note = "ours", .mayHave = [&](int32_t pid) {
                                    asked = pid;
                                    return false;
                                  }});
  EXPECT_EQ(clipboard->note(), "ours");
  EXPECT_EQ(makeClipboard()->text(), std::nullopt);
  EXPECT_EQ(asked, getpid());
  EXPECT_FALSE(clipboard->lastCopy(Selection::copied));
  clipboard->setText("for all");
  EXPECT_EQ(clipboard->note(), std::nullopt);

  TestApp other("xclip", {"-selection", "clipboard", "-loops", "9", "-quiet", "-i", "/etc/hostname"});
  EXPECT_TRUE(eventually([&] { return clipboard->lastCopy(Selection::copied).has_value(); }));
  EXPECT_EQ(clipboard->lastCopy(Selection::copied)->pid, other.pid());
  EXPECT_EQ(clipboard->note(), std::nullopt);
  EXPECT_FALSE(clipboard->lastCopy(Selection::selected));

  // As KDE's, whose history is part of the program that shows the panels.
  PlainWindow panel({0, 0, 200, 30}, "panel");
  panel.setNumbers("_NET_WM_WINDOW_TYPE", XCB_ATOM_ATOM, {panel.x().atom("_NET_WM_WINDOW_TYPE_DOCK")});
  const int64_t count = clipboard->changeCount();
  xcb_set_selection_owner(panel.x(), panel.number(), panel.x().atom("CLIPBOARD"), XCB_CURRENT_TIME);
  panel.x().synchronise();
  EXPECT_TRUE(eventually([&] { return clipboard->changeCount() > count; }));
  EXPECT_EQ(clipboard->lastCopy(Selection::copied)->pid, other.pid());
}

/// Its program goes on with the other forms, as cells and files that were cut.
TEST(Clipboard, TakesOverWhatAnotherProgramCopied) {
  auto clipboard = makeClipboard();
  TestApp editor("mousepad", {"--disable-server", "/etc/hostname"});
  ASSERT_TRUE(eventually([&] { return makeWindows()->raise(editor.window().number) == Code::ok; }));
  auto input = makeInput();
  for (const uint16_t code : {0, 8}) {  // all of it
    EXPECT_TRUE(input->key(code, true, Modifier::command) && input->key(code, false, Modifier::command));
  }
  ASSERT_TRUE(eventually([&] { return clipboard->lastCopy(Clipboard::Selection::copied).has_value(); }));
  const Clipboard::Copy copy = *clipboard->lastCopy(Clipboard::Selection::copied);
  const std::vector<CopyForm> before = readForms("CLIPBOARD");
  std::atomic<bool> isOpen = true;
  clipboard->keepCopy([&](int32_t) { return isOpen.load(); });
  const std::vector<CopyForm> now = readForms("CLIPBOARD");
  ASSERT_EQ(now.size(), before.size());
  EXPECT_GT(now.size(), 3u);
  for (size_t i = 0; i < now.size(); i++) {
    EXPECT_EQ(std::tie(now[i].kind, now[i].type, now[i].unit),
              std::tie(before[i].kind, before[i].type, before[i].unit));
    EXPECT_EQ(*now[i].bytes, *before[i].bytes) << now[i].kind;
  }
  EXPECT_EQ(clipboard->text(), Base::readFile("/etc/hostname"));
  EXPECT_EQ(clipboard->lastCopy(Clipboard::Selection::copied)->pid, copy.pid);
  isOpen = false;
  EXPECT_EQ(makeClipboard()->text(), std::nullopt);
  EXPECT_TRUE(clipboard->lastCopy(Clipboard::Selection::copied)->isKept);

  TestApp history("xclip", {"-selection", "clipboard", "-loops", "9", "-quiet", "-i", "/etc/hostname"});
  EXPECT_TRUE(eventually([&] { return !clipboard->lastCopy(Clipboard::Selection::copied)->isKept; }));
  EXPECT_EQ(clipboard->lastCopy(Clipboard::Selection::copied)->at, copy.at) << "it was there before";
}
