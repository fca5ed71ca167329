#include "Base/Text/Text.h"

#include <gtest/gtest.h>

#include "Base/Text/Coding.h"
#include "Base/Text/Pattern.h"
#include "Base/Text/URL.h"

using namespace Base;

TEST(Text, CountsAndCutsCharactersAsAPersonSeesThem) {
  struct Case {
    std::string_view text;
    size_t count;
    std::string_view firstTwo, lastOne;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"", 0, "", ""},
           {"abc", 3, "ab", "c"},
           {"a\r\nb", 3, "a\r\n", "b"},
           {"가나다", 3, "가나", "다"},
           {"\u1100\u1161\u11A8x", 2, "\u1100\u1161\u11A8x", "x"},
           {"👩‍👩‍👧🇰🇷e\u0301", 3, "👩‍👩‍👧🇰🇷", "e\u0301"},
       }) {
    EXPECT_EQ(characters(c.text), c.count) << c.text;
    EXPECT_EQ(first(c.text, 2), c.firstTwo);
    EXPECT_EQ(last(c.text, 1), c.lastOne);
    EXPECT_EQ(characterStarts(c.text).size(), c.count + 1);
  }
  EXPECT_EQ(shortened("가나다라", 3), "가나…");
  EXPECT_EQ(shortened("가나다", 3), "가나다");
}

TEST(Text, ComparesCanonically) {
  EXPECT_TRUE(same("한", "\u1112\u1161\u11AB"));
  EXPECT_FALSE(same("한", "하"));
  EXPECT_TRUE(sameIgnoringCase("STRASSE", "straße"));
  EXPECT_TRUE(containsLoosely("Crème brûlée", "BRULE"));
  EXPECT_FALSE(containsLoosely("각", "가"));
  EXPECT_TRUE(containsIgnoringCase("All SAVED now", "saved"));
  EXPECT_TRUE(containsIgnoringCase("ÉCOLE", "école"));
  EXPECT_FALSE(containsIgnoringCase("Crème", "creme"));
  EXPECT_TRUE(byName("Item 9", "item 10"));
  EXPECT_FALSE(byName("item 10", "Item 9"));
}

TEST(Text, CutsAtEveryKindOfLineBreak) {
  EXPECT_EQ(lines("a\r\nb\n\nc\u2028d"), (std::vector<std::string_view>{"a", "b", "", "c", "d"}));
  EXPECT_EQ(words(" a\u00A0 b\n"), (std::vector<std::string_view>{"a", "b"}));
  EXPECT_EQ(trimmed("\u3000 a b\n"), "a b");
  EXPECT_EQ(trimmedBlanks(" a\n"), "a\n");
  EXPECT_EQ(split(",a,,b", ',', true), (std::vector<std::string_view>{"", "a", "", "b"}));
}

TEST(Text, ReadsMalformedBytesAsReplacementCharacters) {
  EXPECT_FALSE(isValidUTF8("a\xFF"));
  EXPECT_EQ(repaired("a\xFF"), "a\uFFFD");
  EXPECT_EQ(utf16Length("a가😀"), 4u);
}

TEST(Text, WritesNumbersShort) {
  EXPECT_EQ(text(5.0), "5");
  EXPECT_EQ(text(-0.0), "0");
  EXPECT_EQ(text(2.5), "2.5");
  EXPECT_EQ(text(1e15), "1e+15");
  EXPECT_EQ(rounded(-2.5), -3);
  EXPECT_EQ(wholeNumber("+7"), 7);
  EXPECT_FALSE(wholeNumber("+-7"));
  EXPECT_FALSE(wholeNumber("7 "));
  EXPECT_FALSE(wholeNumber("9223372036854775808"));
}

TEST(Coding, ReadsBackWhatItWrites) {
  for (std::string bytes :
       {std::string(), std::string("\0\xFF", 2), std::string("abc"), std::string("\xFB\xEF\xBE\x01")}) {
    EXPECT_EQ(fromHex(hex(bytes)), bytes);
    EXPECT_EQ(fromBase64(base64(bytes)), bytes);
    EXPECT_EQ(fromBase64URL(base64URL(bytes)), bytes);
  }
  EXPECT_EQ(base64("\xFB\xEF"), "++8=");
  EXPECT_EQ(base64URL("\xFB\xEF"), "--8");
  for (std::string_view wrong : {"a", "ab=c", "====", "a b=", "ab"}) EXPECT_FALSE(fromBase64(wrong)) << wrong;
  EXPECT_EQ(percentEncoded("a b/가"), "a%20b%2F%EA%B0%80");
  EXPECT_EQ(percentDecoded("a%20b%2f%EA%B0%80"), "a b/가");
  for (std::string_view wrong : {"%", "%2", "%zz", "%FF"}) EXPECT_FALSE(percentDecoded(wrong)) << wrong;
}

/// The examples of RFC 3986, section 5.4.
TEST(URL, ResolvesReferences) {
  const URL page = *URL::parse("http://a/b/c/d;p?q");
  const std::pair<const char*, const char*> cases[] = {
      {"g:h", "g:h"},
      {"g", "http://a/b/c/g"},
      {"./g/", "http://a/b/c/g/"},
      {"/g", "http://a/g"},
      {"//g", "http://g"},
      {"?y", "http://a/b/c/d;p?y"},
      {"#s", "http://a/b/c/d;p?q#s"},
      {"g?y/./x", "http://a/b/c/g?y/./x"},
      {"..", "http://a/b/"},
      {"../../g", "http://a/g"},
      {"../../../g", "http://a/g"},
      {"./g/../h", "http://a/b/c/h"},
      {"/./g", "http://a/g"},
      {"g..", "http://a/b/c/g.."},
  };
  for (const auto& [reference, whole] : cases)
    EXPECT_EQ(URL::parse(reference)->resolved(page).text(), whole) << reference;
}

TEST(URL, TakesAddressesApart) {
  URL full = *URL::parse("HTTPS://me:pw@Example.com:8443/a/b?x=1#top");
  EXPECT_EQ(full, (URL{"https", "me", "pw", "Example.com", 8443, "/a/b", "x=1", "top"}));
  EXPECT_EQ(full.text(), "https://me:pw@Example.com:8443/a/b?x=1#top");
  EXPECT_EQ(URL::parse("http://[::1]:80")->host, "::1");
  EXPECT_EQ(URL::parse("file:///tmp/x")->path, "/tmp/x");
  EXPECT_EQ(URL::parse("mailto:a@b.c")->host, std::nullopt);
  for (std::string_view wrong : {"", "a b", "http://[::1", "http://a:99999/", "http://a:b/"})
    EXPECT_FALSE(URL::parse(wrong)) << wrong;
  EXPECT_EQ(formFields("a=1+2&b=%26&c&%zz=1"),
            (std::vector<std::pair<std::string, std::string>>{{"a", "1 2"}, {"b", "&"}, {"c", ""}}));
}

TEST(URL, TellsWhatNobodyHasSetUp) {
  EXPECT_FALSE(isSetUp("https://plim.example/welcome"));
  EXPECT_FALSE(isSetUp("relay.plim.example"));
  EXPECT_FALSE(isSetUp(""));
  EXPECT_TRUE(isSetUp("https://easylist.to/example"));
  EXPECT_TRUE(isSetUp("stun.cloudflare.com"));
  EXPECT_FALSE(isSetUp("https://Plim.example.:443/"));
  EXPECT_TRUE(isSetUp("https://plim.example.org/"));
}

TEST(Pattern, FindsBytesOfTheText) {
  Pattern pattern("(나)(x)?", "i");
  std::string text = "가나 나X";
  auto all = pattern.all(text);
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(all[0].whole.of(text), "나");
  EXPECT_FALSE(all[0].groups[1]);
  EXPECT_EQ(all[1].groups[1]->of(text), "X");
  EXPECT_THROW(Pattern("("), std::invalid_argument);
}
