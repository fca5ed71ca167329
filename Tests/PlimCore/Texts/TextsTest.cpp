#include <gtest/gtest.h>

#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Texts/AgentText.h"
#include "PlimCore/Texts/ReadText.h"

namespace PlimCore {
namespace {

std::string inOrder(std::vector<ReadText> lines) {
  std::string out;
  for (const ReadText& each : ReadText::reading(std::move(lines))) out += each.line;
  return out;
}

TEST(ReadText, IsReadRowByRow) {
  EXPECT_EQ(inOrder({}), "");
  // The centres differ by exactly half the height of the first, then by more.
  EXPECT_EQ(inOrder({{"b", {50, 0, 10, 20}}, {"a", {0, 10, 10, 20}}}), "ab");
  EXPECT_EQ(inOrder({{"b", {50, 0, 10, 20}}, {"a", {0, 11, 10, 20}}}), "ba");
  // Each line is a little lower than the one before; the row does not drift along.
  EXPECT_EQ(inOrder({{"c", {0, 16, 10, 20}}, {"a", {20, 0, 10, 20}}, {"b", {10, 8, 10, 20}}}), "bac");
  // The left edge counts, not the middle.
  EXPECT_EQ(inOrder({{"b", {5, 0, 10, 20}}, {"a", {0, 0, 100, 20}}}), "ab");
}

TEST(TextMatch, FindsInAnyCase) {
  using Base::Range;
  EXPECT_EQ(TextMatch::range("save", "SAVE", true), (Range{0, 4}));
  EXPECT_EQ(TextMatch::range("save", "Save as", true), std::nullopt);
  EXPECT_EQ(TextMatch::range("SAVE", "é Save save", false), (Range{3, 7}));
  EXPECT_EQ(TextMatch::range("cafe\u0301", "Un Café", false), (Range{3, 8}));
  EXPECT_EQ(TextMatch::range("cafe", "Café", false), std::nullopt);
  EXPECT_EQ(TextMatch::range("저장", "지금 저장", false), (Range{7, 13}));
  EXPECT_EQ(TextMatch::range("longer", "long", false), std::nullopt);
  EXPECT_EQ(TextMatch::range("", "long", false), std::nullopt);
}

TEST(AgentClient, IsOneShortLine) {
  const Policy& policy = Policy::standard();
  EXPECT_EQ(AgentClient::cleaned(std::nullopt, policy), std::nullopt);
  EXPECT_EQ(AgentClient::cleaned("  \nname", policy), std::nullopt);
  EXPECT_EQ(AgentClient::cleaned("\r\n\u2028\t Claude \u3000\nx", policy), "Claude");
  std::string thumb = "\U0001F44D\U0001F3FD";
  std::string many;
  for (int i = 0; i < 41; i++) many += thumb;
  EXPECT_EQ(AgentClient::cleaned(many, policy), many.substr(thumb.size()));
}

TEST(AgentText, IsCutAtLines) {
  struct Case {
    const char* text;
    size_t limit;
    const char* start;
    const char* end;
  };
  const Case cases[] = {
      {"aaaaa\nbbbbb\nccccc", 17, "aaaaa\nbbbbb\nccccc", "aaaaa\nbbbbb\nccccc"},
      {"aaaaa\nbbbbb\nccccc", 10, "aaaaa\n(… 12 more characters)", "(… 12 earlier characters)\nccccc"},
      {"éééééééé", 3, "ééé\n(… 5 more characters)", "(… 5 earlier characters)\nééé"},
      {"\naaaa\n", 3, "\naa\n(… 3 more characters)", "(… 3 earlier characters)\naa\n"},
      {"a\r\nb\r\nc", 3, "a\r\nb\n(… 2 more characters)", "(… 2 earlier characters)\nb\r\nc"},
      {"ab", 0, "\n(… 2 more characters)", "(… 2 earlier characters)\n"},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(AgentText::cut(each.text, each.limit), each.start);
    EXPECT_EQ(AgentText::cut(each.text, each.limit, true), each.end);
  }
}

}  // namespace
}  // namespace PlimCore
