#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Vault/MemoryStore.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Health/VaultHealth.h"

namespace PlimFill {
namespace {

using PlimCore::KeptSecret;
using PlimCore::VaultFinding;
using PlimCore::VaultHealthItem;
using PlimCore::VaultHealthReport;
using PlimCore::VaultValue;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

const std::string strong = "vK7#pQ2!xM9$", second = "Zr4%hT8&wN1*";

/// Knows some leaked passwords by their digests.
struct KnownLeaks : BreachRange {
  std::map<std::string, int64_t> suffixes(const std::string& prefix) override {
    asked.push_back(prefix);
    if (!failing.empty()) throw std::runtime_error(failing);
    // The digest of "password" is 5BAA61E4C9B93F3F0682250B6CF8331B7EE68FD8.
    if (prefix != "5BAA6") return {};
    return BreachCheck::suffixes("1E4C9B93F3F0682250B6CF8331B7EE68FD8:12\r\n0000000000000000000000000000000000A:0\r\n");
  }
  std::vector<std::string> asked;
  std::string failing;
};

TEST(BreachCheck, TellsFiveCharactersOfADigest) {
  KnownLeaks leaks;
  EXPECT_THAT(BreachCheck::counts({"password", strong}, leaks), ElementsAre(Pair("password", 12)));
  EXPECT_EQ(leaks.asked.size(), 2u);
  for (const std::string& each : leaks.asked) EXPECT_EQ(each.size(), 5u);
  EXPECT_THAT(BreachCheck::suffixes("ab: +3 \n\ncd:0\nef:-1\ngh::4\r\nij:k\n:5\nlm:1:2\nno:99999999999999999999"),
              ElementsAre(Pair("AB", 3), Pair("GH", 4)));
}

TEST(TwoFactorSites, AreReadFromTheDirectory) {
  const PlimCore::PublicSuffixes suffixes("com");
  const auto hosts = TwoFactorSites::hosts(
      R"({"Login.A.com": {"methods": ["sms", "totp"], "x": 1}, "b.com": {}, "c.com": {"methods": ["TOTP"]}})");
  const TwoFactorSites sites(hosts, suffixes);
  EXPECT_THAT(sites.domains, ElementsAre("a.com", "b.com"));
  EXPECT_TRUE(sites.offer({*PlimCore::WebOrigin::of("http://www.a.com:81")}, suffixes));
  EXPECT_THROW(TwoFactorSites::hosts("[]"), Base::JSONError);
  EXPECT_THROW(TwoFactorSites::hosts(R"({"a.com": {"methods": "totp"}})"), Base::JSONError);
}

struct VaultHealthTest : testing::Test {
  void keep(const std::string& name, const VaultValue& value, const std::string& account, const std::string& site,
            const std::function<void(PlimCore::VaultItem&)>& change = {}) {
    PlimCore::VaultItem item = KeptSecret::value(name).item;
    item.kind = PlimCore::VaultKind::login(account);
    item.places = {PlimCore::VaultPlace::site(*PlimCore::WebOrigin::of(site), PlimCore::VaultSite::Match::site)};
    if (change) change(item);
    store.keep(value.stored(), item);
  }
  VaultHealthReport report(BreachRange* range = nullptr, const TwoFactorSites* sites = nullptr) {
    return VaultHealth::report(store, range, {.twoFactor = sites, .at = policy.vaultOldAfter + 100, .policy = policy});
  }

  PlimCore::MemoryStore store;
  PlimCore::Policy policy;
  KnownLeaks leaks;
};

TEST_F(VaultHealthTest, SaysWhatToLookAt) {
  const PlimCore::RefusedSignIn refusal{"example.com", 5};
  keep("leaked", {"password"}, "a", "leaked.com");
  keep("twin-1", {strong}, "me", "example.com");
  keep("twin-2", {strong}, "ME", "www.example.com");
  keep("third", {strong}, "c", "third.com");
  keep("refused", {second}, "d", "refused.com", [&](auto& item) { item.refused = refusal; });
  keep("old", {second + "x", {}, {}, 99}, "e", "old.com");
  keep("fresh", {second + "y", {}, {}, 100}, "f", "fresh.com");
  keep("codes", {second + "z"}, "g", "www.codes.com");
  keep("has-codes", {second + "w", "seed"}, "h", "codes.com", [](auto& item) { item.hasOneTime = true; });
  store.keep("password", KeptSecret::value("no-site").item);

  const TwoFactorSites sites({"codes.com"}, PlimCore::PublicSuffixes::standard());
  const VaultHealthReport whole = report(&leaks, &sites);
  EXPECT_EQ(whole.breachesMissed, std::nullopt);
  using Names = std::vector<std::string>;
  const VaultFinding same{VaultFinding::SameAccount{Names{"twin-1", "twin-2"}}};
  const auto reused = [](Names names) { return VaultFinding{VaultFinding::Reused{std::move(names)}}; };
  EXPECT_THAT(whole.items,
              ElementsAre(VaultHealthItem{"leaked", {{VaultFinding::Breached{12}}, {VaultFinding::Weak{}}}},
                          VaultHealthItem{"refused", {{refusal}}}, VaultHealthItem{"twin-1", {same, reused({"third"})}},
                          VaultHealthItem{"twin-2", {same, reused({"third"})}},
                          VaultHealthItem{"codes", {{VaultFinding::TwoFactor{}}}},
                          VaultHealthItem{"old", {{VaultFinding::Old{99}}}},
                          VaultHealthItem{"third", {reused({"third", "twin-1", "twin-2"})}}));
}

TEST_F(VaultHealthTest, SaysThatLeaksWereNotLookedUp) {
  keep("leaked", {"password"}, "a", "leaked.com");
  leaks.failing = "no network";
  EXPECT_EQ(report(&leaks), (VaultHealthReport{{{"leaked", {{VaultFinding::Weak{}}}}}, "no network"}));
  EXPECT_EQ(report().breachesMissed, std::nullopt);
}

}  // namespace
}  // namespace PlimFill
