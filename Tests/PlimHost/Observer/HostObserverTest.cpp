#include "PlimHost/Observer/HostObserver.h"

#include <unistd.h>

#include <algorithm>

#include "Base/Threads/Timer.h"
#include "Desktop/Capture/Capture.h"
#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/PlainWindow.h"
#include "Desktop/Session/Session.h"
#include "Desktop/TextReader/TextReader.h"
#include "Fakes/TestDesktop.h"
#include "PlimHost/Capture/AgentCapture.h"

using namespace plim_host;

namespace {

struct HostObserverTest : TestDesktop {
  std::unique_ptr<Desktop::Capture> capture =
      Desktop::makeCapture(*windows, [](const Desktop::Window&) { return false; });
  Base::Timer timer{Base::monotonicClock()};
  std::unique_ptr<Desktop::TextReader> text = Desktop::makeTextReader(timer);
  std::unique_ptr<Desktop::Clipboard> clipboard = Desktop::makeClipboard();
  std::unique_ptr<Desktop::Session> session = Desktop::makeSession(System::ownEnvironment()["HOME"], [](auto&) {});
  AgentCapture shots{{policy, filter, *capture, *text, *windows, *apps,
                      [](auto&, auto) { return std::vector<PlimCore::AXNode::Rect>(); }}};
  HostObserver observer{{reader, shots, *apps, *windows, *input, *capture, *text, *clipboard, *session}};
};

}  // namespace

TEST_F(HostObserverTest, ListsTheApplicationsThatAPersonSwitchesTo) {
  TestApp fields = TestApp::own("QtFields"), editor("mousepad");
  fields.window();
  const uint32_t number = editor.window().number;
  PlainWindow ours({100, 100, 300, 200}, "plim vault");
  const std::vector<PlimMCP::RunningApp> all = observer.apps();
  EXPECT_EQ(all.size(), 2u);
  EXPECT_TRUE(std::ranges::none_of(all, [](const auto& each) { return each.pid == getpid(); }));
  auto found = std::ranges::find(all, "org.xfce.mousepad", &PlimMCP::RunningApp::bundleID);
  ASSERT_NE(found, all.end());
  ASSERT_EQ(found->windows.size(), 1u);
  EXPECT_EQ(found->windows.front().id, number);
}
