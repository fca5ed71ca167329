#include "PlimProtocol/History/HistoryDays.h"

#include <fmt/format.h>

#include "Base/Text/Text.h"
#include "Base/Time/Calendar.h"

namespace PlimProtocol {

using Base::CalendarTime;
using PlimWords::Lang;
using PlimWords::phrase;

std::string HistoryClock::clock(double at, const std::string& zone) {
  const CalendarTime time = CalendarTime::of({at}, zone);
  return fmt::format("{:02}:{:02}", time.hour, time.minute);
}

std::string HistoryClock::span(double from, double to, const std::string& zone) {
  const std::string first = clock(from, zone), last = clock(to, zone);
  return first == last ? first : first + " – " + last;
}

std::string HistoryClock::length(double from, double to, Lang lang) {
  const int64_t minutes = Base::rounded((to - from) / 60), hours = minutes / 60, rest = minutes % 60;
  if (minutes < 1) return say(phrase("1분 미만"), lang);
  if (hours == 0) return say(phrase("%@분", minutes), lang);
  return say(rest == 0 ? phrase("%@시간", hours) : phrase("%@시간 %@분", hours, rest), lang);
}

std::string HistoryClock::date(double at, Lang lang, const std::string& zone) {
  const CalendarTime time = CalendarTime::of({at}, zone);
  return say(phrase("%@월 %@일", time.month, time.day), lang);
}

std::optional<std::string> HistoryClock::near(double at, double now, Lang lang, const std::string& zone) {
  const int64_t days = CalendarTime::of({now}, zone).dayNumber - CalendarTime::of({at}, zone).dayNumber;
  if (days == 0) return say(phrase("오늘"), lang);
  if (days == 1) return say(phrase("어제"), lang);
  return std::nullopt;
}

std::vector<HistoryDay> HistoryClock::days(const std::vector<HistoryEntry>& entries, double now, Lang lang,
                                           const std::string& zone) {
  std::vector<HistoryDay> days;
  for (const HistoryEntry& each : entries) {
    const double at = each.until.value_or(each.at);
    const double start = CalendarTime::of({at}, zone).startOfDay.since1970;
    if (days.empty() || days.back().start != start) {
      const std::optional<std::string> near = HistoryClock::near(at, now, lang, zone);
      const std::string date = HistoryClock::date(at, lang, zone);
      days.push_back({start, near.value_or(date), near ? std::optional(date) : std::nullopt, {}});
    }
    days.back().entries.push_back(each);
  }
  return days;
}

HistoryLook lookOf(HistoryMark::Kind kind) {
  using enum HistoryMark::Kind;
  using enum HistoryTint;
  switch (kind) {
    case allowed:
      return {"checkmark", mint};
    case declined:
      return {"xmark", text, false, true};
    case timedOut:
      return {"clock", secondary};
    case failed:
      return {"exclamationmark.triangle", text, false, true};
    case refused:
      return {"nosign", text, false, true};
    case read:
      return {"eye", secondary, true};
    case done:
      return {"checkmark", mint, true};
    case waited:
      return {"hourglass", secondary};
    case asking:
      return {"clock", amber};
    case live:
      return {"circle.fill", amber};
    case unanswered:
      return {"bubble.left", secondary};
    case answered:
      return {"checkmark.bubble", mint};
    case autoApproved:
      return {"checkmark.seal", mint};
    case unknown:
      break;
  }
  return {"circle", secondary};
}

const char* symbolOf(HistoryStep::Kind kind) {
  constexpr const char* symbols[] = {"eye", "apple.terminal", "app",    "link",  "cursorarrow.click", "keyboard",
                                     "doc", "lock",           "circle", "circle"};
  return symbols[static_cast<size_t>(kind)];
}

const char* symbolOf(HistoryEntry::Kind kind) {
  constexpr const char* symbols[] = {"circle", "hand.raised", "text.bubble", "lightbulb", "circle"};
  return symbols[static_cast<size_t>(kind)];
}

const char* symbolOf(HistoryDoor door) {
  constexpr const char* symbols[] = {"laptopcomputer", "globe", "circle"};
  return symbols[static_cast<size_t>(door)];
}

}  // namespace PlimProtocol
