#include "PlimCore/Outline/TypedLines.h"

#include <gtest/gtest.h>

using namespace PlimCore;

TEST(TypedLines, TellsTheFirstLineThatCameOutOtherwise) {
  struct Case {
    const char *before, *after, *typed;
    std::optional<OtherLine> other = {};
  };
  const Case cases[] = {
      {"", "def f():\n    return 1\n", "def f():\n    return 1\n"},
      {"a\nc", "a\nb\nc", "b\n"},
      {"a\nb\n", "a\nb\nb\n", "b\n"},
      {"Dear old friend", "Dear new friend", "new"},
      {"", "\u201CHi\u201D, it\u2019s me", "\"Hi\", it's me"},
      {"one\n", "one\ntwo\n\nthree", "two  \n  \nthree"},
      {"a ", "a b", "b"},
      {"", "a\nb", "a\r\nb"},
      {"", "a\nb\n\n", "a\nb\n"},
      {"", "if a:\n        b\n", "if a:\n    b\n", OtherLine{2, "    b", "        b"}},
      {"x\n", "x\n- a\n  - b\n    - c", "- a\n  - b\n- c", OtherLine{3, "- c", "    - c"}},
      {"", "print(\"hi\"))", "print(\"hi\")", OtherLine{1, "print(\"hi\")", "print(\"hi\"))"}},
      {"", "a  b", "a b", OtherLine{1, "a b", "a  b"}},
      {"Hello there", "Hello there", "there", OtherLine{1, "there", "Hello there"}},
      {"ab", "ab(c", "(cd", OtherLine{1, "(cd", "ab(c"}},
  };
  for (const Case& each : cases) {
    EXPECT_EQ(otherLine(each.before, each.after, each.typed), each.other) << each.after;
  }
}

TEST(TypedLines, KnowsThemOnAScreen) {
  EXPECT_TRUE(holdsLines("~\nif a:   \n    b\n~", "if a:\n    b"));
  EXPECT_FALSE(holdsLines("if a:\n        b", "if a:\n    b"));
}
