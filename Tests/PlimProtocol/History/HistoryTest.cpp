#include <gtest/gtest.h>

#include "PlimProtocol/History/HistoryDays.h"
#include "PlimProtocol/Messages/JSONWire.h"

using namespace PlimProtocol;
using PlimWords::Lang;

namespace {

constexpr double hour = 3600, day = 24 * hour;
constexpr double midnight = 1'700'000'000 - 1'700'000'000 % 86'400;  // in UTC
const std::string zone = "UTC";

TEST(History, ReadsTextsThatItDoesNotKnow) {
  EXPECT_EQ(JSONWire::decode<HistoryAsk>(R"({"watch":true,"filter":"later"})")->filter, HistoryFilter::unknown);
  EXPECT_FALSE(JSONWire::decode<HistoryAsk>(R"({"watch":true,"filter":1})"));
  EXPECT_FALSE(JSONWire::decode<HistoryAsk>("{}"));
  EXPECT_EQ(JSONWire::encode(HistoryMark{HistoryMark::Kind::autoApproved, "x"}),
            R"({"kind":"auto_approved","said":"x"})");
  EXPECT_EQ(JSONWire::decode<HistoryMark>(R"({"kind":"autoApproved","said":""})")->kind, HistoryMark::Kind::unknown);
  EXPECT_EQ(titleOf(HistoryFilter::unknown, Lang::en), "–");
  EXPECT_EQ(titleOf(HistoryFilter::blocked, Lang::en), "Stopped");
}

TEST(History, TravelsWhole) {
  HistoryView view{
      .entries = {{.id = "run.mcp.1", .kind = HistoryEntry::Kind::run, .at = 1.5, .until = 2, .live = true}},
      .counts = {{HistoryFilter::cards, 3}},
      .empty = "nothing"};
  view.detail = HistoryDetail{.entry = view.entries[0]};
  view.detail->chapters = {
      {.said = "began", .steps = {{.times = {1, 2}, .kind = HistoryStep::Kind::command, .code = true}}}};
  view.detail->comment = HistoryComment{.picture = Base::Data{"\x89PNG"}, .pin = HistoryPin{1, 2}};
  EXPECT_EQ(JSONWire::decode<HistoryView>(JSONWire::encode(view)), view);
}

TEST(HistoryClock, SaysTimesInWords) {
  EXPECT_EQ(HistoryClock::span(midnight + 9 * hour + 300, midnight + 9 * hour + 330, zone), "09:05");
  EXPECT_EQ(HistoryClock::span(midnight, midnight + 60, zone), "00:00 – 00:01");
  EXPECT_EQ(HistoryClock::clock(midnight, "Asia/Seoul"), "09:00");
  const std::pair<double, const char*> lengths[] = {{29, "Under a minute"}, {30, "1 min"},  {89, "1 min"},
                                                    {90, "2 min"},          {7200, "2 hr"}, {7500, "2 h 5 min"},
                                                    {-60, "Under a minute"}};
  for (const auto& [seconds, said] : lengths) EXPECT_EQ(HistoryClock::length(0, seconds, Lang::en), said) << seconds;
}

TEST(HistoryClock, GroupsByTheDayOfTheLastDeed) {
  const double now = midnight + 60;
  const auto entry = [](double at, std::optional<double> until = {}) { return HistoryEntry{.at = at, .until = until}; };
  const std::vector<HistoryDay> days = HistoryClock::days(
      {entry(midnight - 30, midnight + 30), entry(midnight - 60), entry(midnight - 2 * day)}, now, Lang::en, zone);
  ASSERT_EQ(days.size(), 3u);
  EXPECT_EQ(days[0].title, "Today");
  EXPECT_EQ(days[0].start, midnight);
  EXPECT_EQ(days[1].title, "Yesterday");
  EXPECT_EQ(days[1].date, "11/13");
  EXPECT_EQ(days[2].title, "11/12");
  EXPECT_EQ(days[2].date, std::nullopt);
}

TEST(HistoryEntry, TellsItsMarksApart) {
  const HistoryMark live{HistoryMark::Kind::live, "now"}, done{HistoryMark::Kind::done, "done"};
  const HistoryEntry entry{.who = "éva", .marks = {live, done}};
  EXPECT_EQ(entry.liveMark(), live);
  EXPECT_EQ(entry.endMarks(), (std::vector{done}));
  EXPECT_EQ(entry.initial(), "É");
  EXPECT_EQ(HistoryEntry().initial(), "");
}

}  // namespace
