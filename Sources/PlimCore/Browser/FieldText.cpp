#include "PlimCore/Browser/FieldText.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <set>
#include <vector>

#include "Base/Text/Text.h"
#include "PlimCore/Browser/BrowserErrors.h"

namespace PlimCore::FieldText {
namespace {

struct Day {
  int64_t year, month, day;
};

constexpr std::array<std::string_view, 12> months = {"january",   "february", "march",    "april",
                                                     "may",       "june",     "july",     "august",
                                                     "september", "october",  "november", "december"};

/// A run of letters or of digits, with what stands before it.
struct Piece {
  std::string before, text;
  bool isNumber = false;
};

std::vector<Piece> pieces(std::string_view text) {
  std::vector<Piece> all;
  std::string between;
  char last = 0;  // kind of the run that goes on
  for (char32_t point : Base::codePoints(text)) {
    const char kind = Base::isDigit(point) ? '1' : Base::isLetter(point) ? 'a' : 0;
    if (kind && kind != last) all.push_back({std::exchange(between, {}), {}, kind == '1'});
    (kind ? all.back().text : between) += Base::utf8(point);
    last = kind;
  }
  return all;
}

std::optional<Day> dayOf(std::string_view text) {
  const std::vector<Piece> parts = pieces(text);
  const bool isDay = parts.size() == 3 && text.size() == 10 && parts[0].text.size() == 4 && parts[1].before == "-" &&
                     parts[2].before == "-" && std::ranges::all_of(parts, &Piece::isNumber);
  if (!isDay) return std::nullopt;
  const Day day{*Base::wholeNumber(parts[0].text), *Base::wholeNumber(parts[1].text),
                *Base::wholeNumber(parts[2].text)};
  const bool exists = day.month >= 1 && day.month <= 12 && day.day >= 1 && day.day <= 31;
  return exists ? std::optional(day) : std::nullopt;
}

std::optional<size_t> monthNamed(std::string_view name) {
  const std::string word = Base::lower(name);
  if (word.size() < 3) return std::nullopt;
  const auto found = std::ranges::find_if(months, [&](std::string_view each) { return each.starts_with(word); });
  return found == months.end() ? std::nullopt : std::optional<size_t>(found - months.begin());
}

/// What a piece of a date or of its pattern stands for: 'y', 'm' or 'd'; 0 for a number that may be day or month.
char partOf(const Piece& piece) {
  if (piece.isNumber) {
    const int64_t number = Base::wholeNumber(piece.text).value_or(0);
    return piece.text.size() == 4 ? 'y' : number > 12 ? 'd' : 0;
  }
  if (monthNamed(piece.text)) return 'm';
  const std::u32string letters = Base::codePoints(Base::lower(piece.text));
  if (std::ranges::any_of(letters, [&](char32_t each) { return each != letters.front(); })) return '?';
  constexpr std::u32string_view year = U"yа年년", month = U"mм月월";
  if (month.find(letters.front()) != std::u32string_view::npos) return 'm';
  return letters.size() == 4 || year.find(letters.front()) != std::u32string_view::npos ? 'y' : 'd';
}

std::string written(const Day& day, char part, const Piece& like) {
  if (part == 'm' && !like.isNumber && (monthNamed(like.text) || like.text.size() > 2)) {
    std::string name(months[static_cast<size_t>(day.month - 1)]);
    name.front() = static_cast<char>(name.front() - 'a' + 'A');
    return like.text.size() == 3 ? name.substr(0, 3) : name;
  }
  if (part == 'y') return like.text.size() == 2 ? fmt::format("{:02}", day.year % 100) : std::to_string(day.year);
  const int64_t number = part == 'm' ? day.month : day.day;
  return like.text.size() == 1 ? std::to_string(number) : fmt::format("{:02}", number);
}

/// A number as it is written: its digits with the points between them.
struct Written {
  std::string digits;
  bool isNegative = false;
};

/// The one number in a text, as with its sign and unit. Missing where there is none, or more than one.
std::optional<Written> amountIn(std::string_view text) {
  constexpr std::u32string_view digits = U"0123456789", minus = U"-\u2212", between = U".,' \u2019";
  const std::u32string points = Base::codePoints(text);
  const size_t first = points.find_first_of(digits), last = points.find_last_of(digits);
  if (first == points.npos) return std::nullopt;
  const std::u32string before = points.substr(0, first), after = points.substr(last + 1);
  Written amount;
  for (const char32_t each : std::u32string_view(points).substr(first, last + 1 - first)) {
    const bool isDigit = digits.find(each) != digits.npos;
    if (!isDigit && between.find(each) == between.npos) return std::nullopt;
    if (isDigit || each == '.' || each == ',') amount.digits += static_cast<char>(each);
  }
  // Books write "5.00-" and "(5.00)" too; "5,-" is a price without cents.
  const bool isBehind = !after.empty() && minus.find(after.front()) != minus.npos;
  const bool isEnclosed = before.find('(') != before.npos && after.find(')') != after.npos;
  amount.isNegative = before.find_first_of(minus) != before.npos || isBehind || isEnclosed;
  return amount;
}

/// All that a text can mean as one number, as "1,234" is one thing here and another there.
std::set<std::string> amounts(std::string_view text) {
  const std::optional<Written> amount = amountIn(text);
  if (!amount) return {};
  const std::string& digits = amount->digits;
  std::set<std::string> all;
  const size_t last = digits.find_last_of(".,");
  for (const size_t point : {last, std::string::npos}) {
    std::string whole = digits.substr(0, point), rest = point == std::string::npos ? "" : digits.substr(point + 1);
    std::erase_if(whole, [](char each) { return each == '.' || each == ','; });
    while (whole.size() > 1 && whole.front() == '0') whole.erase(0, 1);
    while (!rest.empty() && rest.back() == '0') rest.pop_back();
    // What parts groups stands before three digits.
    const bool isGroup = last == std::string::npos || digits.size() - last == 4;
    if (!whole.empty() && (point != std::string::npos || isGroup))
      all.insert((amount->isNegative ? "-" : "") + whole + "." + rest);
  }
  return all;
}

std::u32string bare(std::string_view text) {
  std::u32string points = Base::codePoints(Base::folded(text));
  std::erase_if(points, [](char32_t each) { return !Base::isAlphanumeric(each); });
  return points;
}

bool saysDay(std::string_view value, const Day& day) {
  std::multiset<int64_t> numbers;
  for (const Piece& each : pieces(value)) {
    if (each.isNumber) numbers.insert(Base::wholeNumber(each.text).value_or(-1));
    if (const auto month = each.isNumber ? std::nullopt : monthNamed(each.text)) numbers.insert(int64_t(*month) + 1);
  }
  const auto holds = [&](int64_t number) {
    const auto found = numbers.find(number);
    if (found == numbers.end()) return false;
    numbers.erase(found);
    return true;
  };
  return holds(day.day) && holds(day.month) && (holds(day.year) || holds(day.year % 100));
}

}  // namespace

std::string plain(std::string_view text) {
  // Editors keep a sign without a width where a line is empty.
  const std::string shown = Base::replaced(Base::replaced(text, "\uFEFF", ""), "\u200B", "");
  return Base::nfc(Base::joined(Base::words(shown), " "));
}

bool says(std::string_view value, std::string_view text) {
  const std::string shown = plain(value), given = Base::replaced(plain(text), "\u2212", "-");
  if (shown == given) return true;
  if (shown.empty() || given.empty()) return false;
  if (const std::optional<Day> day = dayOf(given)) return saysDay(shown, *day);
  if (given.find_first_not_of("0123456789.,-") == std::string::npos) {
    const std::set<std::string> its = amounts(shown), wanted = amounts(given);
    const bool hasSign = given.find_first_of(".,-") != std::string::npos;
    const auto isIts = [&](const std::string& each) { return its.contains(each); };
    if (!wanted.empty() && (hasSign || !its.empty())) return std::ranges::any_of(wanted, isIts);
  }
  const std::u32string whole = bare(given);
  return !whole.empty() && bare(shown) == whole;
}

std::optional<std::string> date(std::string_view day, std::string_view like) {
  const std::optional<Day> given = dayOf(day);
  std::vector<Piece> parts = pieces(like);
  if (!given || parts.size() != 3) return std::nullopt;
  std::string order;
  for (const Piece& each : parts) order += partOf(each);
  if (order.find('?') != std::string::npos) return std::nullopt;
  if (std::ranges::all_of(parts, &Piece::isNumber) && order.find('y') == std::string::npos) order.back() = 'y';
  const size_t unknown = static_cast<size_t>(std::ranges::count(order, 0));
  const bool hasDay = order.find('d') != std::string::npos, hasMonth = order.find('m') != std::string::npos;
  if (unknown == 1) {
    order[order.find('\0')] = hasDay ? 'm' : 'd';
  } else if (unknown == 2 && !hasDay && !hasMonth) {
    const size_t first = order.find('\0'), second = order.rfind('\0');
    // A year in front is followed by its month everywhere, and points stand behind the day.
    const bool isYearFirst = order.front() == 'y', isDayFirst = parts[1].before == ".";
    if (!isYearFirst && !isDayFirst && given->day != given->month) {
      throw BrowserRefused("the field shows \"" + std::string(like) +
                           "\", which does not tell which number is the day; nothing was set. Write the date as the "
                           "page does");
    }
    order[first] = isYearFirst ? 'm' : 'd';
    order[second] = isYearFirst ? 'd' : 'm';
  }
  std::string sorted = order, result;
  std::ranges::sort(sorted);
  if (sorted != "dmy") return std::nullopt;
  for (size_t i = 0; i < parts.size(); i++) result += (i ? parts[i].before : "") + written(*given, order[i], parts[i]);
  return result;
}

}  // namespace PlimCore::FieldText
