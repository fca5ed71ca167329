#include "plim-host/Devices/Cards.h"

#include <gmock/gmock.h>

#include "Fakes/FakeHost.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Vault/VaultGate.h"
#include "PlimProtocol/Messages/JSONWire.h"
#include "PlimProtocol/Messages/MessageKind.h"
#include "plim-host/Devices/DeviceMessages.h"
#include "plim-host/Devices/DeviceSessions.h"
#include "plim-host/Loop/Client.h"
#include "plim-host/Loop/PlimCard.h"

using namespace plim_host;
using PlimMCP::CardDesk;
using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

struct CardsTest : FakeHost {
  CardsTest() {
    host.clients.at(2).language = PlimWords::Lang::en;
    vault.gate->set(true, 60);
  }

  std::vector<std::string> heard(const std::function<void()>& work) {
    sent.clear();
    work();
    return sent;
  }
  std::vector<std::string> heard(const Event& event) {
    return heard([&] { event.handle(host); });
  }
  std::vector<std::string> chosen(int64_t id, int64_t button) {
    return heard([&] {
      clientSaid(host, 1, PlimProtocol::MessageKind::promptChoice,
                 PlimProtocol::JSONWire::encode(PlimProtocol::PromptChoice{id, button}));
    });
  }
  PlimMCP::PhoneCard card = {.id = 1'000'007,
                             .text = PlimWords::phrase("금고 항목 %@", "bank"),
                             .buttons = {PlimWords::phrase("거절"), PlimWords::phrase("승인")},
                             .life = 60,
                             .answers = {{PlimCore::PromptAnswer::no, 0}, {PlimCore::PromptAnswer::yes, 1}},
                             .vault = {1}};
};

TEST_F(CardsTest, AStepIsOnEveryDeviceUntilOneAnswers) {
  EXPECT_THAT(heard(cardAsked(card)),
              testing::ElementsAre(AllOf(StartsWith("1 25 "), HasSubstr("금고가 잠겨")),
                                   AllOf(StartsWith("2 25 "), HasSubstr("vault item bank"), HasSubstr(R"("opens":[1])"),
                                         HasSubstr(R"("answers":{"no":0,"yes":1})"), HasSubstr(R"("life":60)"))));
  EXPECT_THAT(heard([&] { sendCards(host, host.clients.at(1)); }), Contains(HasSubstr("-1000007")));
  EXPECT_THAT(chosen(-1'000'007, 1), testing::ElementsAre(R"(1 27 {"id":-1000007})", R"(2 27 {"id":-1000007})"));
  EXPECT_TRUE(vault.gate->isOpen()) << "the button said so";
  vault.gate->close();
  EXPECT_THAT(chosen(-1'000'007, 1), testing::ElementsAre(R"(1 27 {"id":-1000007})"))
      << "a second answer does nothing, and who sent it hears that the card is gone";
  EXPECT_FALSE(vault.gate->isOpen());
  EXPECT_THAT(heard(cardGone(1'000'007)), IsEmpty());

  heard(cardAsked(card));
  chosen(-1'000'007, 2);
  EXPECT_FALSE(vault.gate->isOpen()) << "no such button";
}

/// On this desktop the tab has a window, and nothing stands above the card.
TEST_F(CardsTest, ATabThatWasHandedOverIsCalledAsItsWindowIs) {
  const PlimCore::Block step{.url = "https://shop.example/pay", .detail = "Pay with your card"};
  const auto here = [&](const PlimCore::Block& block) {
    card.text = PlimCore::BlockRule::question(block);
    card.note = PlimCore::BlockRule::onCard();
    card.tab = "t1";
    card.who = "ann";
    heard(cardAsked(card));
    const PlimCard::Here it = host.cards.back().here.value();
    return say(it.text, PlimWords::Lang::en) + " / " + it.said + " / " + say(it.note, PlimWords::Lang::en);
  };
  const std::string place = "Agent's tab · shop.example\nWhen you're done, press Done.";
  EXPECT_EQ(here(step), "“ann” asks you / Pay with your card / " + place);
  EXPECT_EQ(here({PlimCore::BlockKind::signIn, step.url, "To see your orders"}),
            "“ann” asks you\nThe plim browser needs a sign-in on shop.example. / To see your orders / " + place);
  EXPECT_THAT(here({PlimCore::BlockKind::captcha, step.url, "Shop"}), HasSubstr("a human check (captcha)"));
}

/// Nobody was asked who they are when they saw it.
TEST_F(CardsTest, AYesFromBeforeTheVaultWasLockedOpensNothing) {
  vault.gate->open();
  const CardDesk::Asked asked = desk.ask(card, {.life = 60});
  card.id = asked.id;
  EXPECT_THAT(heard(cardAsked(card)), testing::Each(testing::Not(HasSubstr("opens"))));
  vault.gate->close();
  EXPECT_THAT(chosen(-asked.id, 1), IsEmpty()) << "the desk shows it anew";
  EXPECT_FALSE(vault.gate->isOpen());
  EXPECT_FALSE(asked.end->settled());
  EXPECT_FALSE(desk.answer(asked.id, 1)) << "under another number";
  EXPECT_TRUE(desk.answer(asked.id + 1, 1));
}

/// Whoever presses "Enter" too early gets to type the code.
TEST_F(CardsTest, AnEmptyFieldIsNoAnswer) {
  card.vault = {};
  card.takes = PlimCore::CardField::code();
  heard(cardAsked(card));
  chosen(-1'000'007, 1);
  EXPECT_EQ(host.cards.size(), 1u);
  chosen(-1'000'007, 0);
  EXPECT_THAT(host.cards, IsEmpty());
}

TEST_F(CardsTest, SignInsKeysAndMovesSayWhatTheyAsk) {
  const auto english = [&](const PlimMCP::SignInCard& card) { return heard(cardAsked(card)).at(1); };
  EXPECT_THAT(english({.id = 3, .asker = "Claude", .number = "4711"}),
              AllOf(HasSubstr(R"("id":-3)"), HasSubstr("Claude wants to connect"), HasSubstr(R"("code":"4711")"),
                    HasSubstr("The browser's number: 4711"), HasSubstr(R"("life":120)")));
  EXPECT_THAT(english({.id = 4, .asker = "bot", .reach = PlimMCP::AgentKeys::Reach{{"work"}, {"mail", "bank"}, true}}),
              HasSubstr("Groups work · Items mail, bank · See every name (never the values)"));
  EXPECT_THAT(english({.id = 5, .asker = "bot", .reach = PlimMCP::AgentKeys::Reach()}), HasSubstr("use: None."));
  using namespace PlimMCP::Handoff;
  const Card move = {Card::Move{{Source::Vault{"bank"}}, {Address{"s", "a", "g"}}, true, "hi"}};
  EXPECT_THAT(
      english({.id = 6, .asker = "tool", .handoff = move}),
      AllOf(HasSubstr("tool wants to move vault item bank to the keychain item g: s \\/ a. The value is not shown "
                      "on any screen. It writes over the item already there. What the asker wrote"),
            HasSubstr(R"("opens":[1])")));
  EXPECT_THAT(heard(cardGone(3)), Contains(R"(1 27 {"id":-3})"));
  chosen(-6, 0);
  EXPECT_FALSE(vault.gate->isOpen());
}

TEST_F(CardsTest, TheLastDeviceThatLeavesEndsTheAudience) {
  std::atomic<bool> seen = true;
  host.seen = &seen;
  leave(host, 1, "lost");
  EXPECT_TRUE(seen);
  leave(host, 2, "lost");
  EXPECT_FALSE(seen);
  EXPECT_THAT(chosen(-1'000'007, 1), IsEmpty());
}

}  // namespace
