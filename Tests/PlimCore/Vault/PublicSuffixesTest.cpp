#include "PlimCore/Vault/PublicSuffixes.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

TEST(PublicSuffixes, FollowTheRules) {
  const PublicSuffixes suffixes("com co.uk uk *.ck !www.ck\n*.X\n公司.cn cn 公司.hk");
  const std::pair<const char*, const char*> cases[] = {
      {"example.com", "example.com"},
      {"A.B.Example.COM", "example.com"},
      {"shop.example.co.uk", "example.co.uk"},
      {"co.uk", "co.uk"},
      {"localhost", "localhost"},
      {"a.b.unlisted", "b.unlisted"},
      {"a.ck", "a.ck"},
      {"c.b.a.ck", "b.a.ck"},
      {"www.ck", "www.ck"},
      {"d.www.ck", "www.ck"},
      {"a.b.c.x", "b.c.x"},
      {"192.168.1.20", "192.168.1.20"},
      {"[::1]", "[::1]"},
      {"12345", "12345"},
      {"", ""},
      {"a..com", ".com"},
      {"x.a.公司.cn", "a.公司.cn"},
      {"x.a.xn--55qx5d.cn", "a.xn--55qx5d.cn"},  // the same host as browsers name it
  };
  for (const auto& [host, site] : cases) EXPECT_EQ(suffixes.registrable(host), site) << host;
}

TEST(PublicSuffixes, TheSystemsListIsThere) {
  const PublicSuffixes& suffixes = PublicSuffixes::standard();
  EXPECT_EQ(suffixes.registrable("a.b.github.io"), "b.github.io");
  EXPECT_EQ(suffixes.registrable("login.example.co.kr"), "example.co.kr");
  EXPECT_EQ(suffixes.registrable("x.acme.okta.com"), "acme.okta.com");
  EXPECT_EQ(suffixes.registrable("x.acme.eu.auth0.com"), "acme.eu.auth0.com");
}

TEST(PublicSuffixes, WithoutAListEachHostIsASiteOfItsOwn) {
  EXPECT_EQ(PublicSuffixes("").registrable("a.example.com"), "a.example.com");
}

}  // namespace
}  // namespace PlimCore
