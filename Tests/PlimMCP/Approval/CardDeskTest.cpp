#include "PlimMCP/Approval/CardDesk.h"

#include <gmock/gmock.h>

#include <mutex>

#include "Fakes/Eventually.h"
#include "Fakes/FakeClock.h"
#include "PlimCore/Session/Interfaces.h"

namespace PlimMCP {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Way = CardDesk::End::Way;

struct CardDeskTest : testing::Test {
  /// The numbers of the cards that are up, oldest first.
  std::vector<int64_t> up() {
    std::lock_guard hold(lock);
    return up_;
  }
  CardDesk::Asked ask(CardDesk::Asking how) {
    return desk.ask(PhoneCard{.buttons = {PlimWords::phraseOf("A"), PlimWords::phraseOf("B")}}, std::move(how));
  }
  /// As somebody asks who wants a key: one card after the other.
  CardDesk::Asked inLine(double life, bool awaited, std::optional<double> onDevices = {}) {
    return desk.ask(
        SignInCard(),
        {.life = life, .waits = true, .inLine = true, .onDevices = onDevices, .isAwaited = [=] { return awaited; }});
  }
  Way endOf(const CardDesk::Asked& asked) {
    EXPECT_TRUE(eventually([&] { return asked.end->settled(); }));
    return asked.end->wait().value_or(CardDesk::End()).way;
  }

  FakeClock clock;
  std::atomic<bool> seen = true;
  std::mutex lock;
  std::vector<int64_t> up_;  // guarded by lock
  CardDesk desk{{.clock = clock,
                 .show =
                     [this](const DeskCard& card) {
                       std::lock_guard hold(lock);
                       std::visit([&](const auto& it) { up_.push_back(it.id); }, card);
                     },
                 .gone =
                     [this](int64_t number) {
                       std::lock_guard hold(lock);
                       std::erase(up_, number);
                     },
                 .isSeen = [this] { return seen.load(); }}};
};

/// A page, a stranger or an agent cannot make a card read otherwise than it stands.
TEST(CardDesk, ShowsEachCardInTheOrderInWhichItStands) {
  std::vector<DeskCard> shown;
  CardDesk desk{{.clock = Base::monotonicClock(),
                 .show = [&](const DeskCard& card) { shown.push_back(card); },
                 .gone = [](int64_t) {}}};
  desk.ask(PhoneCard{.text = PlimWords::phrase("%@ 페이지가 묻고 있어요.%@", "a.example", "\nPay \u202elive")},
           {.life = 60});
  desk.ask(SignInCard{.asker = "\u202eliam"}, {.life = 60});
  ASSERT_EQ(shown.size(), 2U);
  EXPECT_EQ(say(std::get<PhoneCard>(shown[0]).text, PlimWords::Lang::en),
            "A page on a.example is asking.\nPay \\u{202e}live");
  EXPECT_EQ(std::get<SignInCard>(shown[1]).asker, "\\u{202e}liam");
}

TEST_F(CardDeskTest, EndsAtOnceWhatNobodyCanAnswer) {
  seen = false;
  EXPECT_EQ(endOf(ask({.life = 60})), Way::unseen);
  const CardDesk::Asked queued = ask({.life = 60, .elsewhere = true});
  EXPECT_FALSE(queued.end->settled()) << "the approval queue has it";
  desk.onlyHere(queued.id);
  EXPECT_EQ(endOf(queued), Way::unseen);
  const CardDesk::Asked waits = ask({.life = 60, .waits = true});
  desk.onlyHere(waits.id);
  EXPECT_FALSE(waits.end->settled()) << "a device may come";
  clock.advance(60);
  EXPECT_EQ(endOf(waits), Way::timedOut);
  EXPECT_THAT(up(), IsEmpty());
}

/// A program that asks without end keeps nobody else from being asked.
TEST_F(CardDeskTest, WhoeverWaitsGoesBeforeHeldAsks) {
  const int64_t held = inLine(86400, false, 900).id, next = inLine(86400, false, 900).id;
  EXPECT_THAT(up(), ElementsAre(held));
  EXPECT_EQ(desk.lastMoment(next), clock.now() + 1800) << "after the one that is up";
  clock.advance(100);
  const CardDesk::Asked first = inLine(120, true), second = inLine(120, true);
  EXPECT_THAT(up(), ElementsAre(first.id));
  EXPECT_TRUE(desk.answer(first.id, 1));
  EXPECT_THAT(up(), ElementsAre(second.id));
  clock.advance(120);
  EXPECT_EQ(endOf(second), Way::timedOut);
  EXPECT_TRUE(eventually([&] { return up() == std::vector{held}; })) << "it comes back";
  clock.advance(799);
  EXPECT_THAT(up(), ElementsAre(held)) << "for the time that it has left";
  clock.advance(1);
  EXPECT_TRUE(eventually([&] { return up() == std::vector{next}; }));
}

TEST_F(CardDeskTest, CountsEachAskerForItself) {
  for (size_t i = 0; i < CardDesk::mostOfOne; i++) ask({.life = 60, .by = "a"});
  EXPECT_THROW(ask({.life = 60, .by = "a"}), PlimCore::CannotAsk);
  EXPECT_NO_THROW(ask({.life = 60, .by = "b"}));
  EXPECT_NO_THROW(ask({.life = 60})) << "the host's own are not counted";
  EXPECT_NO_THROW(desk.ask(SignInCard(), {.life = 60, .by = "a", .inLine = true})) << "nor those of another kind";
  desk.answer(up().front(), 0);
  EXPECT_NO_THROW(ask({.life = 60, .by = "a"}));
}

/// The vault was locked since the card was shown.
TEST_F(CardDeskTest, AnAnswerToACardAsItWasCountsNoMore) {
  const CardDesk::Asked asked = ask({.life = 60});
  clock.advance(20);
  desk.renew(asked.id);
  ASSERT_EQ(up().size(), 1u);
  EXPECT_NE(up()[0], asked.id);
  EXPECT_FALSE(desk.answer(asked.id, 1));
  EXPECT_FALSE(asked.end->settled());
  EXPECT_TRUE(desk.answer(up()[0], 1, {}, "phone"));
  EXPECT_EQ(asked.end->wait()->tap, (CardDesk::Tap{1, {}, "phone"}));
}

}  // namespace
}  // namespace PlimMCP
