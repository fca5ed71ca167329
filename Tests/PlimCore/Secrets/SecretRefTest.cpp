#include "PlimCore/Secrets/SecretRef.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

TEST(SecretRef, IsFoundInTexts) {
  using enum SecretRef::Kind;
  std::string text =
      "{{{vault:mail}}-{{secret:1a2B3c4d}} {{vault:Mail}} {{vault:a b}} {{totp:}} {{x:y}}{{given:7}}{{account:a";
  auto found = SecretRef::all(text);
  ASSERT_EQ(found.size(), 3u);
  EXPECT_EQ(found[0].second, (SecretRef{named, "mail"}));
  EXPECT_EQ(found[1].second, (SecretRef{seen, "1a2B3c4d"}));
  EXPECT_EQ(found[2].second, (SecretRef{given, "7"}));
  for (const auto& [range, ref] : found) EXPECT_EQ(range.of(text), ref.description());
  EXPECT_FALSE(SecretRef::any("{{vault:mail}"));
}

TEST(SecretRef, KnowsNames) {
  for (const char* name : {"a", "0", "mail.work_2-b"}) EXPECT_TRUE(SecretRef::isName(name)) << name;
  for (const char* name : {"", "-a", ".a", "Mail", "a b", "é"}) EXPECT_FALSE(SecretRef::isName(name)) << name;
  EXPECT_TRUE(SecretRef::isName(std::string(64, 'a')));
  EXPECT_FALSE(SecretRef::isName(std::string(65, 'a')));
}

}  // namespace
}  // namespace PlimCore
