#include "plim-host/Devices/ConnectedReads.h"

#include <gmock/gmock.h>

#include "Desktop/Clipboard/Clipboard.h"
#include "Desktop/Windows/Windows.h"
#include "Fakes/FakeHost.h"
#include "Fakes/TestApp.h"
#include "plim-host/Devices/MacMenus.h"

using namespace plim_host;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

struct ConnectedReadsTest : FakeHost {
  /// Handles what is posted until a device heard this.
  std::string heard(const std::string& start, const std::string& part) {
    std::string found;
    EXPECT_TRUE(eventually([&] {
      while (std::optional<Event> event = events.takeNow()) event->handle(host);
      for (const std::string& each : sent) {
        if (each.starts_with(start) && each.find(part) != std::string::npos) found = each;
      }
      return !found.empty();
    })) << start
        << part;
    return found;
  }
};

TEST_F(ConnectedReadsTest, TellDevicesWhatIsOnTheDesktop) {
  TestApp app("mousepad");
  const uint32_t window = app.window().number;
  startReads(host);
  startReads(host);
  heard("1 12 ", "");
  heard("1 8 ", "PNG");
  heard("1 18 ", "\"id\":" + std::to_string(window) + ",\"title\":");
  heard("1 20 ", "JFIF");
  desktop.clipboard->setText("from a person");
  heard("1 24 ", "from a person");
  endReads(host);
  EXPECT_TRUE(eventually([&] { return host.work.running() == 0; }));
  while (events.takeNow()) {
  }
  sent.clear();
  EXPECT_FALSE(host.reads);
  EXPECT_FALSE(eventually([&] { return events.takeNow().has_value(); }, std::chrono::seconds(1))) << "nobody reads on";

  startReads(host);
  heard("1 18 ", "\"id\":" + std::to_string(window));
}

TEST_F(ConnectedReadsTest, SendMenusToTheDeviceThatAsks) {
  TestApp app("mousepad");
  const uint32_t window = app.window().number;
  EXPECT_TRUE(eventually([&] {
    desktop.windows->raise(window);
    sent.clear();
    sendMenu(host, {"File"}, 2);
    return heard("2 36 ", "").find("problem") == std::string::npos;
  }));
  std::string menu = sent.back();
  EXPECT_THAT(menu, StartsWith(R"(2 36 {"app":"Mousepad","items":[{"enabled":)"));
  EXPECT_THAT(menu,
              HasSubstr(R"({"enabled":true,"path":["File","Save As..."],"shortcut":"cmd+shift+s","submenu":false})"));
  EXPECT_THAT(menu, testing::EndsWith(R"("path":["File"]})"));

  sent.clear();
  sendMenu(host, {"No such menu"}, 1);
  EXPECT_THAT(heard("1 36 ", ""), HasSubstr(R"("items":[],"path":["No such menu"],"problem":")"));
}

}  // namespace
