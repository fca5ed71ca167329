#include "PlimCore/Vault/VaultMatch.h"

#include <gtest/gtest.h>

#include "PlimCore/Shared/SignInPlace.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimCore {
namespace {

const PublicSuffixes publicSuffixes("com co.uk");

SignInPlace pageAt(const char* address) { return SignInPlace::page(*WebOrigin::of(address)); }
VaultPlace siteAt(const char* address, VaultSite::Match match = VaultSite::Match::site) {
  return VaultPlace::site(*WebOrigin::of(address), match);
}

TEST(VaultMatch, FindsTheBestPlace) {
  constexpr auto host = VaultSite::Match::host;
  using Fit = VaultMatch::Fit;
  const Fit onSite{VaultFit::site, false}, onHost{VaultFit::host, false}, inApp{VaultFit::app, false};
  const struct {
    const char* what;
    std::vector<VaultPlace> places;
    SignInPlace at;
    std::optional<Fit> fit;
  } cases[] = {
      {"its host", {siteAt("www.example.com")}, pageAt("www.example.com"), onHost},
      {"a sister host", {siteAt("www.example.com")}, pageAt("login.example.com"), onSite},
      {"the same host at another port", {siteAt("example.com")}, pageAt("example.com:8443"), onSite},
      {"another owner under one suffix", {siteAt("a.co.uk")}, pageAt("b.co.uk"), {}},
      {"that host alone", {siteAt("www.example.com", host)}, pageAt("example.com"), {}},
      {"that port alone", {siteAt("example.com:8443", host)}, pageAt("example.com"), {}},
      {"an unprotected page", {siteAt("example.com", host)}, pageAt("http://example.com"), Fit{VaultFit::host, true}},
      {"a protected page of an unprotected site", {siteAt("http://example.com")}, pageAt("example.com"), onHost},
      {"one of two places is for it",
       {siteAt("example.com"), siteAt("http://example.com")},
       pageAt("http://example.com"),
       onHost},
      {"an app", {siteAt("example.com"), VaultPlace::app("com.example")}, SignInPlace::app("com.example"), inApp},
      {"no app", {siteAt("example.com")}, SignInPlace::app("com.example"), {}},
      {"nowhere", {}, pageAt("example.com"), {}},
  };
  for (const auto& each : cases) {
    VaultItem item;
    item.places = each.places;
    EXPECT_EQ(VaultMatch::fit(item, each.at, publicSuffixes), each.fit) << each.what;
    EXPECT_EQ(VaultMatch::fits(item, each.at, publicSuffixes), each.fit && !each.fit->downgraded) << each.what;
  }
}

TEST(VaultMatch, SaysWhy) {
  VaultItem item;
  item.places = {siteAt("www.example.com"), VaultPlace::app("com.example")};
  EXPECT_EQ(VaultMatch::reason(item, pageAt("http://example.com"), publicSuffixes),
            "its site example.com and every subdomain of it, so http://example.com");
  EXPECT_EQ(VaultMatch::reason(item, SignInPlace::app("com.example"), publicSuffixes), "its app com.example");
  EXPECT_EQ(VaultMatch::reason(item, pageAt("other.com"), publicSuffixes), std::nullopt);
  EXPECT_EQ(VaultMatch::reach(*siteAt("example.com", VaultSite::Match::host).site(), publicSuffixes),
            "only https://example.com");
}

}  // namespace
}  // namespace PlimCore
