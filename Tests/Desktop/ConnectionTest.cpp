#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Input/Input.h"
#include "Desktop/Rerun.h"
#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"
#include "Fakes/Eventually.h"

using namespace Desktop;

namespace {

/// An X server without anything on it. Its display has the given number, or a free one.
class Server {
 public:
  explicit Server(std::string number = "") : pipe_(System::Pipe::make()) {
    std::vector<std::string> arguments = {"-displayfd", "3", "-noreset", "-nolisten", "tcp"};
    if (!number.empty()) arguments.insert(arguments.begin(), ":" + number);
    child_.emplace(System::Launch{.program = "Xvfb",
                                  .arguments = arguments,
                                  .environment = {},
                                  .folder = {},
                                  .descriptors = {{3, pipe_.writing.get()}}});
    pipe_.writing.close();
    char digits[16] = "";
    EXPECT_GT(read(pipe_.reading.get(), digits, sizeof digits - 1), 0);
    this->number = Base::trimmed(digits);
  }

  std::string number;

 private:
  System::Pipe pipe_;
  std::optional<System::Child> child_;
};

}  // namespace

TEST(Connection, ReadsTheDesktop) {
  auto x = X11::shared();
  ASSERT_TRUE(x);
  EXPECT_EQ(x->name(x->atom("_NET_WM_NAME")), "_NET_WM_NAME");
  auto manager = X11::Property(*x, x->root(), "_NET_SUPPORTING_WM_CHECK").number();
  ASSERT_TRUE(manager);
  EXPECT_EQ(X11::Property(*x, *manager, "_NET_WM_NAME").bytes(), "Openbox");
  EXPECT_EQ(X11::Property(*x, x->root(), "_NOT_THERE").bytes(), std::nullopt);
  EXPECT_GT(X11::processesOf(*x, {*manager})[0], 1);
}

/// One that comes while requests leave is read with them.
TEST(Connection, MissesNoEvent) {
  const auto own = X11::Connection::open(), other = X11::Connection::open();
  ASSERT_TRUE(own && other);
  const xcb_window_t window = own->hidden();
  const uint32_t changes = XCB_EVENT_MASK_PROPERTY_CHANGE;
  xcb_change_window_attributes(*own, window, XCB_CW_EVENT_MASK, &changes);
  ASSERT_TRUE(own->synchronise());
  using Moment = X11::Connection::Moment;
  for (int i = 0; i < 5'000; i++) {
    xcb_change_property(*other, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 1, "a");
    xcb_flush(*other);
    const Moment begin = Moment::clock::now() + std::chrono::microseconds(i % 200);
    while (Moment::clock::now() < begin) continue;
    xcb_no_operation(*own);
    ASSERT_TRUE(own->waitForEvent(Moment::clock::now() + std::chrono::seconds(20))) << i;
  }
}

TEST(Connection, MayBeMissing) {
  System::Environment environment = System::ownEnvironment();
  environment.erase("DISPLAY");
  EXPECT_TRUE(rerun("Connection.DISABLED_IsMissing", environment).good());
}

TEST(Connection, DISABLED_IsMissing) {
  auto windows = makeWindows();
  EXPECT_TRUE(windows->windows(false).empty() && windows->displays().empty() && !windows->active());
  EXPECT_EQ(windows->raise(1), Code::gone);
  EXPECT_EQ(windows->cannotMakeDisplay(1, 1).size(), 1u);
  EXPECT_THROW(windows->makeDisplay("plim", 1, 1), DisplayRefused);
  auto input = makeInput();
  EXPECT_FALSE(input->allowed() || input->move({1, 1}) || input->key(0, true, 0) || input->type("a"));
  EXPECT_EQ(input->pointer(), std::nullopt);
  EXPECT_EQ(input->hotKeys().size(), 10u);
  auto clipboard = makeClipboard();
  clipboard->setText("a");
  EXPECT_EQ(clipboard->text(), std::nullopt);
  EXPECT_EQ(clipboard->changeCount(), 0);
}

TEST(Connection, OutlivesTheServer) { EXPECT_TRUE(rerun("Connection.DISABLED_LosesTheServer").good()); }

TEST(Connection, DISABLED_LosesTheServer) {
  std::optional<Server> server(std::in_place);
  std::string number = server->number;
  setenv("DISPLAY", (":" + number).c_str(), true);
  auto windows = makeWindows();
  auto input = makeInput();
  auto clipboard = makeClipboard();
  clipboard->setText("before");
  EXPECT_EQ(windows->displays().size(), 1u);
  EXPECT_TRUE(input->type("a"));
  int64_t count = clipboard->changeCount();

  server.reset();
  EXPECT_TRUE(windows->displays().empty());
  EXPECT_FALSE(input->type("a"));
  EXPECT_TRUE(eventually([&] { return clipboard->changeCount() == 0; }));
  EXPECT_EQ(clipboard->text(), std::nullopt);

  server.emplace(number);
  EXPECT_TRUE(eventually([&] { return windows->displays().size() == 1; })) << "it looks again after a second";
  EXPECT_TRUE(input->type("a"));
  EXPECT_GT(clipboard->changeCount(), count);
}
