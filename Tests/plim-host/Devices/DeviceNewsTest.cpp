#include "plim-host/Devices/DeviceNews.h"

#include <gmock/gmock.h>

#include "Base/Text/Coding.h"
#include "Fakes/FakeHost.h"
#include "Fakes/SilentLink.h"
#include "PlimCore/Person/PromptDesk.h"
#include "plim-host/Devices/Cards.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/DesktopShown.h"

using namespace plim_host;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct DeviceNewsTest : FakeHost {
  DeviceNewsTest() { host.clients.at(2).language = PlimWords::Lang::en; }

  /// What the event makes the first device hear.
  std::vector<std::string> hears(const Event& event) {
    sent.clear();
    event.handle(host);
    std::vector<std::string> first;
    for (const std::string& each : sent) {
      if (each.starts_with("1 ")) first.push_back(each.substr(2));
    }
    return first;
  }
};

TEST_F(DeviceNewsTest, TellsWindowsOnlyWhenTheyChange) {
  CatalogWindow mail{.id = 7, .title = "Inbox", .app = "Mail", .bundleID = "org.mail", .frame = {0, 0, 640.5, 479.4}};
  CatalogWindow note{.id = 3, .app = "Notes"};
  Desktop::Display display{.id = 1, .name = "HDMI-1", .frame = {-1920, 0, 1920, 1080}, .main = true};
  EXPECT_THAT(hears(windowsRead({mail, note}, {display})),
              ElementsAre(R"(18 {"displays":[{"height":1080,"id":1,"main":true,"name":"HDMI-1","plim":false,)"
                          R"("width":1920,"x":-1920,"y":0}],"windows":[)"
                          R"({"app":"Mail","bundleID":"org.mail","height":479,"id":7,"title":"Inbox","width":641},)"
                          R"({"app":"Notes","height":0,"id":3,"width":0}]})"));
  EXPECT_THAT(hears(windowsRead({note, mail}, {display})), IsEmpty()) << "another one in front moves none in the list";
  EXPECT_EQ(hears(windowsRead({note}, {display})).size(), 1u);
}

/// A phone on a train dials anew each time that its line breaks.
TEST_F(DeviceNewsTest, ADeviceIsThereOnceAfterItsLineBroke) {
  const auto old = std::make_shared<SilentLink>(), other = std::make_shared<SilentLink>();
  host.clients.at(1).link = old;
  host.clients.at(2).link = other;
  host.clients.at(1).key = "phone";
  host.clients.at(2).key = "tablet";
  const auto there = [&] {
    tick({}).handle(host);
    return host.clients.size();
  };
  other->silent = 0;
  EXPECT_EQ(there(), 2u) << "nobody took the place of the phone";
  host.clients.at(2).key = "phone";
  old->silent = 1;
  EXPECT_EQ(there(), 2u) << "it may come back";
  old->silent = 30;
  EXPECT_EQ(there(), 1u);
  EXPECT_TRUE(host.clients.contains(2));
}

TEST_F(DeviceNewsTest, TellsPromptsInTheDevicesLanguage) {
  const PlimCore::PersonPrompt prompt{"Keyring", "Password?", {"Cancel", "Unlock"}, true};
  EXPECT_THAT(
      hears(promptsRead({prompt})),
      ElementsAre(R"(25 {"app":"Keyring","buttons":["Cancel","Unlock"],"field":true,"id":1,"text":"Password?"})"));
  EXPECT_THAT(hears(promptsRead({prompt})), IsEmpty());
  host.desk.choose(1, 1);
  EXPECT_THAT(
      hears(promptsRead({prompt})),
      ElementsAre(
          R"(25 {"app":"Keyring","buttons":[],"id":2,"note":"눌렀지만 컴퓨터가 받지 않았어요. 컴퓨터에서 직접 답해 )"
          R"(주세요.","text":"Password?"})"));
  EXPECT_THAT(sent.back(), testing::HasSubstr("Pressed"));
  EXPECT_THAT(hears(promptsRead({})), ElementsAre(R"(27 {"id":2})"));
}

TEST_F(DeviceNewsTest, TellsTheRestAsItComes) {
  EXPECT_THAT(hears(copied("a/b")), ElementsAre(R"(24 {"text":"a\/b"})"));
  EXPECT_THAT(hears(windowPictured({0x41424344, "jpeg"})), ElementsAre("20 ABCDjpeg"));
  EXPECT_THAT(hears(tick({})), ElementsAre("12 "));
  const PlimProtocol::CursorShape shape{.width = 1, .height = 1, .png = "png"};
  EXPECT_THAT(hears(tick({{{}, shape}})), ElementsAre("12 ", "8 " + shape.encoded()));
  EXPECT_EQ(host.desktopShown.cursorShape, shape);
}

}  // namespace
