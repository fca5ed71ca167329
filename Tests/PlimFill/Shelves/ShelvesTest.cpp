#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimFill/Shelves/ShelfSuggestion.h"
#include "PlimFill/Shelves/VaultSections.h"

namespace PlimFill {
namespace {

using PlimCore::KeptSecret;
using PlimCore::VaultFinding;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using Why = ShelfSuggestion::Why;
using VaultShelf::View;

const PlimCore::PublicSuffixes suffixes("com");

KeptSecret named(const std::string& name, const std::vector<std::string>& collections = {}) {
  KeptSecret kept = KeptSecret::value(name);
  kept.item.collections = collections;
  return kept;
}

KeptSecret loginAt(const std::string& name, const std::string& account, const std::string& site) {
  KeptSecret kept = named(name);
  kept.item.kind = PlimCore::VaultKind::login(account);
  kept.item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(site), PlimCore::VaultSite::Match::site)};
  return kept;
}

std::vector<KeptSecret> all(const std::vector<std::string>& names) {
  std::vector<KeptSecret> items;
  for (const std::string& each : names) items.push_back(named(each));
  return items;
}

/// "Collection: row, start*3"
std::vector<std::string> shown(const std::vector<VaultShelf::Section>& sections) {
  std::vector<std::string> lines;
  for (const VaultShelf::Section& section : sections) {
    std::string line = section.collection.value_or("-") + ":";
    for (const VaultShelf::Row& row : section.rows) {
      line += " " + (row.prefix ? *row.prefix + "*" + std::to_string(row.items.size()) : row.id());
    }
    lines.push_back(line);
  }
  return lines;
}

struct SectionsTest : testing::Test {
  std::vector<std::string> listed(const std::vector<KeptSecret>& items, View view = View::all,
                                  std::string_view query = "") const {
    return shown(VaultShelf::sections(items, view, query, policy, twins));
  }
  PlimCore::Policy policy;
  PlimFill::LoginMerge::Groups twins = {{"a", "b"}};
};

TEST_F(SectionsTest, GoByCollection) {
  const std::vector<KeptSecret> items = {named("item10"), named("item2", {"Work", "bank"}), named("Éclair", {"Work"}),
                                         named("Beta"), named("beta")};
  EXPECT_THAT(listed(items), ElementsAre("bank: item2", "Work: item2 Éclair", "-: Beta beta item10"));
  EXPECT_THAT(listed(items, View::all, " ECL "), ElementsAre("-: Éclair"));
  EXPECT_THAT(listed(items, View::all, "work"), ElementsAre("-: item2 Éclair"));
  EXPECT_THAT(listed(items, View::all, "none"), IsEmpty());
  EXPECT_THAT(listed({}), IsEmpty());
}

TEST_F(SectionsTest, ShowWhatNeedsALook) {
  KeptSecret refused = named("refused");
  refused.item.refused = PlimCore::RefusedSignIn{"example.com", 5};
  KeptSecret code = named("code");
  code.item.hasOneTime = true;
  const std::vector<KeptSecret> items = {refused, code, loginAt("a", "me", "a.example.com"),
                                         loginAt("b", "ME", "example.com")};
  EXPECT_THAT(listed(items, View::check), ElementsAre("-: a b refused"));
  EXPECT_THAT(listed(items, View::oneTime), ElementsAre("-: code"));
  EXPECT_THAT(VaultShelf::counts(items, twins),
              ElementsAre(Pair(View::all, 4), Pair(View::oneTime, 1), Pair(View::passkeys, 0), Pair(View::check, 3)));
  EXPECT_THAT(VaultShelf::findings(items, twins).at("a"),
              ElementsAre(VaultFinding{VaultFinding::SameAccount{std::vector<std::string>{"a", "b"}}}));
  EXPECT_THAT(listed(items, View::all, "example.c"), ElementsAre("-: a b"));
  const std::vector<KeptSecret> ownLetters = {loginAt("shop", "me", "müller.example"),
                                              loginAt("other", "me", "a.example")};
  EXPECT_THAT(listed(ownLetters, View::all, "müll"), ElementsAre("-: shop"));
  EXPECT_THAT(listed(ownLetters, View::all, "xn--ml"), ElementsAre("-: shop"));
}

TEST_F(SectionsTest, FoldNamesThatBeginAlike) {
  const struct {
    std::vector<std::string> names;
    std::optional<std::string> collection;
    std::string line;
  } cases[] = {
      {{"shop-1", "shop-2", "shop-3", "other"}, {}, "-: other shop-*3"},
      {{"shop-1", "shop-2", "shop-3"}, {}, "-: shop-1 shop-2 shop-3"},
      {{"shop-1", "shop-2", "other"}, {}, "-: other shop-1 shop-2"},
      {{"git-hub-1", "git-hub-2", "git-hub-3", "other"}, "Git Hub", "-: git-*3 other"},
      {{"shop-1", "shop-2", "shop-3", "other"}, "Shop", "-: other shop-1 shop-2 shop-3"},
      {{"GitHub-a", "github-b", "github-c", "other"}, {}, "-: GitHub-a github-b github-c other"},
      {{"a-x-1", "a-x-2", "a-x-3", "a-y-1", "b"}, {}, "-: a-*4 b"},
      {{"a-x-1", "a-x-2", "a-x-3", "b"}, {}, "-: a-x-*3 b"},
      {{"a-1", "a-2", "a-3", "b_1", "b_2", "b_3"}, {}, "-: a-*3 b_*3"},
  };
  for (const auto& each : cases) {
    EXPECT_THAT(shown({{{}, VaultShelf::fold(all(each.names), each.collection, 3)}}), ElementsAre(each.line));
  }
  EXPECT_EQ(VaultShelf::fold(all({"shop-1", "shop-2", "a"}), {}, 1).back().id(), "fold shop-");
}

TEST(Shelve, PutsItemsIntoOneCollectionAlone) {
  PlimCore::MemoryStore store;
  store.keep("1", named("one", {"A", "B"}).item);
  PlimCore::shelve(store, {"one"}, "  A ");
  EXPECT_THAT(store.items()[0].item.collections, ElementsAre("A"));
  PlimCore::shelve(store, {"one"}, " ");
  EXPECT_THAT(store.items()[0].item.collections, IsEmpty());
}

TEST(ShelfSuggestion, PutsTogetherWhatBelongsTogether) {
  std::vector<KeptSecret> items = all({"github", "GitHub-work", "github.old", "alone", "x-1"});
  items.push_back(loginAt("mail", "me", "a.example.com"));
  items.push_back(loginAt("post", "me", "b.example.com"));
  items.push_back(loginAt("x-2", "you", "other.com"));
  items.push_back(named("github-kept", {"Dev"}));
  const ShelfSuggestion suggestion = ShelfSuggestion::of(items, suffixes);
  EXPECT_THAT(suggestion.groups,
              ElementsAre(ShelfSuggestion::Group{"github", {"github", "GitHub-work", "github.old"}, {Why::sameStart}},
                          ShelfSuggestion::Group{"mail", {"mail", "post"}, {Why::sameAccount, Why::sameSite}},
                          ShelfSuggestion::Group{"x", {"x-1", "x-2"}, {Why::sameStart}}));
  EXPECT_THAT(suggestion.unsure, ElementsAre("alone"));

  const PlimCore::Policy policy;
  EXPECT_EQ(ShelfSuggestion::offer(items, policy, suffixes), suggestion);
  items.erase(items.begin());
  EXPECT_EQ(ShelfSuggestion::offer(items, policy, suffixes), std::nullopt);
  EXPECT_EQ(ShelfSuggestion::commonWord({"mail-a", "mail-b", "bank-x", "bank-y", "b-1", "b-2"}), "b");
}

}  // namespace
}  // namespace PlimFill
