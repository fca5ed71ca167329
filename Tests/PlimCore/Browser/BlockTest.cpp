#include "PlimCore/Browser/Block.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/BlockRule.h"
#include "PlimCore/Browser/BrowserErrors.h"
#include "PlimCore/Browser/CaptchaRounds.h"

using namespace PlimCore;
using testing::ElementsAre;

namespace {

const std::string page = "https://shop.example/cart";

TEST(BlockEvent, ReadsWhatHoldsAPageUp) {
  struct Case {
    const char* method;
    const char* body;
    std::optional<BlockEvent> expected;
  };
  const Case cases[] = {
      {"Page.javascriptDialogOpening", R"({"url":"","message":"Sure?","type":"confirm"})",
       BlockEvent{{BlockKind::dialog, page, "Sure?"}, {}}},
      {"Page.javascriptDialogOpening", R"({"url":"https://a.example/","message":"x","type":"beforeunload"})",
       BlockEvent{{BlockKind::dialog, "https://a.example/", "이 페이지를 떠날까요?"}, {}}},
      {"Browser.downloadWillBegin", R"({"url":"https://a.example/f","suggestedFilename":"f.pdf","guid":"g1"})",
       BlockEvent{{BlockKind::download, "https://a.example/f", "f.pdf"}, "g1"}},
      {"Page.fileChooserOpened", R"({"mode":"selectMultiple","backendNodeId":42})",
       BlockEvent{{BlockKind::upload, page, "multiple"}, "42"}},
      {"Target.targetCreated",
       R"({"targetInfo":{"type":"page","openerId":"T1","targetId":"T2","url":"https://login.example/"}})",
       BlockEvent{{BlockKind::popup, page, "https://login.example/"}, "T2"}},
      {"Target.targetCreated", R"({"targetInfo":{"type":"page","openerId":"other","targetId":"T2"}})", std::nullopt},
      {"Page.frameNavigated", "{}", std::nullopt},
      {"Page.fileChooserOpened", "no JSON", BlockEvent{{BlockKind::upload, page, ""}, {}}},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(BlockEvent::read(each.method, each.body, "T1", page), each.expected) << each.method << each.body;
  }
}

std::string wayOf(BlockKind kind, const BrowserSettings& settings, bool ownChrome = false) {
  return BlockRule::way({kind, page, ""}, settings, ownChrome).text();
}

TEST(BlockRule, TheSettingsChooseTheWay) {
  BrowserSettings settings;
  EXPECT_EQ(wayOf(BlockKind::captcha, settings, true), "askPerson(live, show, ownChrome, decline)");
  EXPECT_EQ(wayOf(BlockKind::dialog, settings), "askPerson(accept, dismiss)");
  EXPECT_EQ(wayOf(BlockKind::download, settings), "askPerson(save, decline)");
  EXPECT_EQ(wayOf(BlockKind::upload, settings), "fileFromAgent");
  EXPECT_EQ(wayOf(BlockKind::permission, settings), "answer(deny)");
  EXPECT_EQ(wayOf(BlockKind::popup, settings), "answer(follow)");
  for (auto [kind, word] : {std::pair(BlockKind::signIn, "refuse"), std::pair(BlockKind::dialog, "dismiss"),
                            std::pair(BlockKind::permission, "ask"), std::pair(BlockKind::popup, "ask")}) {
    EXPECT_TRUE(settings.set(kind, word));
  }
  EXPECT_FALSE(settings.set(BlockKind::captcha, "save"));
  EXPECT_EQ(wayOf(BlockKind::signIn, settings),
            "refuse(the person set sign_in to refuse in the plim browser's settings)");
  EXPECT_EQ(wayOf(BlockKind::dialog, settings), "answer(dismiss)");
  EXPECT_EQ(wayOf(BlockKind::permission, settings), "askPerson(show, deny)");
  EXPECT_EQ(wayOf(BlockKind::popup, settings), "askPerson(follow, decline)");
  EXPECT_EQ(settings.summary(),
            "remote off, captcha ask, sign_in refuse, dialog dismiss, download ask, upload ask, permission ask, popup "
            "ask, action ask, ads hidden");
}

TEST(BlockRule, ChoicesAreOrderedForTheCard) {
  using enum AskChoice::Kind;
  std::vector<AskChoice> choices = {{live, {}}, {ownChrome, {}}, {decline, {}}};
  EXPECT_THAT(BlockRule::afterLoop(choices),
              ElementsAre(AskChoice{show, {}}, AskChoice{ownChrome, {}}, AskChoice{decline, {}}));
  EXPECT_THAT(BlockRule::mouseFirst(choices).front(), (AskChoice{show, {}}));
  EXPECT_THAT(BlockCard::order(choices), ElementsAre(choices[2], choices[0], choices[1]));
}

TEST(BlockRule, WordsForThePerson) {
  Block signIn{BlockKind::signIn, page, "Cart"};
  EXPECT_EQ(say(BlockRule::question(signIn), PlimWords::Lang::en),
            "The plim browser needs a sign-in on shop.example.\nCart");
  const Block leaving =
      BlockEvent::read("Page.javascriptDialogOpening", R"({"type": "beforeunload"})", "", page)->block;
  EXPECT_THAT(say(BlockRule::question(leaving), PlimWords::Lang::en), testing::HasSubstr("\nLeave this page?"));
  EXPECT_EQ(
      say(BlockRule::shown(signIn), PlimWords::Lang::en),
      "The plim browser is on the screen (shop.example). Press Done when you're done, and leave the window open.");
  using enum AskChoice::Kind;
  for (AskChoice::Kind kind : {live, show, ownChrome, decline, done, enter}) {
    EXPECT_NE(say(title({kind, {}}), PlimWords::Lang::en), title({kind, {}}).key);
  }
  for (const auto& [answer, word] : textsOf(PageAnswer())) {
    EXPECT_NE(say(title(AskChoice::answering(answer)), PlimWords::Lang::en), title(AskChoice::answering(answer)).key);
  }
}

TEST(BlockRule, ACaptchaIsWhatIsNotPassed) {
  const std::string anchor = "https://www.google.com/recaptcha/api2/anchor?k=1";
  EXPECT_TRUE(BlockRule::isCaptcha("Just a MOMENT...", {}, {""}));
  EXPECT_TRUE(BlockRule::isCaptcha("Shop", {anchor}, {}));
  EXPECT_FALSE(BlockRule::isCaptcha("Shop", {anchor + "&size=invisible"}, {}));
  EXPECT_TRUE(BlockRule::isCaptcha("Shop", {"https://newassets.hcaptcha.com/c/1#frame=checkbox&id=0"}, {}));
  EXPECT_FALSE(BlockRule::isCaptcha("Just a moment...", {anchor}, {"", "token"}));
}

TEST(BlockRule, ADownloadKeepsItsNameWithinItsFolder) {
  auto name = [](std::string_view suggested) {
    return BlockRule::savedName(
        suggested, [](const std::string& each) { return each == "a.pdf" || each == "a (2).pdf" || each == "notes"; });
  };
  EXPECT_EQ(name("../x:y"), "_.._x_y");
  EXPECT_EQ(name(""), "download");
  EXPECT_EQ(name("a.pdf"), "a (3).pdf");
  EXPECT_EQ(name("notes"), "notes (2)");
  std::string letters;
  for (int i = 0; i < 90; i++) letters += "가";  // three bytes each
  const std::string kept = name(letters + ".pdf");
  EXPECT_LE(kept.size(), 240U) << "disks take no more than 255";
  EXPECT_TRUE(Base::isValidUTF8(kept) && kept.ends_with("가.pdf")) << kept;
}

TEST(BlockRule, OneCaptchaOrSignInIsTheSitesAndAStepIsItsAgents) {
  const BlockRule::HandedOver captcha{{BlockKind::captcha, page, "a"}, "m1", "ann"};
  const BlockRule::HandedOver step{{BlockKind::action, page, "Pay"}, "m1", "ann"};
  EXPECT_TRUE(BlockRule::isSame(captcha, {{BlockKind::captcha, page, "b"}, "m2", "bob"}));
  EXPECT_FALSE(BlockRule::isSame(captcha, {{BlockKind::captcha, "https://other.example/", "a"}, "m1", "ann"}));
  EXPECT_FALSE(BlockRule::isSame(captcha, {{BlockKind::signIn, page, "a"}, "m1", "ann"}));
  EXPECT_TRUE(BlockRule::isSame(step, step));
  EXPECT_FALSE(BlockRule::isSame(step, {{BlockKind::action, page, "Confirm the address"}, "m1", "ann"}));
  EXPECT_FALSE(BlockRule::isSame(step, {step.block, "m2", "ann"}));
  EXPECT_FALSE(BlockRule::isSame(step, {step.block, "m1", "bob"}));
}

TEST(CaptchaRounds, ACaptchaThatComesBackAfterTapsIsALoop) {
  using enum CaptchaRounds::Seen;
  CaptchaRounds rounds({"f1"}, 1);
  EXPECT_EQ(rounds.look({"f2"}, 1, true, 2), going) << "new frames without taps are no round";
  rounds.tapped();
  EXPECT_EQ(rounds.look({"f3"}, 1, true, 2), going);
  EXPECT_EQ(rounds.look({"f4"}, 1, true, 2), going);
  rounds.tapped();
  EXPECT_EQ(rounds.look({"f4"}, 2, true, 2), looped);

  CaptchaRounds other({}, 1);
  EXPECT_EQ(other.look({}, 1, false, 2), going);
  EXPECT_EQ(other.look({}, 1, false, 2), going) << "nobody tapped";
  other.tapped();
  EXPECT_EQ(other.look({}, 1, false, 2), going);
  EXPECT_EQ(other.look({}, 1, false, 2), passed);
}

TEST(BrowserBlocked, TellsTheAgentWhatToDoNext) {
  Block block{BlockKind::upload, page, ""};
  EXPECT_STREQ(BrowserBlocked(block, {BrowserBlocked::End::Refused{"no uploads"}}).what(),
               "upload on https://shop.example/cart: no uploads; carry on without this page, or tell the person");
  EXPECT_EQ((BrowserBlocked::End{BrowserBlocked::End::FileWanted{true}}.word()), "file_wanted");
  EXPECT_EQ((BrowserBlocked::End{BrowserBlocked::End::Plain::withPerson}.word()), "with_person");
}

TEST(Block, AddressesAreToldWithoutKeys) {
  for (const auto& [address, told] : std::initializer_list<std::pair<const char*, const char*>>{
           {"https://a.example/list?page=2&q=red+shoes#top", "https://a.example/list?page=2&q=red+shoes#top"},
           {"https://a.example/in?code=4f2&zipcode=10115&accessToken=x",
            "https://a.example/in?code=…&zipcode=10115&accessToken=…"},
           {"https://a.example/#access_token=abc&id=7", "https://a.example/#access_token=…&id=7"},
           {"https://ann:pw@a.example/reset/Ab3dEf6hIj9kLm2nOp5q?u=9fQx7Lw2Zt8Kp4Rb", "https://a.example/reset/…?u=…"},
           {"https://a.example/mens-running-shoes-2024-blue-size-44",
            "https://a.example/mens-running-shoes-2024-blue-size-44"},
       }) {
    EXPECT_EQ(toldAddress(address), told);
  }
}

}  // namespace
