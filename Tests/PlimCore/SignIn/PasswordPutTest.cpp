#include "PlimCore/SignIn/PasswordPut.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/SignIn/SecondStep.h"
#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore {
namespace {

using namespace PasswordPut;
using Part = VaultPart::Part;

TEST(PasswordPut, GoesAloneIntoAPasswordField) {
  const auto password = FieldFocus::password;
  for (const char* alone : {"{{vault:mail}}", "{{vault:mail}}\n", "{{vault:mail}}\r"}) {
    EXPECT_EQ(step(alone, password, true), Step(Replace{})) << alone;
  }
  for (const char* not_ :
       {"{{vault:mail}}\r\n", "\n{{vault:mail}}", "a{{vault:mail}}", "{{vault:mail}}{{vault:mail}}"}) {
    EXPECT_TRUE(std::holds_alternative<Refuse>(step(not_, password, false))) << not_;
  }
  EXPECT_TRUE(std::holds_alternative<Refuse>(step("{{vault:mail}}", FieldFocus::text, true)));
  EXPECT_TRUE(std::holds_alternative<Refuse>(step("{{vault:mail}}", FieldFocus::other, false)));
  EXPECT_EQ(step("{{vault:mail}}", FieldFocus::text, false), Step(AsIs{}));
  EXPECT_EQ(step("{{vault:mail}}", std::nullopt, true), Step(AsIs{}));
}

TEST(VaultPart, TellsWhatGoesIn) {
  std::vector<KeptSecret> items = {KeptSecret::value("api"), KeptSecret::value("mail")};
  items[1].item.kind = VaultKind::login("ann");
  const char* text =
      "{{account:mail}} {{vault:api}} {{vault:none}} {{vault:mail}} {{totp:mail}} {{secret:0a}} {{given:1}}";
  EXPECT_THAT(VaultPart::all(text, items),
              testing::ElementsAre(VaultPart{"mail", Part::account}, VaultPart{"api", Part::value},
                                   VaultPart{"none", Part::value}, VaultPart{"mail", Part::password},
                                   VaultPart{"mail", Part::oneTimeCode}, VaultPart{"0a", Part::seen},
                                   VaultPart{"1", Part::given}));
  EXPECT_EQ(login(text, items), "mail");
  EXPECT_EQ(login("{{vault:api}}", items), std::nullopt);
}

TEST(SecondStep, ReadsCodes) {
  const Policy policy;
  EXPECT_EQ(codeOf(" 482 913\n", policy), "482913");
  EXPECT_EQ(codeOf("ab12-cd34", policy), "ab12-cd34");
  for (const char* bad : {"12-3", "1234567890123", "482.913", "코드1234", ""})
    EXPECT_EQ(codeOf(bad, policy), std::nullopt);
  EXPECT_EQ(shownDigits("42", policy), "42");
  for (const char* bad : {"", "12345", "4a"}) EXPECT_EQ(shownDigits(bad, policy), std::nullopt);
}

}  // namespace
}  // namespace PlimCore
