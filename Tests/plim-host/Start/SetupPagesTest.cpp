#include "plim-host/Start/SetupPages.h"

#include <gtest/gtest.h>

using namespace plim_host;

namespace {

/// "v" done, ">" the current one, "." waits for it, "-" neither; a button behind it, in brackets when it cannot be
/// used.
std::string shown(const SetupState& state) {
  const SetupPage page = setupPage(state, PlimWords::Lang::en);
  std::string text = page.count + (page.ready ? " ready" : "");
  for (const SetupPage::Step& step : page.steps) {
    text += step.done ? " v" : step.current ? " >" : step.waits ? " ." : " -";
    text += step.enabled ? step.button : "(" + step.button + ")";
  }
  return text;
}

TEST(SetupPages, LeadThroughWhatIsMissing) {
  const std::pair<SetupState, const char*> cases[] = {
      {{}, "0/3 > . .Turn on .(Show QR)"},
      {{.screen = true, .input = true}, "2/3 v v >Turn on .(Show QR)"},
      {{.screen = true, .input = true, .service = true}, "3/3 ready v v vTurn off and end plim >Show QR"},
      {{.screen = true, .input = true, .service = true, .devices = 2},
       "3/3 ready v v vTurn off and end plim vAdd another"},
      {{.input = true, .service = true, .devices = 1}, "2/3 > v vTurn off and end plim vAdd another"},
      {{.movedAside = true, .screen = true, .input = true}, "2/4 >Move v v .Turn on .(Show QR)"},
      {{.screen = true, .input = true, .service = true, .failing = "log"}, "2/3 v v -Turn off and end plim >Show QR"},
      {{.screen = true, .input = true, .byHand = SetupState::ByHand::own}, "2/3 v v > .Show QR"},
      {{.screen = true, .input = true, .byHand = SetupState::ByHand::other}, "2/3 v v >Take over .Show QR"}};
  for (const auto& [state, expected] : cases) EXPECT_EQ(shown(state), expected);
}

TEST(SetupPages, TellHowTheDoorForAgentsElsewhereStands) {
  SetupState state{.screen = true, .input = true, .service = true, .devices = 1};
  auto door = [&](SetupState::Door door) {
    state.door = std::move(door);
    const SetupPage::Step step = setupPage(state, PlimWords::Lang::en).steps.back();
    return std::string(step.done ? "v " : "") + step.also + "|" + step.button + "|" + step.detail.substr(0, 30);
  };
  EXPECT_EQ(door({}), "|Turn on|Claude and ChatGPT can then us");
  EXPECT_EQ(door({.service = "s", .on = true}), "|Restart|Opening this computer's door o");
  EXPECT_EQ(door({.service = "s", .on = true, .problem = "no"}), "|Restart|Couldn't open the door on s: n");
  EXPECT_EQ(door({.url = "https://a.test/mcp"}), "v Copy address|Add to Claude|Add to Claude opens Claude's c");
  EXPECT_EQ(door({.url = "http://a.test"}), "v Copy address||Add this address as a connecto");
  EXPECT_TRUE(setupPage(state, PlimWords::Lang::en).ready);
}

}  // namespace
