#include "PlimHost/Fill/FieldFill.h"

#include <gmock/gmock.h>

#include "Fakes/TestDesktop.h"
#include "PlimCore/Filter/RuleFilter.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimHost/Input/InputPoster.h"
#include "PlimHost/Reader/FocusedField.h"
#include "PlimHost/Reader/Typing.h"

namespace plim_host {
namespace {

using PlimCore::VaultItem;
using PlimWords::Lang;
using testing::ElementsAre;
using testing::StartsWith;

/// A vault elsewhere, whose values cannot always be had.
struct FarStore : PlimCore::MemoryStore {
  std::optional<std::string> value(const std::string& name) override {
    if (isAway) throw std::runtime_error("no network");
    return MemoryStore::value(name);
  }
  bool isAway = false;
};

struct FieldFillTest : TestDesktop {
  FieldFillTest() {
    keep("shop", "pw", PlimCore::VaultKind::login("me"));
    keep("a-note", "text", PlimCore::VaultKind::note());
  }
  void keep(const std::string& name, const std::string& value, PlimCore::VaultKind kind) {
    VaultItem item = PlimCore::KeptSecret::value(name).item;
    item.kind = std::move(kind);
    vault->keep(value, item);
  }
  /// Moves the keyboard to the field with that label.
  void focus(const std::string& label) {
    EXPECT_TRUE(eventually([&] {
      const auto now = focusedField(reader, std::nullopt);
      if (now && now->label == label) return true;
      const auto before = caret(reader);
      keys({"Tab"});
      settle(reader, before, 5);
      return false;
    })) << label;
  }
  std::string saidOf(const std::string& name, bool signIn = false) {
    const PlimProtocol::FillTarget before = fill.target(Lang::ko);
    const PlimProtocol::FillTarget after = fill.fill({name, before.mark, signIn}, "phone", Lang::ko);
    filled = after.filled;
    return after.said.value_or("");
  }

  const std::shared_ptr<FarStore> vault = std::make_shared<FarStore>();
  const std::shared_ptr<PlimCore::VaultGate> gate = std::make_shared<PlimCore::VaultGate>(true, 60, Base::bootClock());
  PlimCore::RuleFilter values{
      policy, {}, {.store = vault, .seen = std::make_shared<PlimCore::SeenSecrets>(3), .gate = gate}};
  InputPoster poster{*input, policy};
  FieldFill fill{{reader, poster, *vault, values, *gate, [this](const std::string& line) { log.push_back(line); }}};
  bool filled = false;
};

TEST_F(FieldFillTest, SignsIn) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  focus("mail address");
  EXPECT_TRUE(fill.target(Lang::ko).locked);
  EXPECT_THAT(saidOf("shop"), StartsWith("금고가 잠겨"));
  gate->open();
  const PlimProtocol::FillTarget target = fill.target(Lang::ko);
  EXPECT_EQ(target.refusal, std::nullopt);
  EXPECT_THAT(target.names, ElementsAre("a-note", "shop"));

  EXPECT_THAT(saidOf("shop", true), StartsWith("'shop'의 아이디와 암호를"));
  EXPECT_TRUE(filled);
  EXPECT_EQ(value(id(app, "AXTextField", "mail address")), "me");
  EXPECT_EQ(focusedField(reader, std::nullopt)->held, 2);
  EXPECT_THAT(saidOf("a-note", true), StartsWith("'a-note'을"));  // a field that hides what it holds takes any value
  vault->isAway = true;
  EXPECT_THAT(saidOf("shop"), testing::HasSubstr("no network")) << "it may well be in the vault";
  EXPECT_EQ(saidOf("none"), "'none'은 금고에 없어요");
  EXPECT_EQ(fill.fill({"shop", "another field", {}}, "phone", Lang::en).said,
            "The focus moved meanwhile. Check the field again");
}

/// As when the phone's line was cut before the answer.
TEST_F(FieldFillTest, AnotherTryTakesThePlaceOfTheFirst) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  gate->open();
  focus("mail address");
  saidOf("shop", true);
  keys({"shift+Tab"});
  EXPECT_TRUE(eventually([&] { return focusedField(reader, std::nullopt)->label == "mail address"; }));
  EXPECT_THAT(saidOf("shop", true), StartsWith("'shop'의 아이디와 암호를"));
  EXPECT_EQ(value(id(app, "AXTextField", "mail address")), "me");
  EXPECT_EQ(focusedField(reader, std::nullopt)->held, 2);
  saidOf("a-note");
  EXPECT_EQ(focusedField(reader, std::nullopt)->held, 4);
}

/// The page remembers another account, and the browser selects what a field holds when it gets the keyboard.
TEST_F(FieldFillTest, TakesThePlaceOfWhatAPageHolds) {
  TestApp app = TestApp::chromium(
      "data:text/html,<title>Shop</title><label>Mail <input value=old autofocus></label>"
      "<label>Password <input type=password value=stale></label>");
  gate->open();
  const auto awaitMail = [&] {
    EXPECT_TRUE(eventually([&] {
      const auto now = focusedField(reader, std::nullopt);
      return now && now->label == "Mail";
    }));
  };
  const auto holds = [&](int64_t length) {
    return eventually([&] { return focusedField(reader, std::nullopt)->held == length; });
  };
  awaitMail();
  for (int each = 0; each < 2; each++) {
    EXPECT_THAT(saidOf("shop", true), StartsWith("'shop'의 아이디와 암호를"));
    EXPECT_TRUE(holds(2));
    keys({"shift+Tab"});
    awaitMail();
    EXPECT_TRUE(holds(2));
  }
}

TEST_F(FieldFillTest, PutsNoPasswordIntoAFieldThatShowsItByNow) {
  TestApp app = TestApp::chromium(
      "data:text/html,<title>Shop</title><input type=password autofocus onkeydown=\"this.type = 'search'\">");
  gate->open();
  const auto awaitField = [&](bool secure) {
    EXPECT_TRUE(eventually([&] {
      const PlimProtocol::FillTarget now = fill.target(Lang::en);
      return !now.refusal && now.secure == secure;
    }));
  };
  awaitField(true);
  const std::string picked = fill.target(Lang::en).mark;
  keys({"Home"});
  awaitField(false);
  EXPECT_EQ(fill.fill({"shop", picked, {}}, "phone", Lang::en).said,
            "The focus moved meanwhile. Check the field again");
  EXPECT_EQ(focusedField(reader, std::nullopt)->held, 0);
}

TEST_F(FieldFillTest, TakesNothingOfADocument) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  gate->open();
  focus("Notes");
  EXPECT_THAT(saidOf("shop", true), StartsWith("아이디를 넣었어요"));
  EXPECT_THAT(value(id(app, "AXTextArea", "Notes")), testing::HasSubstr("one\ntwo"));
}

TEST_F(FieldFillTest, TypesNoPasswordWhereItShows) {
  TestApp app = TestApp::own("QtFields");
  bringToFront(app);
  gate->open();
  focus("Name");
  keys({"shift+Tab"});  // to the last button
  EXPECT_TRUE(eventually([&] { return fill.target(Lang::ko).refusal.has_value(); }));
  EXPECT_THAT(saidOf("shop"), StartsWith("포커스된 곳이 글자 칸이"));
  EXPECT_FALSE(filled);
  focus("Name");
  EXPECT_THAT(saidOf("shop", true), StartsWith("아이디를 넣었어요. 다음 칸이"));
  EXPECT_TRUE(filled);
  EXPECT_EQ(value(id(app, "AXTextField", "mail address")), "");
}

TEST_F(FieldFillTest, ReadsNotes) {
  gate->open();
  EXPECT_EQ(fill.note("a-note", "phone", Lang::en).text, "text");
  EXPECT_EQ(fill.note("shop", "phone", Lang::en).refusal, "The vault has no note 'shop'");
  EXPECT_THAT(log, ElementsAre("vault: note a-note sent to phone", "vault: note shop not sent to phone"));
}

}  // namespace
}  // namespace plim_host
