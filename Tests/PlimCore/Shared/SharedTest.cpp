#include <gtest/gtest.h>

#include <thread>

#include "PlimCore/Shared/BearerKey.h"
#include "PlimCore/Shared/LogText.h"
#include "PlimCore/Shared/Look.h"
#include "PlimCore/Shared/NewestFirst.h"

namespace PlimCore {
namespace {

using namespace std::string_literals;

TEST(LogText, StaysOnOneLine) {
  EXPECT_EQ(LogText::oneLine("a\tb\nc\rd\x1b[31m\0\x7f\u0085\\n é\u2028"s),
            "a\\tb\\nc\\rd\\u{1b}[31m\\u{0}\\u{7f}\\u{85}\\n é\u2028");
}

TEST(BearerKey, RefusesWhatAHeaderCannotCarry) {
  struct Case {
    const char* key;
    const char* refusal;
  };
  const Case cases[] = {
      {"", "the key is empty"},
      {" ", "the key ends with a line break or a space"},
      {" key\n", "the key ends with a line break or a space"},
      {"\u00a0key", "the key starts with a line break or a space"},
      {"keé",
       "the key has a character at 2 that a header cannot carry (a space, a line break, a control or a "
       "non-ASCII character)"},
      {"éa b",
       "the key has a character at 0 that a header cannot carry (a space, a line break, a control or a "
       "non-ASCII character)"},
  };
  for (const Case& each : cases) {
    auto checked = BearerKey::check(each.key);
    ASSERT_TRUE(std::holds_alternative<BearerKey::Refusal>(checked)) << each.key;
    EXPECT_EQ(std::get<BearerKey::Refusal>(checked).text(), each.refusal);
    EXPECT_THROW(Base::fromJSON<BearerKey>(each.key), Base::JSONError);
  }
  auto key = Base::fromJSON<BearerKey>("a~!9");
  EXPECT_EQ(key.header(), "Bearer a~!9");
  EXPECT_EQ(Base::toJSON(key), Base::JSON("a~!9"));
}

TEST(Look, WritesColoursForStyleSheets) {
  EXPECT_EQ(Look::Color::hex(Look::Color::onMint), "#06231A");
  EXPECT_EQ(Look::Color::hex(0xFF6EF0C2), "#6EF0C2");
}

TEST(NewestFirst, KeepsTheNewestAndSavesEachState) {
  std::vector<std::vector<char>> saved;
  NewestFirst<char> list(3, {'c', 'b', 'a', 'x'}, [&] { saved.push_back(list.all()); });
  EXPECT_EQ(list.all(), (std::vector<char>{'c', 'b', 'a'}));
  EXPECT_TRUE(saved.empty());
  list.add('d');
  list.add('e');
  EXPECT_EQ(list.all(), (std::vector<char>{'e', 'd', 'c'}));
  EXPECT_EQ(saved, (std::vector<std::vector<char>>{{'d', 'c', 'b'}, {'e', 'd', 'c'}}));
}

TEST(NewestFirst, SavesInTheOrderOfTheChanges) {
  std::vector<int> last;
  NewestFirst<int> list(1000, {}, [&] {
    std::vector<int> now = list.all();
    EXPECT_EQ(now.size(), last.size() + 1) << "two changes were told at once";
    last = std::move(now);
  });
  std::vector<std::jthread> threads;
  for (int each = 0; each < 4; each++) {
    threads.emplace_back([&list] {
      for (int i = 0; i < 50; i++) list.add(i);
    });
  }
  threads.clear();
  EXPECT_EQ(last, list.all());
  EXPECT_EQ(last.size(), 200u);
}

}  // namespace
}  // namespace PlimCore
