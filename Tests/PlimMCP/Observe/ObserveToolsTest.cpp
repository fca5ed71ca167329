#include "PlimMCP/Observe/ObserveTools.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Fakes/FakeRunner.h"
#include "Fakes/FakeWindow.h"

using namespace PlimMCP;
using testing::HasSubstr;

namespace {

struct ObserveTools : testing::Test {
  FakeRunner fake;
};

TEST_F(ObserveTools, StatusTellsHowTheDesktopStands) {
  MacStatus& now = fake.observer.statusNow;
  now.accessibility = true;
  now.displays = {{1, "Left", {0, 0, 100, 50}, 2, true, false}};
  now.pairedDevices = {{"Phone", Base::Date{0}}, {"Pad", std::nullopt}};
  EXPECT_EQ(fake.say("status", "{}"),
            R"({"accessibility":true,"browser":"on","displays":[{"height":50,"id":1,"main":true,"name":"Left",)"
            R"("scale":2,"width":100,"x":0,"y":0}],"frontmost":null,"paired_devices":[{"last_seen":)"
            R"("1970-01-01T00:00:00Z","name":"Phone"},{"last_seen":null,"name":"Pad"}],"post_events":false,)"
            R"("screen_recording":false,"shell":"off","usage":{"caller":"token file","calls":0}})");

  now.locked = true;
  now.prompts = {{"Security", "Allow?", {"No", "Yes"}, true}};
  fake.session.settings.shell.local = PlimCore::ShellMode::all;
  std::string later = fake.say("status", "{}");
  for (const char* part : {R"("screen_locked":true)", R"("needs_typing":true)", R"("shell_note":"every)",
                           R"("off_screen":"before)", R"("note":"a prompt only the person)", R"("calls":1)"}) {
    EXPECT_THAT(later, HasSubstr(part));
  }
}

TEST_F(ObserveTools, ListsApplicationsInShortAndOneInFull) {
  fake.observer.running = {{"org.mail", "Mail", 7, {{3, "Inbox", {}, true}, {4, "Draft", {}, false}}, true},
                           {"org.idle", "Idle", 8, {}, false}};
  JSON all = fake.call("list_apps", "{}").structured;
  EXPECT_EQ(all["apps"]->encoded(),
            R"([{"bundle_id":"org.mail","name":"Mail","on_screen":1,"pid":7,"scriptable":true,"windows":2},)"
            R"({"bundle_id":"org.idle","name":"Idle","on_screen":0,"pid":8,"windows":0}])");
  EXPECT_THAT(*all["hint"]->string(), HasSubstr("list_apps with app"));
  JSON one = fake.call("list_apps", R"({"app":"org.mail","scriptable":false})").structured;
  EXPECT_EQ(one["apps"]->array()->at(0)["windows"]->array()->size(), 2);
  EXPECT_FALSE(one["hint"]);
  EXPECT_EQ(fake.say("list_apps", R"({"app":"org.Mail"})"),
            "not_found: no running app org.Mail; list_apps without app lists them");
  EXPECT_EQ(fake.say("list_apps", R"({"app":5})"), "bad_arguments: app is text");
}

TEST_F(ObserveTools, ReadsMenusAndTheClipboard) {
  fake.observer.menu = {{{"File", "Open"}, std::nullopt, "cmd+o", false}, {{"File", "Recent"}, true, {}, true}};
  EXPECT_EQ(fake.say("read_menu", R"({"menu":["File",3]})"),
            R"({"items":[{"enabled":null,"path":["File","Open"],"shortcut":"ctrl+o"},)"
            R"({"enabled":true,"path":["File","Recent"],"submenu":true}]})");
  EXPECT_EQ(fake.say("read_clipboard", "{}"), R"({"text":null})");
  fake.session.filter.know("abc", "{{secret:1}}");
  fake.observer.copied = {.text = "abc"};
  EXPECT_EQ(fake.say("read_clipboard", "{}"), R"({"text":"{{secret:1}}"})");
  fake.observer.copied.isWritten = true;
  EXPECT_EQ(fake.say("read_clipboard", "{}"), R"({"text":"abc"})") << "an agent reads what it wrote";
  fake.observer.copied = {.isHidden = true};
  EXPECT_THAT(fake.say("read_clipboard", "{}"), HasSubstr(R"("text":null)"));
}

TEST_F(ObserveTools, RefuseTheBrowserToADoorThatMayNotUseIt) {
  fake.services.door = PlimCore::AgentDoor::remote;
  for (const char* tool : {"status", "observe", "read_clipboard"}) {
    EXPECT_THAT(fake.say(tool, R"({"app":"plim.browser/m1"})"), testing::StartsWith("browser_unavailable: "));
  }
  EXPECT_TRUE(fake.observer.wishes.empty());
}

TEST_F(ObserveTools, NeedADesktop) {
  fake.services.observer = nullptr;
  EXPECT_EQ(fake.say("status", "{}"), "failed: this host has no observer");
  EXPECT_EQ(fake.say("tabs", "{}"), "failed: this host has no observer");
}

struct Screenshot : ObserveTools {
  Screenshot() { fake.observer.shot = {.png = "PNG", .width = 20, .height = 10, .geometry = {100, 50, 2}}; }
};

TEST_F(Screenshot, TakesWhatTheCallPicks) {
  ToolResult shot = fake.call("screenshot", R"({"window":"12","scale":"0.5"})");
  EXPECT_EQ(shot.structured.encoded(), R"({"height":10,"points_per_pixel":2,"screenshot_id":"p1","width":20})");
  EXPECT_EQ(shot.pngs.size(), 1);
  fake.call("screenshot", R"({"display":3,"scale":0.1})");
  fake.observer.front = 9;
  fake.observer.shot.hidden = 2;
  EXPECT_THAT(fake.say("screenshot", R"({"app":"org.mail","scale":0.5})"), HasSubstr("2 secrets covered in black"));
  fake.call("screenshot", R"({"app":"org.mail","region":{"x":1,"y":-1,"width":4,"height":2,"screenshot_id":"p1"}})");

  const auto& taken = fake.observer.shots;
  ASSERT_EQ(taken.size(), 4);
  EXPECT_EQ(taken[0].source, ShotSource());
  EXPECT_EQ(taken[0].longEdge, 1568);
  EXPECT_EQ(taken[1].source, (ShotSource{ShotSource::Display{3}}));
  EXPECT_EQ(taken[1].longEdge, 157);
  EXPECT_EQ(taken[2].source, (ShotSource{ShotSource::Window{9}}));
  EXPECT_EQ(taken[3].source, ShotSource());
  EXPECT_EQ(taken[3].region, (PlimCore::AXNode::Rect{102, 48, 8, 4}));
}

TEST_F(Screenshot, RefusesWhatCannotBeTaken) {
  const std::pair<const char*, const char*> cases[] = {
      {R"({"window":12.5})", "bad_arguments: window is a window id"},
      {R"({"display":-1})", "bad_arguments: display is a display id from status"},
      {R"({"display":1,"app":3})", "bad_arguments: display, window and app each pick what to take: give one"},
      {R"({"scale":0.05})", "bad_arguments: scale is from 0.1 to 1"},
      {R"({"region":{}})", "bad_arguments: region needs x, y, width, height and the screenshot_id they came from"},
      {R"({"region":{"x":0,"y":0,"width":0,"height":1,"screenshot_id":"p1"}})",
       "bad_arguments: region needs x, y, width, height and the screenshot_id they came from"},
      {R"({"region":{"x":0,"y":0,"width":1,"height":1,"screenshot_id":"p1"}})",
       "stale_snapshot: screenshot p1 is unknown or too old. Take a new screenshot."},
      {R"({"app":"org.mail"})", "not_found: org.mail has no window on screen; list_apps with app shows its windows"},
      {R"({"app":"plim.browser/m1","window":3})", "browser_unavailable: this host has no plim browser"},
  };
  for (auto [arguments, message] : cases) EXPECT_EQ(fake.say("screenshot", arguments), message);
  EXPECT_TRUE(fake.observer.shots.empty());
}

}  // namespace
