#include <gtest/gtest.h>

#include "PlimCore/Browser/Block.h"
#include "PlimCore/Outline/AXNode.h"
#include "PlimCore/Person/PersonCardID.h"
#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Person/PromptDesk.h"
#include "PlimCore/Person/PushBook.h"
#include "PlimCore/Person/TypedCaptcha.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Texts/StreamedText.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore {
namespace {

using ID = PersonCardID;
using PlimWords::Lang;

TEST(PersonCardID, HasOneNumberOnTheWireForEachCard) {
  const std::pair<ID, int64_t> cards[] = {
      {{ID::Prompt{0}}, 0},
      {{ID::Prompt{7}}, 7},
      {{ID::SignIn{1}}, -1},
      {{ID::SignIn{999'999}}, -999'999},
      {{ID::Confirm{1'000'000}}, -1'000'000},
      {{ID::Unlock{}}, -2'000'000'000},
  };
  for (const auto& [card, wire] : cards) {
    EXPECT_EQ(card.wire(), wire);
    EXPECT_EQ(ID::of(wire), card) << wire;
  }
  EXPECT_EQ(ID::of(std::numeric_limits<int64_t>::min()).value.index(), 2u);
}

TEST(PersonInput, TakesWhatCanBeTypedIntoAField) {
  const Policy policy;
  auto value = [&](PersonInput kind, std::string_view typed) {
    return PersonInputs::value(kind, typed, policy).value_or("refused");
  };
  EXPECT_EQ(value(PersonInput::email, " a@b.c\t"), "a@b.c");
  EXPECT_EQ(value(PersonInput::password, " pass "), " pass ");
  EXPECT_EQ(value(PersonInput::text, "  "), "refused");
  EXPECT_EQ(value(PersonInput::text, "one\r\ntwo"), "refused");
  EXPECT_EQ(value(PersonInput::text, std::string(200, 'x')), std::string(200, 'x'));
  EXPECT_EQ(value(PersonInput::text, std::string(201, 'x')), "refused");
}

TEST(PersonInput, NamesAndKeepsValuesByTheirPlace) {
  SignInPlace page = SignInPlace::page(*WebOrigin::of("https://Shop.Example.com"));
  EXPECT_EQ(PersonInputs::name(page), "shop.example.com");
  EXPECT_EQ(PersonInputs::name(SignInPlace::app(".café App")), "x.caf--app");
  EXPECT_EQ(PersonInputs::name(SignInPlace::app(std::string(70, 'a'))), std::string(61, 'a'));
  EXPECT_EQ(PersonInputs::free("shop", {"shop", "shop-2"}), "shop-3");
  EXPECT_EQ(PersonInputs::free("shop", {}), "shop");

  VaultItem login = PersonInputs::item(PersonInput::password, "shop", page, std::nullopt);
  EXPECT_EQ(login.kind, VaultKind::login(""));
  EXPECT_EQ(login.places, std::vector{VaultPlace::site(*page.origin(), VaultSite::Match::site)});
  VaultItem email = PersonInputs::item(PersonInput::email, "email", page, "ann");
  EXPECT_TRUE(email.kind.isValue());
  EXPECT_TRUE(email.places.empty());
}

TEST(CardField, TellsDevicesOnlyOfPlainText) {
  EXPECT_EQ(CardField::input(PersonInput::phone).entry(), "phone");
  EXPECT_EQ(CardField::captcha().entry(), "captcha");
  EXPECT_EQ(CardField::input(PersonInput::password).entry(), std::nullopt);
  EXPECT_EQ(CardField::code().entry(), std::nullopt);
}

TEST(StreamedText, CutsTextIntoPiecesAndLineBreaks) {
  using Pieces = std::vector<std::string_view>;
  EXPECT_EQ(StreamedText::pieces("", 2), Pieces());
  EXPECT_EQ(StreamedText::pieces("가나다라마", 2), (Pieces{"가나", "다라", "마"}));
  EXPECT_EQ(StreamedText::pieces("\r\nab", 0), (Pieces{"\n", "a", "b"}));
}

AXNode node(std::string role, std::string label, std::vector<AXNode> children = {}) {
  AXNode node;
  node.role = std::move(role);
  node.label = std::move(label);
  node.children = std::move(children);
  return node;
}

TEST(PersonPrompt, ReadsWindowsWithoutWhatWasTyped) {
  AXNode secret = node("AXSecureTextField", "Password");
  secret.value = "hunter2";
  AXNode empty = node("AXStaticText", "label");
  empty.value = "";
  AXNode root = node("AXApplication", "Agent",
                     {node("AXMenuBar", "menu"),
                      node("AXWindow", "title",
                           {node("AXStaticText", "Allow"), empty, node("AXButton", ""), node("AXButton", "No"),
                            node("AXGroup", "", {node("AXStaticText", "this?"), node("AXButton", "Yes"), secret})})});
  EXPECT_EQ(PersonPrompt::read(root, "SecurityAgent"),
            (std::vector<PersonPrompt>{{"SecurityAgent", "Allow this?", {"No", "Yes"}, true}}));
  EXPECT_TRUE(PersonPrompt::read(root.children[1], "x").empty());

  AXNode plain = PersonPrompt::withoutFieldValues(root);
  EXPECT_EQ(plain.children[1].children[4].children[2].value, std::nullopt);
  EXPECT_EQ(plain.children[1].children[1], empty);
}

PromptCard card(std::vector<std::string> buttons, PromptAnswers answers = {}) {
  return {.id = 1, .app = "plim", .buttons = std::move(buttons), .answers = std::move(answers)};
}

TEST(PromptCard, KnowsWhatItsButtonsMean) {
  EXPECT_EQ(card({"거절", "승인"}).button(PromptAnswer::yes), 1);
  EXPECT_EQ(card({"a", "b"}, {{PromptAnswer::yes, 5}}).button(PromptAnswer::yes), std::nullopt);
  EXPECT_EQ(card({"거절", "b"}, {{PromptAnswer::yes, 1}}).button(PromptAnswer::no), std::nullopt);
  EXPECT_EQ(readAnswers({{{"yes", 1}, {"Yes", 2}}}), (PromptAnswers{{PromptAnswer::yes, 1}}));

  PromptCard three = card({"거절", "허용", "항상 허용"});
  EXPECT_EQ(three.stacked({0, 1, 2}), (std::vector<int64_t>{1, 2, 0}));
  three.primary = 2;
  EXPECT_EQ(three.doing(), 2);
  three.app = "Finder";
  EXPECT_EQ(three.doing(), std::nullopt);
  EXPECT_EQ(three.stacked({0, 1, 2}), (std::vector<int64_t>{0, 1, 2}));
  EXPECT_EQ(PromptCard::appTitle("SecurityAgent", Lang::en), "Security check");
}

TEST(PromptCard, ShowsTheQuestionWithoutCommandAndAgentsWords) {
  PromptCard shown = card({});
  shown.text = "May it?\nThe agent says: to tidy up\nls: all";
  shown.command = "ls: all";
  EXPECT_EQ(shown.question(), "May it?\nThe agent says: to tidy up");
  shown.said = "to tidy up";
  EXPECT_EQ(shown.question(), "May it?");
  shown.text = "The agent says: to tidy up";
  EXPECT_EQ(shown.question(), shown.text);
}

std::vector<int64_t> shownIDs(const std::vector<PromptDesk::Effect>& effects) {
  std::vector<int64_t> ids;  // those that go are negative
  for (const auto& effect : effects) {
    auto* show = std::get_if<PromptDesk::Show>(&effect);
    ids.push_back(show ? show->card.id : -std::get<PromptDesk::Gone>(effect).id);
  }
  return ids;
}
using IDs = std::vector<int64_t>;

TEST(PromptDesk, FollowsThePromptsOnTheScreen) {
  const PersonPrompt save{"Editor", "Save?", {"No", "Yes"}, false};
  PromptDesk desk;
  EXPECT_EQ(shownIDs(desk.read({save, save})), IDs{1});
  PersonPrompt later = save;
  later.text = "Save? 9";
  EXPECT_EQ(shownIDs(desk.read({later})), (IDs{-1, 2}));
  EXPECT_EQ(desk.choose(2, 2), std::nullopt);
  EXPECT_EQ(desk.choose(2, 1), (PromptDesk::Press{later, "Yes"}));
  EXPECT_EQ(desk.choose(2, 1), std::nullopt);

  // The press did not take.
  auto effects = desk.read({later});
  ASSERT_EQ(shownIDs(effects), IDs{3});
  EXPECT_TRUE(std::get<PromptDesk::Show>(effects[0]).card.buttons.empty());
  EXPECT_TRUE(std::get<PromptDesk::Show>(effects[0]).card.note);
  EXPECT_TRUE(desk.read({later}).empty());
  EXPECT_EQ(shownIDs(desk.read({})), IDs{-3});
  EXPECT_TRUE(desk.pressed.empty());
  EXPECT_EQ(shownIDs(desk.read({later})), IDs{4}) << "it comes again";
}

TEST(PromptDesk, NeverGivesAnIDAgain) {
  PromptDesk desk;
  desk.read({{"Editor", "Save?", {"No", "Yes"}, false}});
  desk.clear();
  desk.read({{"Editor", "Erase all?", {"No", "Yes"}, false}});
  EXPECT_EQ(desk.choose(1, 1), std::nullopt);
}

TEST(PushBook, GivesEachTokenToOneDevice) {
  PushBook book;
  EXPECT_TRUE(book.set("a", "t", false, Lang::ko));
  EXPECT_FALSE(book.set("a", "t", false, Lang::ko));
  EXPECT_TRUE(book.said(Lang::en, "a"));
  EXPECT_FALSE(book.said(Lang::en, "b"));
  EXPECT_TRUE(book.set("b", "t", false, Lang::ko));
  EXPECT_FALSE(book.entries.contains("a"));
  book.set("a", "u", true, Lang::ko);
  book.set("c", "v", false, Lang::ko);
  auto targets = book.targets({"b", "a", "c"}, {"c"});
  ASSERT_EQ(targets.size(), 2u);
  EXPECT_EQ(targets[0].token, "u");
  EXPECT_FALSE(book.drop("none"));

  std::string text = R"({"entries":{"d":{"sandbox":true,"token":"t"}}})";
  auto old = Base::fromJSON<PushBook>(Base::JSON::parse(text));
  EXPECT_EQ(Base::toJSON(old).encoded(), text);
  EXPECT_TRUE(old.set("d", "t", true, Lang::ko));
}

TEST(PushedAsk, PressesOnlyInTime) {
  PromptCard shown = card({"no", "yes"}, {{PromptAnswer::yes, 1}});
  PushedAsk pushed{"host", 1, PromptAnswer::yes, 100};
  EXPECT_EQ(pushed.meet(shown, 99.9), PushedAsk::Outcome{1});
  EXPECT_EQ(pushed.meet(shown, 100), PushedAsk::Outcome{});
  pushed.pressed = PromptAnswer::always;
  EXPECT_EQ(pushed.meet(std::vector{shown}, 0), PushedAsk::Outcome{});
  pushed.card = 2;
  EXPECT_EQ(pushed.meet(shown, 0), std::nullopt);
}

TEST(TypedCaptcha, PairsTheFieldWithTheNearestPicture) {
  using TypedCaptcha::Seen;
  const std::vector<Seen> fields{{"CAPTCHA", {0, 0, 10, 10}, true},
                                 {"search", {0, 0, 10, 10}},
                                 {"securimage answer", {0, 0, 0, 10}},
                                 {"여기 보안 문자를", {100, 100, 10, 10}},
                                 {"captcha", {0, 0, 10, 10}}};
  const std::vector<Seen> pictures{{"captcha", {0, 0, 10}},
                                   {"logo", {100, 100, 10, 10}},
                                   {"captcha", {90, 100, 10, 10}},
                                   {"captcha", {110, 100, 10, 10}}};
  EXPECT_EQ(TypedCaptcha::pick(fields, pictures), (TypedCaptcha::Pair{3, 2}));
  EXPECT_EQ(TypedCaptcha::pick(fields, {pictures[0], pictures[1]}), std::nullopt);
  EXPECT_EQ(say(TypedCaptcha::question({.url = "https://a.com/x"}), Lang::en),
            "The plim browser hit a typed captcha on a.com. Write the letters in the picture below.");
  EXPECT_EQ(say(TypedCaptcha::note(), Lang::en).substr(0, 5), "Enter");
}

}  // namespace
}  // namespace PlimCore
