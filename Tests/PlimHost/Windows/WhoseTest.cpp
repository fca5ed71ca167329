#include "PlimHost/Windows/Whose.h"

#include <gtest/gtest.h>

#include <string>

using namespace plim_host;
using Asked = WindowFacts::Asked;
using PlimCore::Deed;

/// Each with what the person did last: nothing for a while, a key in a text, Return, a click or shortcut.
TEST(Whose, IsTheWindowThatHasTheKeyboard) {
  const struct {
    const char* what;
    WindowFacts facts;
    const char* whose;  ///< p for the person, a for an agent, ? for nobody yet
  } cases[] = {
      {"a program of the person's", {}, "?pp?"},
      {"they have just clicked", {.isChosen = true}, "?ppp"},
      {"they clicked a while ago, and no agent has begun anything since", {.mayBeStarted = true}, "????"},
      {"the first window of what they started", {.isOpened = true}, "ppp?"},
      {"what they asked for, in a program in which an agent works",
       {.asked = Asked::byPress, .hasWorked = true},
       "ppp?"},
      {"the same while a command runs", {.asked = Asked::byPress, .hasWorked = true, .hasRun = true}, "ppp?"},
      {"the same in an editor that a command started", {.asked = Asked::byPress, .isOfCommand = true}, "ppp?"},

      {"a command asked for it", {.asked = Asked::byCommand, .isUncalled = true}, "aaaa"},
      {"in the program in which they write",
       {.asked = Asked::byCommand, .isSameProgram = true, .isUncalled = true},
       "aaaa"},
      {"while they work in a terminal", {.asked = Asked::byCommand, .isInTerminal = true, .isUncalled = true}, "aaaa"},
      {"just as they click", {.asked = Asked::byCommand, .isChosen = true, .isUncalled = true}, "aaaa"},
      {"after they clicked, as they rest",
       {.asked = Asked::byCommand, .mayBeStarted = true, .isUncalled = true},
       "aaaa"},
      {"they go there later", {.asked = Asked::byCommand, .isChosen = true}, "aaap"},
      {"where they moved the pointer", {.asked = Asked::byCommand, .isPointedAt = true, .isUncalled = true}, "?ppp"},
      {"where agents never act", {.asked = Asked::byCommand, .isHandsOff = true, .isUncalled = true}, "?ppp"},

      {"an agent works there", {.hasWorked = true}, "aaa?"},
      {"in the program in which they write", {.isSameProgram = true, .hasWorked = true}, "aap?"},
      {"while they work in a terminal", {.isInTerminal = true, .hasWorked = true}, "aap?"},
      {"a question that their own window waits for", {.isBlocking = true, .hasWorked = true}, "?pp?"},
      {"where their own window does not show", {.isLeft = true, .hasWorked = true}, "app?"},
      {"where they moved the pointer", {.isPointedAt = true, .hasWorked = true}, "?pp?"},
      {"a window of plim's", {.isOurs = true, .hasWorked = true}, "?pp?"},
      {"an agent's step, as they click into their own",
       {.isChosen = true, .isOfStep = true, .hasWorked = true},
       "aaaa"},
      {"what the manager chose, as their own closed", {.isNext = true, .hasWorked = true}, "aaaa"},
      {"the same in their program", {.isSameProgram = true, .isNext = true, .hasWorked = true}, "?ppp"},
      {"the same without an agent", {.isNext = true}, "?ppp"},

      {"a terminal that a command started", {.asked = Asked::byNone, .isOfNew = true, .isOfCommand = true}, "aaaa"},
      {"the same later", {.asked = Asked::byNone, .isOfCommand = true}, "aaa?"},
      {"what tells nothing, while a command runs", {.hasRun = true}, "aaa?"},
      {"a question for them meanwhile", {.isDialog = true, .hasRun = true}, "?ap?"},
      {"what they started meanwhile", {.isOpened = true, .hasRun = true}, "ppp?"},
      {"what they open from a terminal meanwhile", {.asked = Asked::byNone, .hasRun = true}, "?pp?"},

      {"an office program tells their last key", {.asked = Asked::byKey}, "ppp?"},
      {"while a command runs", {.asked = Asked::byKey, .hasRun = true}, "aaa?"},
      {"the same in their letter's program", {.asked = Asked::byKey, .isSameProgram = true, .hasRun = true}, "aaa?"},
      {"the same for what they started", {.asked = Asked::byKey, .isOpened = true, .hasRun = true}, "ppp?"},
  };
  for (const auto& each : cases) {
    std::string whose;
    for (const std::optional<Deed> last : {std::optional<Deed>(), std::optional(Deed::writes),
                                           std::optional(Deed::confirms), std::optional(Deed::picks)}) {
      WindowFacts facts = each.facts;
      facts.last = last;
      whose += "pa?"[static_cast<size_t>(whoseIs(facts))];
    }
    EXPECT_EQ(whose, each.whose) << each.what;
  }
}
