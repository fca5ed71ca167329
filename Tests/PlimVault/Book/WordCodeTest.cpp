#include "PlimVault/Book/WordCode.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimVault/Book/VaultCodes.h"
#include "System/Crypto/Digest.h"

namespace PlimVault {
namespace {

using testing::StartsWith;
using testing::ThrowsMessage;

/// The first letters of each word, in capitals and with other separators.
std::string sloppily(const std::vector<std::string>& words) {
  std::string typed = "\t";
  for (const std::string& each : words) typed += Base::upper(each.substr(0, 4)) + (typed.size() % 2 ? ", " : "\n");
  return typed;
}

TEST(RecoveryWords, AreThePublishedList) {
  const auto& words = RecoveryWords::all();
  std::string file;
  std::set<std::string_view> beginnings;
  for (std::string_view each : words) {
    file.append(each).append("\n");
    beginnings.insert(each.substr(0, 4));
  }
  EXPECT_EQ(Base::hex(System::sha256(file)), "2f5eed53a4727b4bf8880d8f3f199efc90e58503646d9ff8eff3a2ed3b24dbda");
  EXPECT_EQ(beginnings.size(), 2048u);
}

TEST(WordCode, ChecksWithTheUsualSum) {
  EXPECT_EQ(WordCode::check("123456789"), 0xF4);
  EXPECT_EQ(WordCode::check("abc"), 0x5F);
  EXPECT_EQ(WordCode::check(""), 0);
}

TEST(WordCode, PacksBitsInOrder) {
  // 88 bits: 80 of the seed and the sum of the zeros, which is 0; the last word alone differs when the last bit does.
  EXPECT_EQ(WordCode::words(std::string(10, '\0')), std::vector<std::string>(8, "abandon"));
  EXPECT_EQ(WordCode::words(std::string(10, '\xFF')).at(0), "zoo");
  EXPECT_EQ(WordCode::words(std::string("\x00\x20", 2) + std::string(8, '\0')).at(0), "ability");
}

TEST(WordCode, ReadsBackWhatAPersonTypes) {
  for (size_t bytes : {10, 32}) {
    const std::string seed = Base::randomBytes(bytes);
    const std::vector<std::string> words = WordCode::words(seed);
    EXPECT_EQ(words.size(), WordCode::wordCount(bytes));
    EXPECT_EQ(WordCode::seed(Base::joined(words, " "), bytes), seed);
    EXPECT_EQ(WordCode::seed(sloppily(words), bytes), seed);
  }
}

TEST(WordCode, SaysWhatIsWrong) {
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"abandon abandon", "It takes 8 words (there are 2)"},
      {"abandon act abandonx abandon abandon abandon abandon abandon", "Word 3 is not on the list of words"},
      {"abandon aba abandon abandon abandon abandon abandon abandon", "Word 2 is not on the list of words"},
      {"abandon 가나다라 abandon abandon abandon abandon abandon abandon", "Word 2 is not on the list of words"},
      {"ability abandon abandon abandon abandon abandon abandon abandon",
       "All of them are words of the list, but one is wrong or they are in another order"},
  };
  for (const auto& [typed, text] : cases) {
    EXPECT_THAT([&] { WordCode::seed(typed, 10); }, ThrowsMessage<WordCodeError>(text)) << typed;
  }
}

TEST(WordCode, MatchesOneTypedWord) {
  EXPECT_TRUE(WordCode::matches(" Aban ", "abandon"));
  EXPECT_TRUE(WordCode::matches("act", "act"));
  for (const char* typed : {"aba", "abandons", "", "able"}) EXPECT_FALSE(WordCode::matches(typed, "abandon")) << typed;
}

TEST(Codes, KeepTheirSeed) {
  const std::string text = "plim-vault-join:abandon abandon abandon abandon abandon abandon abandon abandon";
  const std::optional<JoinCode> code = JoinCode::fromQR(text);
  ASSERT_TRUE(code);
  EXPECT_EQ(code->seed(), std::string(10, '\0'));
  EXPECT_EQ(code->qr(), text);
  EXPECT_EQ(JoinCode::fromWords("aban aban aban aban aban aban aban aban"), *code);
  EXPECT_EQ(JoinCode::fromQR("PLIM-VAULT-JOIN:" + text.substr(16)), std::nullopt);
  EXPECT_EQ(JoinCode::fromQR(text.substr(0, text.size() - 8)), std::nullopt);

  const RecoveryCode recovery(std::string(32, '\0'));
  EXPECT_TRUE(recovery.matches("ABAN", 23));
  EXPECT_FALSE(recovery.matches("abandon", 24));
  EXPECT_THAT([] { RecoveryCode(std::string(31, 'x')); },
              ThrowsMessage<WordCodeError>("A recovery code is made of 32 bytes (there are 31)"));
}

}  // namespace
}  // namespace PlimVault
