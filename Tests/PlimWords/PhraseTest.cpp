#include "PlimWords/Phrase.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimWords/LangHere.h"
#include "PlimWords/Words.h"

namespace PlimWords {
namespace {

TEST(Lang, FromATag) {
  for (const char* tag : {"en", "EN", "en-US", "en_GB", "EN_us", "en-Latn-US", "-en", "de-DE", "ja"}) {
    EXPECT_EQ(langOfTag(tag), Lang::en) << tag;
  }
  for (const char* tag : {"", "--", "ko", "ko-KR"}) EXPECT_EQ(langOfTag(tag), Lang::ko) << tag;
  EXPECT_EQ(langOfTag(std::nullopt), Lang::ko);
}

TEST(Lang, OfThePersonHere) {
  const std::function<bool()> yes = [] { return true; }, no = [] { return false; };
  const std::vector<std::string> german = {"de-DE", "de"}, germanKorean = {"de-DE", "ko-KR", "en"},
                                 englishKorean = {"en-GB", "ko"};
  EXPECT_EQ(langHere({}, yes), Lang::en);
  EXPECT_EQ(langHere(german, yes), Lang::en);
  EXPECT_EQ(langHere(englishKorean, yes), Lang::en);
  EXPECT_EQ(langHere(germanKorean, yes), Lang::ko) << "the first that plim speaks";
  EXPECT_EQ(langHere(germanKorean, no), Lang::en) << "nothing here shows it";
}

/// How many slots a text has, and whether each of them is filled by a value of its own.
int slotsOf(std::string_view text) {
  std::set<std::string> shown;
  Phrase probe{std::string(text), {}};
  for (int i = 0; i < 9; i++) probe.values.emplace_back("<" + std::to_string(i) + ">");
  std::string said = say(probe, Lang::ko);
  int slots = 0;
  while (slots < 9 && said.find("<" + std::to_string(slots) + ">") != std::string::npos) slots++;
  return slots;
}

TEST(Words, HaveAnEnglishTextForEachKeyWithItsSlots) {
  std::vector<size_t> sizes;
  std::set<std::string_view> keys;
  for (Words::Table table : Words::parts()) {
    sizes.push_back(table.size());
    for (const Words::Row& row : table) {
      EXPECT_TRUE(keys.insert(row.korean).second) << "twice: " << row.korean;
      EXPECT_EQ(row.korean, Base::nfc(row.korean));
      EXPECT_TRUE(Words::text(row.korean, Lang::en));
      EXPECT_EQ(slotsOf(row.korean), slotsOf(row.english)) << row.korean;
    }
  }
  const std::vector<size_t> least = {275, 234, 184, 82, 25, 15, 10, 30};
  ASSERT_GE(sizes.size(), least.size());
  for (size_t i = 0; i < least.size(); i++) EXPECT_GE(sizes[i], least[i]) << "words are missing in part " << i;
}

/// What people read speaks of the desktop in front of them; keys, which travel, keep their words.
TEST(Words, NameNothingThatThisDesktopDoesNotHave) {
  std::vector<std::string_view> keys;
  for (Words::Table table : Words::parts()) {
    for (const Words::Row& row : table) keys.push_back(row.korean);
  }
  const size_t count = keys.size();
  for (const Words::OwnRow& row : Words::desktop) {
    EXPECT_NE(std::ranges::find(keys, row.key), keys.end()) << "nobody says " << row.key;
    keys.push_back(row.key);
  }
  ASSERT_GT(keys.size(), count);
  for (std::string_view key : keys) {
    if (key == "누르면 이 폰이 Face ID(또는 Touch ID)로 확인해요.") continue;  // speaks of the phone
    for (Lang lang : {Lang::ko, Lang::en}) {
      const std::string text(Words::text(key, lang).value());
      EXPECT_EQ(slotsOf(text), slotsOf(key)) << text;
      for (const char* foreign :
           {"Mac",           "맥북",      "macbook",  "macOS",           "Apple",       "Touch ID",
            "Safari",        "Finder",    "iCloud",   "System Settings", "시스템 설정", "Applications",
            "응용 프로그램", "notari",    "공증",     "menu bar",        "Menu bar",    "메뉴 막대",
            "plim.app",      "com.apple", "컴퓨터이", "컴퓨터은",        "컴퓨터을",    "컴퓨터과",
            "컴퓨터으로",    "plim가",    "plim를",   "plim는",          "plim로"}) {
        EXPECT_EQ(text.find(foreign), std::string::npos) << foreign << " in " << text;
      }
    }
  }
}

TEST(Phrase, NamesThisMachineAndLeavesThePersonsNames) {
  Phrase asks = phrase("%@에서 이 Mac에 연결하려고 해요", "Mac mini");
  EXPECT_EQ(say(asks, Lang::en), "Mac mini wants to connect to this computer");
  EXPECT_EQ(say(asks, Lang::ko), "Mac mini에서 이 컴퓨터에 연결하려고 해요");
  EXPECT_EQ(asks.key, "%@에서 이 Mac에 연결하려고 해요");
  EXPECT_EQ(say(phraseOf("The Mac of Kim"), Lang::en), "The Mac of Kim");
  EXPECT_EQ(say(phrase("이 Mac은 준비됐어요"), Lang::ko), "이 컴퓨터는 준비됐어요");
}

TEST(Phrase, IsSaidInBothLanguages) {
  Phrase port = phrase("QUIC 포트 %@는 경로 계층이 안쪽에서 쓰는 포트예요", 4433);
  EXPECT_EQ(say(port, Lang::ko), "QUIC 포트 4433는 경로 계층이 안쪽에서 쓰는 포트예요");
  EXPECT_EQ(say(port, Lang::en), "The QUIC port 4433 is the one the path layer uses inside");

  Phrase app = phrase("앱: %@", "Safari");
  EXPECT_EQ(say(phrase("%@", app), Lang::en), "App: Safari");
  EXPECT_EQ(say(phrase("%@", app), Lang::ko), "앱: Safari");

  Phrase decomposed{Base::nfd("앱: %@"), {"Safari"}};
  EXPECT_EQ(say(decomposed, Lang::en), "App: Safari");
  EXPECT_EQ(decomposed, app);
  EXPECT_EQ(std::hash<Phrase>()(decomposed), std::hash<Phrase>()(app));
  EXPECT_NE(app, phrase("앱: %@", "Mail"));

  EXPECT_EQ(say(phraseOf("100% %@"), Lang::en), "100% %@");
}

TEST(Phrase, FillsInAnotherOrderWhereEnglishAsksForIt) {
  const auto found = std::ranges::find_if(Words::cards, [](const Words::Row& row) {
    return row.english.find("%1$@") != row.english.npos && row.english.find("%4$@") != row.english.npos;
  });
  ASSERT_NE(found, std::end(Words::cards));
  const Words::Row& row = *found;
  std::string said = say({std::string(row.korean), {"<A>", "<B>", "<C>", "<D>"}}, Lang::en);
  std::string order;
  for (size_t at = said.find('<'); at != std::string::npos; at = said.find('<', at + 1)) order += said[at + 1];
  EXPECT_EQ(order, "ACBD");
}

TEST(Phrase, FillsEveryFormOfSlot) {
  struct Case {
    const char* key;
    std::vector<Phrase::Value> values;
    const char* said;
  };
  const Case cases[] = {
      {"%@와 %@", {"A"}, "A와 %@"},
      {"%@", {"A", "B"}, "A"},
      {"%%@ %", {"A"}, "%@ %"},
      {"%2$@%@%1$@%@", {"A", "B"}, "BAAB"},
      {"%+1$@", {"A"}, "A"},
      {"%5$@ %05$@", {"A", "B"}, "%5$@ %5$@"},
      {"%0$@ %$@ %x$@ %-1$@ %1$d", {"A"}, "%0$@ %$@ %x$@ %-1$@ %1$d"},
      {"%1 %@ $", {"A"}, "%1 A $"},
      {"%@", {"%@ %%"}, "%@ %%"},
  };
  for (const Case& each : cases) EXPECT_EQ(say({each.key, each.values}, Lang::ko), each.said) << each.key;
}

TEST(Phrase, CountsInEnglish) {
  for (auto [count, said] : {std::pair(0, "0 values"), {1, "1 value"}, {21, "21 values"}}) {
    EXPECT_EQ(say(phrase("값 %@개", count), Lang::en), said);
  }
  EXPECT_EQ(say(phraseOf("[a|b] %"), Lang::en), "[a|b] %") << "nobody of ours wrote it";
}

TEST(Phrase, TravelsAsJSON) {
  Phrase app = phrase("앱: %@", "Safari");
  EXPECT_EQ(Base::toJSON(app).encoded(), R"({"key":"앱: %@","values":[{"text":{"_0":"Safari"}}]})");
  Phrase nested = phrase("%@ %@", app, 7);
  EXPECT_EQ(Base::fromJSON<Phrase>(Base::JSON::parse(Base::toJSON(nested).encoded())), nested);
  EXPECT_EQ(Base::fromJSON<Phrase>(Base::JSON::parse(R"({"key":"%@","values":[{"text":{"_0":"a"},"new":1}]})")),
            phrase("%@", "a"));
  for (const char* wrong :
       {R"({"key":"a"})", R"({"values":[]})", R"({"key":"a","values":[{}]})", R"({"key":"a","values":[{"text":{}}]})",
        R"({"key":"a","values":[{"text":{"_0":"a"},"phrase":{"_0":{"key":"a","values":[]}}}]})"}) {
    EXPECT_THROW(Base::fromJSON<Phrase>(Base::JSON::parse(wrong)), Base::JSONError) << wrong;
  }
}

}  // namespace
}  // namespace PlimWords
