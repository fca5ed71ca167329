#include "PlimCore/Secrets/PasswordStrength.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

TEST(PasswordStrength, CountsWhatIsHardToGuess) {
  const std::pair<const char*, double> cases[] = {
      {"", 0},           {"abcdefghijkl", 4.70},  {"aaaaaaaaaaaa", 4.70},      {"é", 6.64},
      {"acacac", 28.20}, {"aZ5 aZ5 aZ5 ", 78.84}, {"zyxwvutsrqponmlkj", 4.70},
  };
  for (const auto& [password, bits] : cases) EXPECT_NEAR(PasswordStrength::bits(password), bits, 0.01) << password;
  for (const char* common : {"password", "PassWord", "dragon2024!", "123456"}) {
    EXPECT_TRUE(PasswordStrength::isCommon(common)) << common;
  }
  for (const char* rare : {"", "#7dragon", "dragonfruitpie", "abc99x7"}) {
    EXPECT_FALSE(PasswordStrength::isCommon(rare)) << rare;
  }
  EXPECT_GE(PasswordStrength::common().size(), 10'000u);
}

TEST(PasswordStrength, KnowsWhatAnAgentCouldGuess) {
  for (const char* weak : {"4711", "482913", "Summer2024!", "hunter2", "birchwood", "1q2w3e4r", "chrysanthemum"}) {
    EXPECT_TRUE(PasswordStrength::canBeGuessed(weak)) << weak;
  }
  for (const char* strong : {"pine-Kettle-42-moon", "correct horse battery staple", "x8Kq2vLm9T", "Tr0ub&dor/3x"}) {
    EXPECT_FALSE(PasswordStrength::canBeGuessed(strong)) << strong;
  }
}

}  // namespace
}  // namespace PlimCore
