#include <gmock/gmock.h>

#include "Base/Text/Text.h"
#include "Fakes/HostProgram.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Person/PinComment.h"
#include "PlimCore/Records/AgentDeeds.h"
#include "PlimHost/Browser/BrowserFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/ListFile.h"
#include "System/Processes/Child.h"

namespace plim_host {
namespace {

using Desktop::Properties;

/// The window of a running host, worked as somebody does who has its texts read out.
struct SettingsWindowTest : TestDesktop {
  SettingsWindowTest() { setenv("LANG", "ko_KR.UTF-8", true); }  // for the host
  ~SettingsWindowTest() override {
    unsetenv("LANG");
    std::filesystem::remove_all(PlimCore::PlimFolder::path());
  }

  /// What shows in the host's window of that title.
  std::vector<Desktop::Tree::Node> shown(const std::string& title) {
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.title != title) continue;
      const auto application = accessibility->application(each.pid);
      if (!application) continue;
      for (const Desktop::Element& window : accessibility->windows(*application).value) {
        if (accessibility->windowNumber(window) == each.number) return accessibility->walk({window}, {}).nodes;
      }
    }
    return {};
  }
  /// Waits for it to show.
  Desktop::Tree::Node element(const std::string& title, const std::string& role, const std::string& name) {
    Desktop::Tree::Node found;
    EXPECT_TRUE(eventually([&] {
      for (const Desktop::Tree::Node& each : shown(title)) {
        const std::string label =
            each.properties.label().empty() ? each.properties.value.value_or("") : each.properties.label();
        if (each.properties.role != role || !(label.starts_with(name) || label.ends_with(name))) continue;
        found = each;
        return true;
      }
      return false;
    })) << role
        << " " << name;
    return found;
  }
  /// Also where it is just being drawn anew.
  void press(const std::string& title, const std::string& role, const std::string& name) {
    EXPECT_TRUE(eventually([&] {
      return accessibility->perform(element(title, role, name).element, "AXPress") != Desktop::Code::gone;
    })) << name;
  }
  /// With the keyboard in it. A row of the panel that has just moved takes no press.
  void openSettings() {
    EXPECT_TRUE(eventually([&] {
      press("plim", "AXButton", "설정…");
      return eventually([&] { return activeTitle() == settings; }, std::chrono::seconds(5));
    }));
  }

  static constexpr const char* settings = "plim 설정";
};

TEST_F(SettingsWindowTest, ChangesTheHostAndFollowsIt) {
  const HostProgram host(true);
  openSettings();
  press(settings, "AXRadioButton", "브라우저");
  const Desktop::Tree::Node box = element(settings, "AXCheckBox", "원격 에이전트도 쓰기");
  EXPECT_EQ(box.properties.value, "0");
  ASSERT_TRUE(box.properties.frame);
  EXPECT_EQ(box.properties.frame->width, 38) << "the whole of it, not only a mark";
  accessibility->setFocused(box.element);
  keys({"space"});
  EXPECT_TRUE(eventually([&] { return BrowserFile::load().remote; })) << host.log();
  EXPECT_TRUE(
      eventually([&] { return element(settings, "AXCheckBox", "원격 에이전트도 쓰기").properties.value == "1"; }));
  keys({"space"});
  EXPECT_TRUE(eventually([&] { return !BrowserFile::load().remote; })) << "the keyboard stays with the switch";
  const auto first = [&] {
    for (const Desktop::Tree::Node& each : shown(settings)) {
      if (each.properties.role == "AXCheckBox") return each.properties.label();
    }
    return std::string();
  };
  EXPECT_TRUE(eventually([&] { return first() == "원격 에이전트도 쓰기"; }))
      << "what was drawn anew is still read in its place, not " << first();
}

TEST_F(SettingsWindowTest, LetsScreenReadersPressItsButtons) {
  const HostProgram host(true);
  openSettings();
  press(settings, "AXRadioButton", "금고");
  press(settings, "AXButton", "값 넣기");
  EXPECT_TRUE(eventually([&] {
    const std::vector<Desktop::Window> all = windows->windows(true);
    return std::ranges::count(all, host.pid(), &Desktop::Window::pid) == 3;
  })) << "the form for it, beside panel and settings";
}

/// As they do where something went between two of their questions.
TEST_F(SettingsWindowTest, OutlivesReadersThatAskForWhatIsGone) {
  const HostProgram host(true);
  openSettings();
  const auto call = [](std::vector<std::string> words) {
    words.insert(words.begin(), "call");
    return System::run("gdbus", words).output;
  };
  const std::string bus = call(
      {"--session", "--dest", "org.a11y.Bus", "--object-path", "/org/a11y/bus", "--method", "org.a11y.Bus.GetAddress"});
  const std::vector<std::string_view> address = Base::split(bus, '\'');
  ASSERT_EQ(address.size(), 3u) << bus;
  for (const Desktop::Tree::Node& each : shown(settings)) {
    call({"--address", std::string(address[1]), "--dest", each.element.program(), "--object-path", each.element.path(),
          "--method", "org.a11y.atspi.Accessible.GetChildAtIndex", "2147483647"});
  }
  EXPECT_FALSE(shown(settings).empty()) << host.log();
}

/// A refusal stands beside the field, in which all stays as it was typed.
TEST_F(SettingsWindowTest, KeepsWhatWasTypedUntilItIsTaken) {
  const HostProgram host(true);
  openSettings();
  press(settings, "AXRadioButton", "에이전트");
  element(settings, "AXStaticText", "에이전트 허용");
  System::run("xdotool", {"mousemove", "700", "500", "click", "--repeat", "60", "--delay", "10", "5"});
  const auto field = [&] { return element(settings, "AXTextField", "열쇠를 청할 컴퓨터 적기"); };
  accessibility->setFocused(field().element);
  keys({"x", "Return"});
  element(settings, "AXUnknown", "이름과 주소를 빈칸으로 나누어 써 주세요");  // a notice, which is read out
  EXPECT_EQ(field().properties.value, "x");
}

/// A search narrows the list, and the entry that was opened tells its steps.
TEST_F(SettingsWindowTest, LooksBackAtWhatAgentsDid) {
  const double now = Base::systemWallClock().since1970();
  auto deed = [&](double ago, const char* name, const char* subject, const char* client) {
    return PlimCore::AgentDeed{now - ago, {name, subject, PlimCore::AgentDoor::local, client}, std::nullopt};
  };
  std::filesystem::create_directories(PlimCore::PlimFolder::path());
  ListFile<PlimCore::AgentDeed>(PlimCore::PlimFolder::path() / "agent-deeds.json", logLine)
      .keep({deed(5, "shell", "git push", "ann"), deed(9000, "click", "Save", "bob")});
  const HostProgram host(true);
  openSettings();
  press(settings, "AXRadioButton", "내역");
  element(settings, "AXButton", "클릭");
  element(settings, "AXTextField", "명령, 앱, 링크로 찾기");
  keys({"ctrl+f", "p", "u", "s", "h"});
  EXPECT_TRUE(eventually([&] {
    return std::ranges::none_of(shown(settings),
                                [](const auto& each) { return each.properties.label().starts_with("클릭"); });
  }));
  press(settings, "AXButton", "명령 실행");
  element(settings, "AXStaticText", "git push");
  element(settings, "AXButton", "내역");
}

/// Whatever narrows the list is seen, and leads back.
TEST_F(SettingsWindowTest, MarksTheFilterThatARowOfTheHistoryChose) {
  std::filesystem::create_directories(PlimCore::PlimFolder::path());
  ListFile<PlimCore::PinComment>(PlimCore::PlimFolder::path() / "comments.json", logLine)
      .keep({{.id = "c1", .text = "Why here?", .at = Base::systemWallClock().since1970()}});
  const HostProgram host(true);
  openSettings();
  press(settings, "AXRadioButton", "내역");
  const std::string waiting = "답을 기다려요";
  press(settings, "AXButton", waiting);
  EXPECT_EQ(element(settings, "AXCheckBox", waiting).properties.value, "1");
  EXPECT_EQ(element(settings, "AXCheckBox", "전체").properties.value, "0");
  press(settings, "AXCheckBox", waiting);
  EXPECT_TRUE(eventually([&] { return element(settings, "AXCheckBox", "전체").properties.value == "1"; }));
  element(settings, "AXButton", waiting);
}

}  // namespace
}  // namespace plim_host
