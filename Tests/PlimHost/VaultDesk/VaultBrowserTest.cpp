#include "PlimHost/VaultDesk/VaultBrowser.h"

#include <gmock/gmock.h>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"

using namespace plim_host;
using PlimCore::KeptSecret;
using PlimCore::VaultKind;
using testing::ElementsAre;

namespace {

KeptSecret kept(const std::string& name, VaultKind kind, std::vector<std::string> collections = {}) {
  return {{.name = name, .kind = std::move(kind), .collections = std::move(collections)}, {}};
}

struct VaultBrowserTest : testing::Test {
  std::shared_ptr<const VaultBrowser> browser() {
    return VaultBrowser::of(
        state,
        {.change = [this](const auto& change, const Reply&) { done.push_back(change.id + "=" + change.value); },
         .shelve = [this](const auto& names, const auto& to,
                          const Reply&) { done.push_back(Base::joined(names, "+") + " to " + to.value_or("none")); },
         .revoke = {},
         .step = {}},
        policy);
  }
  void keep(std::vector<KeptSecret> items) { state.vault.value = std::move(items); }
  std::vector<std::string> titles(const VaultMenu& menu) {
    std::vector<std::string> titles;
    for (const VaultCommand& each : menu) titles.push_back(each.title);
    return titles;
  }

  PlimCore::Policy policy;
  VaultDeskState state{.language = PlimWords::Lang::en};
  std::vector<std::string> done;
};

TEST_F(VaultBrowserTest, OffersWhatCanBeDoneWithAnItem) {
  KeptSecret bare = kept("bare", VaultKind::login("me"));
  bare.item.hasPassword = false;
  keep({kept("token", {}, {"Work"}), kept("note", VaultKind::note()), bare});
  const auto vault = browser();
  EXPECT_THAT(titles(vault->menu({"token"})), ElementsAre("Move to group", "", "Show", "Delete…"));
  EXPECT_THAT(titles(vault->menu({"note"})), ElementsAre("Move to group", "", "Open", "Delete…"));
  EXPECT_THAT(titles(vault->menu({"bare"})), ElementsAre("Move to group", "", "Delete…"));
  EXPECT_THAT(titles(vault->menu({"note", "token"})), ElementsAre("Move to group"));

  EXPECT_EQ(std::get<VaultPane>(vault->detail({}, {"token"})).sections.size(), 5u);
  state.earlier = {{"token", {{"id", 8}}}};
  const auto pane = std::get<VaultPane>(browser()->detail({}, {"token"}));
  std::get<VaultPane::Fact>(pane.sections.at(2).rows.at(0)).button->run({});
  EXPECT_THAT(std::exchange(done, {}), ElementsAre("vaultEarlier.token=id"));
  const auto note = std::get<VaultPane>(vault->detail({}, {"note"}));
  std::get<VaultPane::Fact>(note.sections.at(0).rows.at(1)).button->run({});
  EXPECT_THAT(std::exchange(done, {}), ElementsAre("vault.note=open"));

  const VaultMenu menu = vault->menu({"token"});
  menu[2].run({});
  EXPECT_TRUE(menu[3].question);
  menu[3].run({});
  const VaultMenu& moves = menu[0].entries;
  EXPECT_THAT(titles(moves), ElementsAre("Work", "", "New group…", "Take out of its group"));
  moves[2].named("  two   words ", {});
  moves[2].named("   ", {});
  moves[3].run({});
  EXPECT_TRUE(vault->drop("a\n\nb", {ShelfPick::Shelf("Work")}, {}));
  EXPECT_FALSE(vault->drop("\n", {ShelfPick::Shelf("Work")}, {}));
  EXPECT_FALSE(vault->drop("a", {ShelfPick::View::all}, {}));
  EXPECT_THAT(done, ElementsAre("vault.token=reveal", "vault.token=remove", "token to two words", "token to none",
                                "a+b to Work"));
}

TEST_F(VaultBrowserTest, ListsWhatIsLookedFor) {
  keep({kept("aws-key", {}, {"Work"}), kept("aws-id", {}, {"Work"}), kept("aws-zone", {}, {"Work"}),
        kept("mail", VaultKind::login("me"), {"Work", "Home"}), kept("wifi", {})});
  const auto vault = browser();
  const std::vector<VaultBrowser::Shelves> shelves = vault->shelves();
  std::vector<std::string> groups;
  for (const VaultBrowser::Shelf& each : shelves.at(1).rows) {
    groups.push_back(each.title + " " + std::to_string(each.count));
  }
  EXPECT_THAT(groups, ElementsAre("Home 0", "Work 4", "No groups 1"));

  const VaultBrowser::List work = vault->list({ShelfPick::Shelf("Work")}, "");
  const VaultBrowser::Row& fold = work.sections.back().rows.at(0);
  EXPECT_EQ(fold.start, "aws-");
  EXPECT_EQ(fold.items.at(0).title, "id");
  EXPECT_EQ(fold.items.at(0).id, "aws-id");
  const VaultBrowser::List found = vault->list({ShelfPick::View::all}, "wif");
  EXPECT_EQ(found.sections.at(0).title, "");
  EXPECT_TRUE(vault->list({ShelfPick::View::all}, "nothing").notice);

  state.vault.value = {};
  EXPECT_TRUE(browser()->list({ShelfPick::View::all}, "").isReading);
}

/// A site's hosts may be services of their own.
TEST_F(VaultBrowserTest, ListsTheSameTwinsAsTheCheck) {
  PlimCore::MemoryStore store;
  const auto keep = [&](const char* name, const char* host, const char* password) {
    KeptSecret login = kept(name, VaultKind::login("ann"));
    login.item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of("https://" + std::string(host)),
                                                    PlimCore::VaultSite::Match::site)};
    store.keep(password, login.item);
  };
  keep("git", "git.corp.example", "one");
  keep("vpn", "vpn.corp.example", "two");
  keep("wiki", "wiki.corp.example", "three");
  keep("wiki-2", "wiki.corp.example", "four");
  const VaultSnapshot snapshot = VaultSnapshot::of(store, nullptr);
  state.vault = snapshot.names;
  state.twins = snapshot.twins;
  const VaultBrowser::List list = browser()->list({ShelfPick::View::check}, "");
  std::vector<std::string> names;
  for (const VaultBrowser::Row& row : list.sections.at(0).rows) names.push_back(row.items.at(0).id);
  EXPECT_THAT(names, ElementsAre("wiki", "wiki-2"));
  EXPECT_EQ(browser()->shelves().at(0).rows.at(3).count, 2u);
}

/// Whatever collection of an item a key reaches, it opens the item.
TEST_F(VaultBrowserTest, TellsWhoCanOpenAnItem) {
  using PlimMCP::AgentKeys::Key;
  keep({kept("token", {}, {"Work", "Shared"}), kept("note", VaultKind::note(), {"Shared"})});
  state.keys = {Key{.id = "k1", .agent = "Agent"}.reaching({.collections = {"Shared"}, .items = {}, .names = true})};
  const auto item = std::get<VaultPane>(browser()->detail({}, {"token"}));
  const auto& holders = std::get<VaultPane::Fact>(item.sections.at(3).rows.back());
  EXPECT_EQ(holders.value, "Agent");
  const auto key = std::get<VaultPane>(browser()->detail({ShelfPick::Keys{}}, {"k1"}));
  EXPECT_EQ(key.sections.at(4).title, "Values it opens now: 1");
  EXPECT_EQ(browser()->list({ShelfPick::Keys{}}, "").sections.at(0).rows.at(0).items.at(0).about,
            "Groups Shared · List of names");
}

}  // namespace
