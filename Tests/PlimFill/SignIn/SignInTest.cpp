#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Secrets/SecretErrors.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/SignIn/LoginMerge.h"
#include "PlimFill/SignIn/SignInRow.h"
#include "PlimFill/SignIn/SignInWatch.h"
#include "PlimFill/SignIn/SiteIcon.h"

namespace PlimFill {
namespace {

using PlimCore::KeptSecret;
using PlimCore::VaultItem;
using PlimCore::VaultPlace;
using PlimCore::VaultValue;
using PlimCore::WebOrigin;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

const PlimCore::PublicSuffixes someSuffixes("com co.uk");

VaultPlace siteOf(const std::string& address) {
  return VaultPlace::site(*WebOrigin::of(address), PlimCore::VaultSite::Match::site);
}

KeptSecret login(const std::string& name, const std::string& account, const std::vector<std::string>& sites,
                 std::optional<Base::Date> kept = {}) {
  KeptSecret login = KeptSecret::value(name, kept);
  login.item.kind = PlimCore::VaultKind::login(account);
  for (const std::string& each : sites) login.item.places.push_back(siteOf(each));
  return login;
}

PlimCore::Passkey passkeyOf(const std::string& user, const std::string& id) {
  return {"example.com", user, {id}, {"handle"}};
}

std::vector<std::string> namesOf(const std::vector<VaultCandidate>& candidates) {
  std::vector<std::string> names;
  for (const VaultCandidate& each : candidates) names.push_back(each.kept.name());
  return names;
}

TEST(VaultCandidates, TheBestComesFirst) {
  KeptSecret note = login("note", "", {"www.example.com"});
  note.item.kind = PlimCore::VaultKind::note();
  const std::vector<KeptSecret> items = {
      login("sister", "me", {"login.example.com"}, Base::Date{9}),
      note,
      login("b", "me", {"www.example.com"}),
      login("a", "me", {"www.example.com"}),
      login("old", "me", {"www.example.com"}, Base::Date{1}),
      login("new", "me", {"www.example.com"}, Base::Date{2}),
      login("elsewhere", "me", {"example.co.uk"}),
  };
  const auto page = PlimCore::SignInPlace::page(*WebOrigin::of("www.example.com"));
  EXPECT_THAT(namesOf(logins(page, items, someSuffixes)), ElementsAre("new", "old", "a", "b", "sister"));
  const auto plain = PlimCore::SignInPlace::page(*WebOrigin::of("http://www.example.com"));
  const std::vector<KeptSecret> both = {login("https", "", {"www.example.com"}, Base::Date{2}),
                                        login("http", "", {"http://www.example.com"})};
  EXPECT_THAT(namesOf(logins(plain, both, someSuffixes)), ElementsAre("http", "https"));
}

TEST(SignInRows, PairPasskeysWithTheirLogins) {
  const VaultCandidate first{login("shop", " Me ", {}), {}}, second{login("shop-2", "you", {}), {}};
  const auto passkey = [](const std::string& item, const std::string& user) {
    return KeptPasskey{login(item, "", {}), passkeyOf(user, user)};
  };
  const std::vector<KeptPasskey> passkeys = {passkey("shop-2", "other"), passkey("alone", "me\t"),
                                             passkey("shop-2", "you")};
  const std::vector<SignInRow> rows = SignInRow::rows({first, second}, passkeys);
  EXPECT_THAT(rows,
              ElementsAre(SignInRow{first, passkeys[1]}, SignInRow{second, passkeys[0]}, SignInRow{{}, passkeys[2]}));
  const auto said = [](const SignInRow& row) { return PlimWords::say(row.button(), PlimWords::Lang::ko); };
  EXPECT_EQ(said(rows[0]), "shop ·  Me ");
  EXPECT_EQ(said(rows[2]), "you · 패스키");
}

TEST(SignInWatch, ReadsTheSitesAnswer) {
  const PlimCore::SignInLook shown{true, false, {"Cookies?"}};
  const auto judged = [&](const PlimCore::SignInLook& baseline, const PlimCore::SignInLook& look) {
    return SignInWatch("shop", "example.com", 0, baseline).judge(look);
  };
  EXPECT_EQ(judged(shown, shown), SignInOutcome::open);
  EXPECT_EQ(judged(shown, {}), SignInOutcome::passed);
  EXPECT_EQ(judged({}, {}), SignInOutcome::open);
  EXPECT_EQ(judged(shown, {true, true, {}}), SignInOutcome::refused);
  EXPECT_EQ(judged({true, true, {}}, {true, true, {}}), SignInOutcome::open);
  EXPECT_EQ(judged(shown, {true, false, {"Cookies?", "Wrong password"}}), SignInOutcome::refused);

  PlimCore::MemoryStore store;
  VaultItem item = login("shop", "me", {}).item;
  item.formerNames = {"store"};
  store.keep("pw", item);
  const PlimCore::RefusedSignIn refusal{"example.com", 5};
  EXPECT_FALSE(signedIn(store, "shop", SignInOutcome::passed, {}));
  EXPECT_TRUE(signedIn(store, "store", SignInOutcome::refused, refusal));
  EXPECT_EQ(store.items()[0].item.refused, refusal);
  dismissRefused(store, "store");
  EXPECT_TRUE(signedIn(store, "shop", SignInOutcome::passed, {}));
  EXPECT_EQ(store.items()[0].item, item);
  store.keep("x", KeptSecret::value("value").item);
  EXPECT_FALSE(signedIn(store, "value", SignInOutcome::refused, refusal));
}

TEST(LoginMerge, FindsTwins) {
  const std::vector<KeptSecret> items = {
      login("a", " Me@x", {"www.example.com"}),
      login("b", "me@X", {"http://login.example.com:8080", "b.com"}),
      login("c", "you", {"example.com"}),
      login("d", "", {"b.com"}),
      login("e", "me@x", {"192.168.0.1"}),
      login("f", "me@x", {"192.168.0.2"}),
      KeptSecret::value("g"),
  };
  EXPECT_THAT(LoginMerge::sameAccount(items, someSuffixes), ElementsAre(ElementsAre("a", "b")));
  EXPECT_THAT(LoginMerge::sameSite(items, someSuffixes),
              ElementsAre(ElementsAre("a", "b", "c"), ElementsAre("b", "d")));
}

/// Two services of one domain keep their secrets apart, also where a third login would fit both.
TEST(LoginMerge, LeavesOtherServicesAlone) {
  using Host = const char*;
  struct Kept {
    Host host;
    VaultValue value;
  };
  const VaultValue one{"one"}, two{"two"}, seed{"one", "JBSWY3DPEHPK3PXP"}, other{"one", "GEZDGNBVGY3TQOJQ"};
  const VaultValue address{"one", "otpauth://totp/x?secret=jbswy3dpehpk3pxp"};
  const struct {
    std::vector<Kept> logins;
    LoginMerge::Groups twins;
  } cases[] = {
      {{{"git.example.com", one}, {"vpn.example.com", two}}, {}},
      {{{"git.example.com", one}, {"vpn.example.com", one}}, {{"0", "1"}}},
      {{{"git.example.com", one}, {"git.example.com", two}}, {{"0", "1"}}},
      {{{"example.com", one}, {"www.example.com", two}}, {{"0", "1"}}},
      {{{"git.example.com", seed}, {"git.example.com", other}}, {}},
      {{{"git.example.com", seed}, {"git.example.com", address}}, {{"0", "1"}}},
      {{{"git.example.com", seed}, {"vpn.example.com", one}, {"git.example.com", other}}, {{"0", "1"}}},
  };
  for (const auto& each : cases) {
    PlimCore::MemoryStore store;
    for (const auto& [host, value] : each.logins) {
      store.keep(value.stored(), login(std::to_string(store.items().size()), "ann", {host}).item);
    }
    EXPECT_EQ(LoginMerge::twins(store.items(), store.allValues(), someSuffixes), each.twins);
    if (!each.twins.empty()) continue;
    const auto before = store.allValues();
    EXPECT_THROW(LoginMerge::merge(store, {"1"}, "0", PlimCore::Policy()), PlimWords::SpokenError);
    EXPECT_EQ(store.allValues(), before);
  }
}

/// However many earlier passwords there are, those in use come first.
TEST(LoginMerge, CutsNoPasswordInUse) {
  const std::vector<std::string> old = {"a", "b", "c", "d", "e"};
  PlimCore::MemoryStore store;
  PlimCore::Policy policy;
  store.keep(VaultValue{"one", {}, old}.stored(), login("1", "ann", {"example.com"}).item);
  store.keep(VaultValue{"two", {}, old}.stored(), login("2", "ann", {"example.com"}).item);
  store.keep(VaultValue{"three", {}, old}.stored(), login("3", "ann", {"example.com"}).item);
  policy.vaultStoredMax = 1;
  LoginMerge::merge(store, {"2", "3"}, "1", policy);
  EXPECT_EQ(VaultValue::of(*store.value("1")), (VaultValue{"one", {}, {"two", "three"}}));
}

TEST(LoginMerge, MakesOneOfMany) {
  PlimCore::MemoryStore store;
  VaultItem home = login("home", "", {"example.com"}).item;
  home.hasPassword = false;
  home.collections = {"Work"};
  VaultItem other = login("other", "me", {"example.com", "b.com"}).item;
  other.formerNames = {"home", "older"};
  other.passkeys = {passkeyOf("me", "id")};
  other.collections = {"Bank"};
  const VaultItem third = login("third", "you", {}).item;
  store.keep("", home);
  store.keep(VaultValue{"new", "seed", {"old", "older"}, 7, {{"id", "key"}}}.stored(), other);
  store.keep("old", third);

  PlimCore::Policy policy;
  policy.vaultPreviousMax = 1;
  EXPECT_THROW(LoginMerge::merge(store, {"other", "none"}, "home", policy), PlimCore::SecretUnknown);
  EXPECT_EQ(store.items().size(), 3u);
  LoginMerge::merge(store, {"other", "home", "third"}, "home", policy);

  VaultItem whole = login("home", "me", {"example.com", "b.com"}).item;
  whole.hasOneTime = true;
  whole.formerNames = {"other", "older", "third"};
  whole.passkeys = other.passkeys;
  whole.collections = {"Work"};
  EXPECT_THAT(store.items(), ElementsAre(KeptSecret{whole, {}}));
  EXPECT_EQ(VaultValue::of(*store.value("home")), (VaultValue{"new", "seed", {"old"}, 7, {{"id", "key"}}}));

  LoginMerge::add(store, siteOf("c.com"), "home");
  LoginMerge::add(store, siteOf("c.com"), "home");
  EXPECT_EQ(store.items()[0].item.places.size(), 3u);
}

TEST(SiteIcon, RanksWhatAPageOffers) {
  const char* page = R"(<head><LINK REL="icon" HREF='/small.png?a=1&amp;b=2' sizes="16x16 32x32">
<link rel="mask-icon" href="mask.svg"><link rel=icon href=big.png sizes=192x192>
<link rel="apple-touch-icon" data-href="no.png" hreflang="en" href="//cdn.example.net/./x/../touch.png">
<link rel="shortcut icon" type="image/svg+xml" href="drawing"><link rel="icon" href="data:image/png,x">
<link rel="icon" href="/favicon.ico"><link rel="icon" href="open)";
  EXPECT_THAT(SiteIcon::candidates(page, *WebOrigin::of("example.com")),
              ElementsAre("https://cdn.example.net/touch.png", "https://example.com/big.png",
                          "https://example.com/small.png?a=1&b=2", "https://example.com/favicon.ico",
                          "https://example.com/drawing", "https://example.com/apple-touch-icon.png"));
  EXPECT_THAT(SiteIcon::links("<p>"), IsEmpty());
  EXPECT_EQ(SiteIcon::size("any"), 0);
  EXPECT_EQ(SiteIcon::attribute("href", "<link href=\"open"), std::nullopt);

  VaultItem item = login("a", "", {"shop.example.com"}).item;
  item.places.insert(item.places.begin(), VaultPlace::app("com.example"));
  EXPECT_EQ(SiteIcon::origin(item)->text(), "https://shop.example.com");
  item.kind = {passkeyOf("me", "id")};
  EXPECT_EQ(SiteIcon::origin(item)->text(), "https://example.com");
}

}  // namespace
}  // namespace PlimFill
