#include <gmock/gmock.h>

#include "Fakes/HostProgram.h"
#include "Fakes/TestDesktop.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Person/PinComment.h"

using testing::HasSubstr;

namespace {

/// A person at a desktop without a tray.
struct PanelTest : TestDesktop {
  std::optional<Desktop::Window> shown(std::string_view title) {
    for (const Desktop::Window& each : windows->windows(true)) {
      if (each.pid == host.pid() && each.title == title) return each;
    }
    return std::nullopt;
  }
  /// Presses a button of the host's window as soon as it shows.
  void press(std::string_view title, std::string_view button) {
    EXPECT_TRUE(eventually([&] {
      const std::optional<Desktop::Window> window = shown(title);
      if (!window) return false;
      const PlimCore::AXSnapshot snapshot = readIfPossible({.window = window->number});
      const PlimCore::AXNode* node = find(snapshot.root, "AXButton", button);
      if (!node || !node->frame) return false;
      clickAt({node->frame->x + node->frame->width / 2, node->frame->y + node->frame->height / 2});
      return true;
    })) << button;
  }

  HostProgram host{true};
};

TEST_F(PanelTest, StopsAgentsAndComesBackWithASecondStart) {
  press("plim", "Stop");
  host.logged("agents stopped by plim's panel");
  EXPECT_TRUE(eventually([&] { return shown("plim agent pill").has_value(); }));
  press("plim agent pill", "Allow again");
  host.logged("agents go on by plim's panel");

  windows->close(shown("plim")->number);
  EXPECT_TRUE(eventually([&] { return !shown("plim"); }));
  const System::Finished again = host.startAgain();
  EXPECT_TRUE(again.exit.good()) << again.errors;
  press("plim", "Quit plim");
  host.logged("stopping");
}

TEST_F(PanelTest, HidesTheSignOfAgentsAsSoonAsItIsTurnedOff) {
  Phone phone;
  host.meet(phone);
  press("plim", "Stop");
  EXPECT_TRUE(eventually([&] { return shown("plim agent pill").has_value(); }));
  for (const bool on : {false, true}) {
    phone.sendJSON(PlimProtocol::MessageKind::changeOption, PlimProtocol::ChangeOption{"agentPill", on ? "on" : "off"});
    EXPECT_TRUE(eventually([&] { return shown("plim agent pill").has_value() == on; })) << on << host.log();
  }
  // The next host would keep them stopped.
  press("plim agent pill", "Allow again");
  host.logged("agents go on by plim's panel");
}

TEST_F(PanelTest, PinsACommentToWhatThePersonPointsAt) {
  TestApp editor("mousepad");
  const Desktop::Window window = editor.window();
  press("plim", "Leave a Comment…");
  const Desktop::Point place = {window.frame.x + 100, window.frame.bottom() - 100};
  // The screen is covered now: the editor does not get the click.
  EXPECT_TRUE(eventually([&] {
    const auto all = windows->windows(true);
    return std::ranges::any_of(all, [&](const auto& each) {
      return each.pid == host.pid() && each.frame.contains(place) && each.frame.width > 1000;
    });
  }));
  clickAt(place);
  EXPECT_TRUE(eventually([&] { return activeTitle() == "Leave a Comment"; }));
  keys({"h", "i", "Return"});
  host.logged(" on org.xfce.mousepad AXTextArea");
  const auto kept = PlimCore::PlimFolder::file<std::vector<PlimCore::PinComment>>("comments.json").read().value();
  EXPECT_EQ(kept.back().text, "hi");
  EXPECT_TRUE(kept.back().picture);
}

}  // namespace
