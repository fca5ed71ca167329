#include "PlimCore/Texts/ReadText.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {
namespace {

/// The characters of a text in the form in which they compare without regard to case.
std::vector<std::string> comparable(std::string_view text, const std::vector<size_t>& starts) {
  std::vector<std::string> characters;
  for (size_t i = 0; i + 1 < starts.size(); i++) {
    characters.push_back(Base::nfd(Base::folded(Base::nfd(text.substr(starts[i], starts[i + 1] - starts[i])))));
  }
  return characters;
}

}  // namespace

std::vector<ReadText> ReadText::reading(std::vector<ReadText> lines) {
  std::ranges::stable_sort(lines, {}, [](const ReadText& each) { return each.center().second; });
  for (auto row = lines.begin(); row != lines.end();) {
    // A line is measured against the first of its row, so that a row does not drift downwards.
    double lowest = row->center().second + row->box.height * 0.5;
    auto next = std::find_if(row, lines.end(), [&](const ReadText& each) { return each.center().second > lowest; });
    std::stable_sort(row, next, [](const ReadText& a, const ReadText& b) { return a.box.x < b.box.x; });
    row = next;
  }
  return lines;
}

std::optional<Base::Range> TextMatch::range(std::string_view wanted, std::string_view line, bool exact) {
  if (exact) return Base::sameIgnoringCase(wanted, line) ? std::optional(Base::Range{0, line.size()}) : std::nullopt;
  std::vector<size_t> starts = Base::characterStarts(line);
  std::vector<std::string> characters = comparable(line, starts);
  std::vector<std::string> sought = comparable(wanted, Base::characterStarts(wanted));
  auto found = std::ranges::search(characters, sought);
  if (found.empty()) return std::nullopt;
  size_t from = static_cast<size_t>(found.begin() - characters.begin());
  return Base::Range{starts[from], starts[from + sought.size()]};
}

}  // namespace PlimCore
