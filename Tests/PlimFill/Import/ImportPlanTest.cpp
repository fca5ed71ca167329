#include "PlimFill/Import/ImportPlan.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Import/ExchangedItem.h"
#include "PlimFill/Import/ImportFile.h"

namespace PlimFill {
namespace {

using PlimCore::VaultAgents;
using PlimCore::VaultValue;
using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* aSeed = "JBSWY3DPEHPK3PXP";

struct ImportPlanTest : testing::Test {
  ImportPlan planned(const std::string& rows) {
    return ImportPlan::of(ImportFile::read("title,url,username,password,totp,notes\n" + rows, policy), store, policy);
  }
  ImportPlan::Outcome imported(const std::string& rows) {
    return planned(rows).keep(store, VaultAgents::local, policy, 50);
  }
  /// "name: fate"
  static std::vector<std::string> shown(const ImportPlan& plan) {
    std::vector<std::string> lines;
    for (const ImportPlan::Row& row : plan.rows) {
      const char* fates[] = {"kept", "differs", "refused", "repeated", "new"};
      lines.push_back(row.name + ": " + fates[row.fate.index()]);
    }
    return lines;
  }
  std::map<std::string, std::string> values() { return store.allValues(); }

  PlimCore::MemoryStore store;
  PlimCore::Policy policy;
};

TEST_F(ImportPlanTest, TheSameFileTwiceChangesNothing) {
  const std::string file = std::string("Shop,shop.example.com,me,pw,") + aSeed + ",A note\n" +
                           "Bank,\"bank.com, www.bank.com nonsense!\",me,pw2,,\n" +
                           "Wi-Fi code!,,,spare,,\nDiary,,,,,text\nDiary,,,,,another\nOld,old.com,,key,,\n";
  const ImportPlan first = planned(file);
  EXPECT_THAT(shown(first), ElementsAre("example.com: new", "example.com-note: new", "bank.com: new", "wi-fi-code: new",
                                        "diary: new", "diary-2: new", "old.com: new"));
  EXPECT_THAT(first.rows[2].dropped, ElementsAre("nonsense!"));
  EXPECT_EQ(first.keep(store, VaultAgents::local, policy, 50), (ImportPlan::Outcome{7, 0, {}}));
  const auto before = values();
  EXPECT_EQ(VaultValue::of(before.at("example.com")), (VaultValue{"pw", aSeed}));
  EXPECT_EQ(before.at("example.com-note"), "A note");
  EXPECT_EQ(before.at("wi-fi-code"), "spare");
  for (const auto& each : store.items()) EXPECT_EQ(each.item.agents, VaultAgents::local);

  EXPECT_THAT(shown(planned(file)), testing::Each(testing::EndsWith(": kept")));
  EXPECT_EQ(imported(file), (ImportPlan::Outcome{}));
  EXPECT_EQ(values(), before);
}

TEST_F(ImportPlanTest, AddsToWhatIsKept) {
  imported("a,www.a.com,me,old,,\n");
  const std::string file = std::string("a,a.com/login,ME,old,") + aSeed +
                           ",\na,a.com,me,new,,\na,login.a.com,me,old,,\na,third.a.com,me,,,\n";
  ImportPlan plan = planned(file);
  EXPECT_THAT(shown(plan), ElementsAre("a.com: kept", "a.com: differs", "a.com: kept"));
  EXPECT_EQ(plan.keep(store, VaultAgents::all, policy, 50).changed, 1);
  EXPECT_EQ(VaultValue::of(values().at("a.com")), (VaultValue{"old", aSeed}));
  EXPECT_EQ(store.items()[0].item.places.size(), 3u);

  plan.rows[1].replace = true;
  EXPECT_EQ(plan.keep(store, VaultAgents::all, policy, 60).changed, 1);
  EXPECT_EQ(VaultValue::of(values().at("a.com")), (VaultValue{"new", aSeed, {"old"}, 60}));
  EXPECT_EQ(store.items()[0].item.places.size(), 3u);

  // A seed without a password leaves the password.
  imported("b,b.com,me,pw,,\n");
  EXPECT_THAT(shown(planned(std::string("b,b.com,me,,") + aSeed + ",\n")), ElementsAre("b.com: kept"));
}

/// Whatever two rows, or a row and the vault, say of one login comes together.
TEST_F(ImportPlanTest, LosesNoField) {
  imported("a,a.com,me,pw,,\n");
  const std::string file = std::string("a,a.com,me,pw,,first note\na,www.a.com,me,pw,otpauth://totp/A B?secret=") +
                           aSeed + ",second note\n일기,,,,,text\n";
  const ImportPlan plan = planned(file);
  EXPECT_THAT(shown(plan),
              ElementsAre("a.com: kept", "a.com-note: new", "a.com: repeated", "a.com-note-2: new", "item: new"));
  plan.keep(store, VaultAgents::all, policy, 50);
  const auto kept = values();
  EXPECT_TRUE(VaultValue::of(kept.at("a.com")).oneTime);
  EXPECT_EQ(kept.at("a.com-note") + ", " + kept.at("a.com-note-2"), "first note, second note");
  EXPECT_EQ(kept.at("item"), "일기\n\ntext") << "a name cannot say it";
  EXPECT_EQ(imported(file), (ImportPlan::Outcome{})) << "a second time there is nothing new";
}

/// Hosts of one domain can be services of their own: their secrets do not go onto each other's login.
TEST_F(ImportPlanTest, KeepsServicesApart) {
  const std::string git = "git,git.corp.com,ann,pw,,\n", vpn = std::string("vpn,vpn.corp.com,ann,pw,") + aSeed + ",\n",
                    mail = "mail,mail.corp.com,ann,other,,\n", wiki = "wiki,wiki.corp.com,ann,pw,,\n";
  const struct {
    std::string kept, file;
    std::vector<std::string> fates;
  } cases[] = {
      {"", git + vpn + mail + wiki, {"corp.com: new", "corp.com-vpn: new", "corp.com-mail: new", "corp.com: repeated"}},
      {"", vpn + git, {"corp.com: new", "corp.com: repeated"}},
      {git, vpn + mail, {"corp.com-vpn: new", "corp.com-mail: new"}},
      {vpn, git, {"corp.com: kept"}},
      {mail + git, git + mail, {"corp.com-git: kept", "corp.com: kept"}},
  };
  for (const auto& each : cases) {
    for (const auto& [name, value] : values()) store.remove(name);
    if (!each.kept.empty()) imported(each.kept);
    EXPECT_EQ(shown(planned(each.file)), each.fates);
    imported(each.file);
    const auto items = store.items();
    for (const auto& item : items) {
      const bool isVPN = std::ranges::any_of(item.item.places, [](auto& its) { return its.text() == "vpn.corp.com"; });
      EXPECT_EQ(item.item.hasOneTime, isVPN) << item.name();
    }
    EXPECT_EQ(imported(each.file), (ImportPlan::Outcome{}));
    EXPECT_EQ(store.items(), items);
  }
}

TEST_F(ImportPlanTest, SaysWhatItCannotTake) {
  const ImportPlan plan =
      planned("x,x.com,me,pw,,\nx,www.x.com,Me,pw,,\nx,x.com,me,other,,\ny,y.com,me,pw,no seed!,\n");
  EXPECT_THAT(shown(plan), ElementsAre("x.com: new", "x.com: repeated", "x.com-2: new", "y.com: new"));
  EXPECT_EQ(plan.rows[3].code, ImportPlan::Row::Code::unreadable) << "the login comes in without it";
  EXPECT_EQ(plan.rows[0].places.size(), 2u);
  store.keep("1", PlimCore::KeptSecret::value("x.com").item);
  const ImportPlan::Outcome outcome = plan.keep(store, VaultAgents::all, policy, 50);
  EXPECT_EQ(outcome.added, 2);
  ASSERT_EQ(outcome.refused.size(), 1u);
  EXPECT_EQ(outcome.refused[0].why.text(), "taken(\"x.com\")");

  policy.vaultItemsMax = 4;
  const ImportPlan more = planned("c,c.com,me,1,,\nd,d.com,me,1,,\n");
  EXPECT_EQ(more.room, 1);
  EXPECT_THROW(more.keep(store, VaultAgents::all, policy, 50), ImportPlan::NoRoom);
  EXPECT_EQ(store.items().size(), 3u);
}

TEST_F(ImportPlanTest, TakesWhatAnotherAppHandsOver) {
  const std::string key(32, 'k');
  const auto passkey = [](const std::string& user, const std::string& id) {
    return PlimCore::Passkey{"a.com", user, {id}, {"handle"}};
  };
  const ExchangedItem::Code code{"Hello!\xDE\xAD\xBE\xEF", {}, 6, 30, "Two", "A"};
  const std::vector<ExchangedItem> items = {
      {.title = "A",
       .sites = {"a.com"},
       .logins = {{"one", "1"}, {"two", "2"}},
       .codes = {code, {"", {}, 6, 30, "one", ""}},
       .notes = {"", "first", "second"},
       .passkeys = {{passkey("one", "p1"), key}, {passkey("new", "p2"), key}, {passkey("one", "p3"), "short"}},
       .others = {"card", "card"}},
      {.title = "Nothing"},
      {.title = "Code", .sites = {"b.com"}, .logins = {{"me", "pw"}}, .codes = {code}},
  };
  const ImportRead read = ImportFile::exchange(items, "Other", policy);
  ASSERT_EQ(read.entries.size(), 3u);
  EXPECT_EQ(read.entries[0], (ImportedEntry{"A", "one", "1", {"a.com"}, "", "first\n\nsecond", 1}));
  EXPECT_THAT(read.entries[1].oneTime, testing::HasSubstr("secret=JBSWY3DPEHPK3PXP"));
  EXPECT_EQ(read.entries[1].note, "");
  EXPECT_THAT(read.entries[2].oneTime, testing::HasSubstr("secret=JBSWY3DPEHPK3PXP"));
  using Skip = ImportRead::Skip;
  EXPECT_THAT(read.skipped, ElementsAre(Skip{1, Skip::OfKind{"2FA"}, "A"}, Skip{1, Skip::UnusableKey{}, "A"},
                                        Skip{1, Skip::OfKind{"card"}, "A"}, Skip{2, Skip::Empty{}, "Nothing"}));

  const ImportPlan plan = ImportPlan::of(read, store, policy);
  ASSERT_EQ(plan.passkeys.size(), 2u);
  EXPECT_EQ(plan.passkeys[0].name, "a.com");
  EXPECT_EQ(plan.passkeys[1].name, "a.com-3");
  EXPECT_EQ(plan.keep(store, VaultAgents::all, policy, 50), (ImportPlan::Outcome{5, 0, {}}));
  EXPECT_EQ(VaultValue::of(values().at("a.com")).keys.at("p1"), key);
  const ImportPlan again = ImportPlan::of(read, store, policy);
  EXPECT_EQ(again.passkeys[0].held, "a.com");
  EXPECT_EQ(again.keep(store, VaultAgents::all, policy, 50), (ImportPlan::Outcome{}));
}

}  // namespace
}  // namespace PlimFill
