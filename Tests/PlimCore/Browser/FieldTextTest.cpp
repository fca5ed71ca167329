#include "PlimCore/Browser/FieldText.h"

#include <gtest/gtest.h>

#include "PlimCore/Browser/BrowserErrors.h"

using namespace PlimCore;

namespace {

TEST(FieldText, SaysTheSameHoweverAPageWritesIt) {
  struct Case {
    const char *value, *text;
    bool same;
  };
  for (const auto& [value, text, same] : std::initializer_list<Case>{
           {"4111 1111 1111 1111", "4111111111111111", true},
           {"4111 1111 1111 1112", "4111111111111111", false},
           {"$1,234.00", "1234", true},
           {"1.234,50 €", "1234.5", true},
           {"15", "1.5", false},
           {"5", "-5", false},
           {"-5", "5", false},
           {"\u22121.234,50 €", "-1234.5", true},
           {"-$45.00", "\u221245", true},
           {"(45.00)", "-45", true},
           {"45.00-", "-45", true},
           {"45,- €", "45", true},
           {"1'234.50", "1234.5", true},
           {"3 guests", "3", true},
           {"1 left, 2 gone", "12", false},
           {"12:30", "1230", true},
           {"(555) 0100", "555-0100", true},
           {"123450", "1234.5", false},
           {"DE", "de", true},
           {"abcde", "abcdefgh", false},
           {"one\n\ntwo", "one\ntwo", true},
           {"\uFEFF\n", "", true},
           {"", "abc", false},
           {"12/24/2027", "2027-12-24", true},
           {"Dec 24, 2027", "2027-12-24", true},
           {"12/25/2027", "2027-12-24", false},
       }) {
    EXPECT_EQ(FieldText::says(value, text), same) << value << " for " << text;
  }
}

TEST(FieldText, WritesADateAsItsFieldDoes) {
  for (const auto& [like, date] : std::initializer_list<std::pair<const char*, std::optional<std::string>>>{
           {"MM/DD/YYYY", "02/03/2027"},
           {"TT.MM.JJJJ", "03.02.2027"},
           {"jj/mm/aaaa", "03/02/2027"},
           {"D MMM YYYY", "3 Feb 2027"},
           {"24/12/2026", "03/02/2027"},
           {"12/24/26", "02/03/27"},
           {"03.04.2027", "03.02.2027"},
           {"2026-01-02", "2027-02-03"},
           {"Dec 24, 2026", "Feb 03, 2027"},
           {"Choose a date", std::nullopt},
           {"", std::nullopt},
       }) {
    EXPECT_EQ(FieldText::date("2027-02-03", like), date) << like;
  }
  EXPECT_THROW(FieldText::date("2027-02-03", "03/04/2027"), BrowserRefused);
  EXPECT_EQ(FieldText::date("2027-02-02", "03/04/2027"), "02/02/2027") << "either way";
  EXPECT_EQ(FieldText::date("tomorrow", "MM/DD/YYYY"), std::nullopt);
}

}  // namespace
