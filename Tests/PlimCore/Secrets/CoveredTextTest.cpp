#include "PlimCore/Secrets/CoveredText.h"

#include <gtest/gtest.h>

namespace PlimCore {
namespace {

constexpr std::string_view key = "kettle7-ash", other = "Tide-q7w2x9";

/// The values are known only where they stand by themselves.
CoveredText covered(std::string_view text) {
  std::vector<Base::Range> hidden;
  const auto isLetter = [&](size_t at) { return at < text.size() && std::isalnum(text[at]); };
  for (size_t at = 0; at < text.size(); at++) {
    for (std::string_view each : {key, other}) {
      if (!text.substr(at).starts_with(each) || (at > 0 && isLetter(at - 1)) || isLetter(at + each.size())) continue;
      hidden.push_back({at, at + each.size()});
    }
  }
  return {text, hidden};
}

TEST(CoveredText, IsOpenedByWhoeverBreaksAValue) {
  struct Case {
    const char *before, *after, *written;
    bool opened;
  };
  const Case cases[] = {
      {"my kettle7-ash here", "my xkettle7-ash here", "x", true},
      {"my kettle7-ash here", "my kett le7-ash here", " ", true},
      {"my kettle7-ash here", "my ettle7-ash here", "", true},
      {"my kettle7-ash here", "my k here", "", true},
      {"my kettle7-ash here", "my kk here", "k", true},
      {"kettle7-ash, kettle7-ash", "kettle7-ash, kettle7-as", "", true},
      {"a kettle7-ash", "a  k e t t l e 7 - a s h", "", true},
      {"a kettle7-ash", "A KETTLE7-ASH", "", true},

      {"my kettle7-ash here", "my xx kettle7-ash there", "", false},
      {"my kettle7-ash here", "my  here", "", false},
      {"my kettle7-ash here", "my lost key here", "lost key", false},
      {"my kettle7-ash here", "my key here", "key here", false},
      {"my kettle7-ash here", "my new text", "my new text", false},
      {"my kettle7-ash here", "my Tide-q7w2x9 here", "", false},
      {"no value", "something else", "", false},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(covered(each.before).isOpenedBy(covered(each.after), each.written), each.opened)
        << each.before << " -> " << each.after;
  }
}

/// A list of notes shows one after the other in the same field; that leaves nothing open.
TEST(CoveredText, TellsAChangedTextFromAnother) {
  const CoveredText text = covered("The shed opens with kettle7-ash today.");
  EXPECT_TRUE(text.isLeftOpenIn(covered("The shed opens with k ettle7-ash today."), ""));
  EXPECT_TRUE(
      text.isLeftOpenIn(covered("Txhxex xsxhxexdx xoxpxexnxsx xwxixtxhx xkxextxtxlxex7x-xaxsxhx xtxoxdxaxyx.x"), ""));
  EXPECT_FALSE(text.isLeftOpenIn(covered("Milk, bread, and the letter to my aunt"), ""));
  EXPECT_FALSE(text.isLeftOpenIn(text, ""));
}

/// Undo may bring a value back letter by letter.
TEST(CoveredText, RemembersWhatWentAway) {
  CoveredText text = covered("my kettle7-ash here");
  text.become(covered("my  here"));
  EXPECT_TRUE(text.holdsAny());
  EXPECT_FALSE(text.isOpenedBy(covered("my new here"), "new"));
  EXPECT_FALSE(text.isOpenedBy(covered("my kettle7-ash here"), ""));
  EXPECT_TRUE(text.isOpenedBy(covered("my ke here"), ""));
  text.become(covered("my kettle7-ash here"));
  EXPECT_FALSE(text.isOpenedBy(covered("your kettle7-ash here"), ""));
}

}  // namespace
}  // namespace PlimCore
