#include "PlimHost/Person/PairHost.h"

#include <gtest/gtest.h>

namespace plim_host {

TEST(PairHostTest, LetsThePersonPickTheNumber) {
  const PlimMCP::PairCard card{"studio", true, "Ann", {{"Work", "Home"}, {}, true}, {"111", "222", "333", "444"}};
  const PlimMCP::PhoneCard shown = PairHost::phoneCard(card);
  EXPECT_EQ(PlimWords::say(shown.text, PlimWords::Lang::en),
            "Another computer asks to be paired. studio's agent Ann would use a key on this computer. It gives: "
            "groups Home, Work, "
            "items —, names visible ✓. Pick the number shown on that computer's phone card");
  ASSERT_EQ(shown.buttons.size(), 5u);
  EXPECT_EQ(PlimWords::say(shown.buttons[1], PlimWords::Lang::en), "222");
  EXPECT_EQ(PlimWords::say(shown.buttons[4], PlimWords::Lang::en), "Decline");
  EXPECT_EQ(PairHost::answer(card, 1), PlimMCP::PairAnswer::picked("222"));
  EXPECT_EQ(PairHost::answer(card, 4), PlimMCP::PairAnswer::refused());
  EXPECT_EQ(PairHost::answer(card, {}), PlimMCP::PairAnswer::timedOut());
}

}  // namespace plim_host
