#include "PlimTrails/TrailHeadings.h"

#include <algorithm>
#include <optional>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/CellPlace.h"
#include "PlimTrails/TrailRows.h"
#include "PlimTrails/TrailWords.h"

namespace PlimTrails {
namespace {

using Headings = std::vector<std::string>;

std::optional<size_t> tableAround(const TrailWalk& screen, size_t element) {
  std::optional<size_t> at = screen.parent(element);
  while (at && screen[*at].role != "AXTable") at = screen.parent(*at);
  return at;
}

/// What a cell says, if it is no number.
std::string wordsOfCell(const TrailNode& cell) {
  const std::string text = cell.value.value_or("");
  return std::ranges::any_of(Base::codePoints(text), Base::isLetter) ? text : "";
}

Headings ofSheet(const TrailWalk& screen, size_t cell, const Headings& outOfView) {
  const std::string& place = screen[cell].label;
  const size_t letters = place.find_first_of("0123456789");
  const std::string places[] = {"A" + place.substr(letters), place.substr(0, letters) + "1"};
  const size_t table = tableAround(screen, cell).value_or(0);
  Headings headings;
  for (const std::string& each : places) {
    const std::string kept = headings.size() < outOfView.size() ? outOfView[headings.size()] : "";
    headings.push_back(kept);
    if (each == place || (!outOfView.empty() && kept.empty())) continue;
    size_t i = table;
    while (screen.isInside(i, table) && !(screen[i].role == "AXCell" && screen[i].label == each)) i++;
    if (screen.isInside(i, table)) headings.back() = wordsOfCell(screen[i]);
  }
  return headings == Headings{"", ""} ? Headings() : headings;
}

Headings ofColumn(const TrailWalk& screen, size_t element, size_t row) {
  const std::optional<size_t> table = tableAround(screen, row);
  size_t cell = element;
  while (screen.parent(cell) && screen.parent(cell) != row) cell = *screen.parent(cell);
  if (!table || cell == element) return {};

  size_t first = *table + 1;
  while (first < row && screen[first].role != screen[row].role) first++;
  if (first >= row || screen[first].children.size() != screen[row].children.size()) return {};
  const TrailWalk heading(screen[first].children[static_cast<size_t>(&screen[cell] - screen[row].children.data())]);
  std::string said;
  for (size_t i = 0; i < heading.size(); i++) {
    if (heading[i].role == screen[element].role) return {};  // a row like the others
    if (said.empty()) said = TrailRows::saidBy(heading[i]);
  }
  return said.empty() ? Headings() : Headings{std::move(said)};
}

bool holdsYear(std::string_view text) {
  constexpr size_t digits = 4;
  return std::ranges::any_of(Base::words(text), [](std::string_view word) {
    return word.size() == digits && Base::wholeNumber(word) && (word.starts_with("19") || word.starts_with("20"));
  });
}

Headings ofDay(const TrailWalk& screen, size_t element) {
  constexpr size_t farthest = 100;  // elements: a month with its week days
  for (size_t i = element; i > 0 && element - i < farthest; i--) {
    if (const std::string_view said = TrailRows::saidBy(screen[i]); holdsYear(said)) return {std::string(said)};
  }
  return {};
}

}  // namespace

std::vector<std::string> TrailHeadings::of(const TrailWalk& screen, size_t element, size_t row,
                                           const std::vector<std::string>& outOfView) {
  const TrailNode& node = screen[element];
  if (node.label.empty()) return element == row ? Headings() : ofColumn(screen, element, row);
  if (node.role == "AXCell" && PlimCore::isCellPlace(node.label)) return ofSheet(screen, element, outOfView);
  return TrailWords::isCount(node.label) ? ofDay(screen, element) : Headings();
}

}  // namespace PlimTrails
