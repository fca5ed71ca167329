#pragma once

#include <optional>
#include <string>
#include <vector>

#include "PlimProtocol/History/HistoryView.h"

/// How readers of the history group it, word its times and draw its marks. Times are seconds since 1970; `zone` is a
/// time zone by its name, the person's own when it is empty.
namespace PlimProtocol {

struct HistoryDay {
  double start = 0;  ///< its midnight
  std::string title;
  std::optional<std::string> date;  ///< beside a title such as "Today"
  std::vector<HistoryEntry> entries;
  bool operator==(const HistoryDay&) const = default;
};

namespace HistoryClock {

std::string clock(double at, const std::string& zone = {});
std::string span(double from, double to, const std::string& zone = {});
/// The time between them in words.
std::string length(double from, double to, PlimWords::Lang lang);
std::string date(double at, PlimWords::Lang lang, const std::string& zone = {});
/// "Today" or "Yesterday"; missing for any other day.
std::optional<std::string> near(double at, double now, PlimWords::Lang lang, const std::string& zone = {});
/// The entries, newest first, under the day of their last deed.
std::vector<HistoryDay> days(const std::vector<HistoryEntry>& entries, double now, PlimWords::Lang lang,
                             const std::string& zone = {});

}  // namespace HistoryClock

/// The part that a colour plays: what went well, what goes on, what went wrong, and the rest.
enum class HistoryTint { mint, amber, text, secondary };

struct HistoryLook {
  const char* symbol;
  HistoryTint tint;
  bool quiet = false;  ///< the ordinary outcome, which needs no words
  bool wrong = false;
};
HistoryLook lookOf(HistoryMark::Kind kind);

const char* symbolOf(HistoryStep::Kind kind);
const char* symbolOf(HistoryEntry::Kind kind);
const char* symbolOf(HistoryDoor door);

}  // namespace PlimProtocol
