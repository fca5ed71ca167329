#include "Desktop/TextReader/Lines.h"

#include <algorithm>
#include <numeric>

#include "Base/Text/Text.h"

namespace Desktop {
namespace {

// All in heights of the words.
constexpr double widestSpace = 2;          ///< words further apart are lines of their own
constexpr double hyphenSpace = 0.6;        ///< narrower than a space of typewriter text beside a hyphen
constexpr double syllableSpace = 0.2;      ///< between Korean syllables of one word
constexpr double leastCommonHeight = 0.5;  ///< of the lower of two words on one line

bool sameLine(const Rectangle& a, const Rectangle& b) {
  const double common = std::min(a.bottom(), b.bottom()) - std::max(a.y, b.y);
  const double gap = std::max(a.x, b.x) - std::min(a.right(), b.right());
  return common > leastCommonHeight * std::min(a.height, b.height) && gap < widestSpace * std::max(a.height, b.height);
}

/// Sorts the words into groups of those that follow each other on a line.
std::vector<std::vector<ReadWord>> grouped(std::vector<ReadWord> words) {
  std::sort(words.begin(), words.end(), [](const ReadWord& a, const ReadWord& b) { return a.box.y < b.box.y; });
  std::vector<size_t> group(words.size());
  std::iota(group.begin(), group.end(), 0);
  auto head = [&](size_t word) {
    while (group[word] != word) word = group[word] = group[group[word]];
    return word;
  };
  for (size_t i = 0; i < words.size(); i++) {
    for (size_t j = i + 1; j < words.size() && words[j].box.y < words[i].box.bottom(); j++) {
      if (sameLine(words[i].box, words[j].box)) group[head(j)] = head(i);
    }
  }
  std::vector<std::vector<ReadWord>> lines(words.size());
  for (size_t i = 0; i < words.size(); i++) lines[head(i)].push_back(std::move(words[i]));
  std::erase_if(lines, [](const auto& line) { return line.empty(); });
  return lines;
}

Rectangle enclosing(const Rectangle& a, const Rectangle& b) {
  const double left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.right(), b.right()) - left, std::max(a.bottom(), b.bottom()) - top};
}

bool isHyphen(const std::string& symbol) { return symbol == "-" || symbol == "_"; }
char32_t pointOf(const std::string& symbol) {
  size_t at = 0;
  return symbol.empty() ? 0 : Base::nextCodePoint(symbol, at);
}
bool isWordy(const std::string& symbol) { return Base::isLetter(pointOf(symbol)) || Base::isDigit(pointOf(symbol)); }
bool isKorean(const std::string& symbol) { return pointOf(symbol) >= 0xAC00 && pointOf(symbol) <= 0xD7A3; }

enum class Joint { space, whole, torn };

/// Whether a word goes on in the next. Where the two overlap it was torn, and the places of its letters are wrong.
Joint between(const ReadWord& left, const ReadWord& right) {
  const double height = std::max(left.box.height, right.box.height);
  const double gap = right.box.x - left.box.right();
  const std::string &last = left.symbols.back().text, &first = right.symbols.front().text;
  if (gap < 0) return Joint::torn;
  if (gap < hyphenSpace * height && ((isHyphen(last) && isWordy(first)) || (isWordy(last) && isHyphen(first)))) {
    return Joint::whole;
  }
  if (gap < syllableSpace * height && isKorean(last) && isKorean(first)) return Joint::whole;
  return Joint::space;
}

TextLine lineOf(std::vector<ReadWord> words) {
  std::sort(words.begin(), words.end(), [](const ReadWord& a, const ReadWord& b) { return a.box.x < b.box.x; });
  TextLine line{.box = words.front().box};
  for (const ReadWord& each : words) line.box = enclosing(line.box, each.box);
  for (size_t i = 0; i < words.size(); i++) {
    const Joint joint = i == 0 ? Joint::whole : between(words[i - 1], words[i]);
    if (joint == Joint::space) line.text += ' ';
    if (joint == Joint::torn) line.tears.push_back(line.text.size());
    for (const ReadWord::Symbol& symbol : words[i].symbols) {
      line.marks.push_back({line.text.size(), symbol.text.size(), symbol.box});
      line.text += symbol.text;
    }
  }
  return line;
}

}  // namespace

std::optional<Rectangle> TextLine::boxOf(size_t from, size_t length) const {
  const size_t end = from + length;
  if (std::any_of(tears.begin(), tears.end(), [&](size_t tear) { return from < tear && tear < end; }))
    return std::nullopt;
  std::optional<Rectangle> box;
  for (const Mark& each : marks) {
    if (each.from < end && each.from + each.length > from) box = box ? enclosing(*box, each.box) : each.box;
  }
  return box;
}

std::vector<TextLine> linesOf(std::vector<ReadWord> words) {
  std::erase_if(words, [](const ReadWord& word) { return word.symbols.empty(); });
  std::vector<TextLine> lines;
  for (std::vector<ReadWord>& each : grouped(std::move(words))) lines.push_back(lineOf(std::move(each)));
  std::stable_sort(lines.begin(), lines.end(), [](const TextLine& a, const TextLine& b) { return a.box.y < b.box.y; });
  return lines;
}

}  // namespace Desktop
