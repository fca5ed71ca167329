#include "PlimBrowserEngine/Reading/PageSigns.h"

#include <algorithm>
#include <set>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimBrowserEngine/Reading/Document.h"
#include "PlimBrowserEngine/Reading/PageRoles.h"

namespace PlimBrowserEngine {
namespace {

constexpr size_t mostWords = 12;    // words; `Scripts::sign` has the same
constexpr size_t largestRow = 300;  // words; what has more is a part of the page

enum Weight : int8_t { plain, naming, inControl, counting, changing };

/// FNV-1a of its UTF-16 units, as a script can do it too.
uint32_t numberOf(std::string_view word) {
  constexpr uint32_t start = 0x811c9dc5, factor = 0x01000193;
  uint32_t number = start;
  for (size_t at = 0; at < word.size();) {
    const char32_t point = Base::nextCodePoint(word, at);
    if (point < 0x10000) {
      number = (number ^ point) * factor;
    } else {
      number = (number ^ (0xD800 + ((point - 0x10000) >> 10))) * factor;
      number = (number ^ (0xDC00 + ((point - 0x10000) & 0x3FF))) * factor;
    }
  }
  return number;
}

/// Three digits in a row name something; fewer mostly count it, or tell the time. `PageSigns::wordsOf` knows more.
int8_t weightOf(std::string_view word, bool isSoft) {
  constexpr int names = 3;
  int longest = 0, now = 0;
  for (char each : word) {
    now = Base::isDigit(each) ? now + 1 : 0;
    longest = std::max(longest, now);
  }
  if (longest > 0) return isSoft ? changing : longest >= names ? naming : counting;
  return isSoft ? inControl : plain;
}

bool isEither(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

/// What a person or a script puts in is no name.
bool isSilent(const Document& page, int element) {
  if (isEither(page.at(element).name, {"SCRIPT", "STYLE", "TEMPLATE", "NOSCRIPT", "INPUT", "TEXTAREA", "SELECT"}))
    return true;
  return page.attribute(element, "contenteditable").value_or("false") != "false";
}

/// What says how a row is now, rather than which it is.
bool isSoftly(const Document& page, int element) {
  if (isEither(page.at(element).name, {"BUTTON", "SUMMARY", "TIME", "PROGRESS", "METER"})) return true;
  if (page.attribute(element, "aria-live")) return true;
  return isEither(page.attribute(element, "role").value_or(""),
                  {"button", "switch", "checkbox", "radio", "combobox", "status", "alert", "timer", "progressbar"});
}

/// A row is told by all of its cells.
bool isCell(const Document& page, int element) {
  return isEither(page.at(element).name, {"TD", "TH"}) ||
         isEither(page.attribute(element, "role").value_or(""), {"cell", "gridcell", "rowheader", "columnheader"});
}

bool takesLabel(std::string_view name) {
  return isEither(name, {"INPUT", "SELECT", "TEXTAREA", "BUTTON", "METER", "OUTPUT", "PROGRESS"});
}

bool isItem(const Document& page, int element) {
  return page.at(element).name == "ARTICLE" || page.attribute(element, "role") == "article" ||
         pageRole(page, element) == "AXRow";
}

}  // namespace

bool PageRow::holds(const PageRow& other, size_t words) const {
  return std::all_of(other.own.begin(), other.own.begin() + static_cast<ptrdiff_t>(words),
                     [&](uint32_t each) { return std::ranges::binary_search(all, each); });
}

void PageSigns::gather(int element, bool isSoft, size_t most, Words& words) const {
  const Document::Element& it = page_.at(element);
  auto add = [&](std::string_view text) {
    for (std::string_view each : Base::words(text)) words.push_back({numberOf(each), weightOf(each, isSoft), element});
  };
  if (words.size() >= most) return;
  if (it.type == 3) return add(it.text);
  for (const char* said : {"aria-label", "alt"}) add(page_.attribute(element, said).value_or(""));
  for (int child : it.children) {
    const int type = page_.at(child).type;
    if (type == 3) gather(child, isSoft, most, words);
    if (type == 1 && !isSilent(page_, child)) gather(child, isSoft || isSoftly(page_, child), most, words);
  }
}

uint32_t PageSigns::name(int element, PageSign::By by, bool counts) const {
  Words words;
  auto take = [&](int from) {
    if (from >= 0) gather(from, false, mostWords, words);
  };
  auto said = [&](std::string_view key) {
    if (!words.empty()) return;
    for (std::string_view each : Base::words(page_.attribute(element, key).value_or(""))) {
      words.push_back({numberOf(each), weightOf(each, false), element});
    }
  };
  if (by == PageSign::By::text) {
    take(element);
  } else {
    for (std::string_view id : Base::words(page_.attribute(element, "aria-labelledby").value_or(""))) {
      take(page_.byID(id, element));
    }
    said("aria-label");
    if (words.empty() && takesLabel(page_.at(element).name)) take(page_.labelOf(element));
    if (words.empty() && by == PageSign::By::contents && !showsChoice(page_, element)) take(element);
    for (const char* key : {"alt", "title", "placeholder"}) said(key);
  }
  uint32_t name = 0;
  for (size_t i = 0; i < words.size() && i < mostWords; i++) {
    if (counts || words[i].weight == plain || words[i].weight == inControl) name = name * 31 + words[i].number;
  }
  return name;
}

bool PageSigns::showsChoice(const Document& page, int element) {
  return page.attribute(element, "aria-haspopup") == "listbox";
}

uint32_t PageSigns::columnOf(int row, int text) const {
  int cell = text;
  while (cell >= 0 && page_.at(cell).parent != row) cell = page_.at(cell).parent;
  if (cell < 0 || !isCell(page_, cell)) return 0;
  const std::vector<int>& all = page_.at(row).children;
  return 1 + static_cast<uint32_t>(std::count_if(all.begin(), std::ranges::find(all, cell),
                                                 [&](int each) { return isCell(page_, each); }));
}

bool PageSigns::isIn(int element, int text) const {
  while (text >= 0 && text != element) text = page_.at(text).parent;
  return text == element;
}

const PageSigns::Words& PageSigns::wordsOf(int element) {
  auto [found, isNew] = words_.try_emplace(element);
  if (!isNew) return found->second;
  Words& words = found->second;
  gather(element, false, largestRow, words);
  // "Room 12" is a name, as "12 rooms" is none, and as a whole: twelve is something else in another place. Frameworks
  // often put the number into a text of its own.
  auto holder = [&](size_t i) {
    return page_.at(words[i].text).type == 3 ? page_.at(words[i].text).parent : words[i].text;
  };
  for (size_t i = 1; i < words.size(); i++) {
    const bool isLast = i + 1 == words.size() || holder(i + 1) != holder(i);
    if (words[i].weight == counting && isLast && words[i - 1].weight == plain && holder(i - 1) == holder(i)) {
      words[i].weight = naming;
      words[i].number += words[i - 1].number * 31;
    }
  }
  constexpr uint32_t apart = 0x9e3779b1;
  for (Word& each : words) each.number ^= columnOf(element, each.text) * apart;
  return words;
}

std::shared_ptr<const PageRow> PageSigns::row(int element) {
  auto [found, isNew] = rows_.try_emplace(element);
  if (!isNew) return found->second;
  const Words words = wordsOf(element);
  if (words.empty() || words.size() >= largestRow) return nullptr;

  std::vector<int> beside;
  const int parent = page_.at(element).parent;
  for (int each : parent < 0 ? std::vector<int>() : page_.at(parent).children) {
    if (page_.at(each).name == page_.at(element).name) beside.push_back(each);
  }
  auto [shared, isFirst] = shared_.try_emplace(beside.empty() ? element : beside.front());
  for (size_t i = 0; isFirst && i < beside.size(); i++) {
    std::set<uint32_t> its;
    for (const Word& each : wordsOf(beside[i])) its.insert(each.number);
    for (uint32_t each : its) shared->second[each]++;
  }

  // The lines of a table are told by a number as well that stands first in them.
  auto isOwnOf = [&](const Word& word) { return shared->second[word.number] <= 1; };
  const bool isLine = std::ranges::any_of(page_.at(element).children, [&](int it) { return isCell(page_, it); });
  const auto head = std::ranges::find_if(words, [&](const Word& it) { return it.weight != inControl && isOwnOf(it); });
  const int title = isLine && head != words.end() && head->weight == counting ? head->text : -1;

  PageRow row;
  auto take = [&](bool isOwn, std::initializer_list<int8_t> weights) {
    int first = -1;
    for (const Word& each : words) {
      if (std::ranges::find(weights, each.weight) == weights.end() && each.text != title) continue;
      if (isOwn && !isOwnOf(each)) continue;
      if (std::ranges::find(row.own, each.number) != row.own.end()) continue;
      if (first < 0) first = each.text;
      row.own.push_back(each.number);
      row.first += each.text == first;
    }
    return !row.own.empty();
  };
  // Numbers tell rows apart where no word does.
  const bool isTold =
      beside.size() > 1 && (take(true, {plain, naming}) || take(true, {inControl}) || take(true, {counting, changing}));
  if (!isTold && !take(false, {plain, naming})) return nullptr;
  for (const Word& each : words) row.all.push_back(each.number);
  std::ranges::sort(row.all);
  return rows_[element] = std::make_shared<const PageRow>(std::move(row));
}

void PageSigns::findColumn(const Place& alone) {
  int at = alone.element;
  for (int16_t up = 1; at >= 0 && page_.at(at).parent >= 0; up++, at = page_.at(at).parent) {
    if (!isCell(page_, at)) continue;
    PageRow row;
    const int line = page_.at(at).parent;
    for (const Word& each : wordsOf(line)) {
      const bool isWord = each.weight == plain || each.weight == inControl;  // what is counted changes
      if (isWord && isIn(alone.element, each.text)) row.own.push_back(each.number);
    }
    if (row.own.empty() || wordsOf(line).size() >= largestRow) return;
    row.first = row.own.size();
    row.all = row.own;
    std::ranges::sort(row.all);
    alone.sign->row = std::make_shared<const PageRow>(std::move(row));
    alone.sign->up = up;
    return;
  }
}

void PageSigns::findRows(const std::vector<Place>& likes) {
  if (likes.size() == 1 && !likes.front().isControl) return findColumn(likes.front());
  group_.resize(page_.elements().size());
  counts_.resize(page_.elements().size());
  groups_++;
  for (const Place& each : likes) {
    for (int at = each.element; at >= 0; at = page_.at(at).parent) {
      const auto i = static_cast<size_t>(at);
      if (std::exchange(group_[i], groups_) != groups_) counts_[i] = 0;
      counts_[i]++;
    }
  }
  constexpr int16_t farthest = 40;
  for (const Place& each : likes) {
    int at = each.element;
    for (int16_t up = 0; up < farthest && page_.at(at).parent >= 0; up++, at = page_.at(at).parent) {
      const int parent = page_.at(at).parent;
      const bool isAmongLikes = counts_[static_cast<size_t>(parent)] > counts_[static_cast<size_t>(at)];
      const bool isAlone = likes.size() == 1 && each.isControl && isItem(page_, at);
      if ((!isAmongLikes && !isAlone) || isCell(page_, at)) continue;
      if (wordsOf(at).size() >= largestRow) break;
      const std::shared_ptr<const PageRow> its = row(at);
      if (!its) continue;
      // One that says by itself which row it is in is known by its name.
      const bool saysIt =
          isAlone && std::ranges::any_of(wordsOf(at), [&](const Word& word) {
            return isIn(each.element, word.text) && std::ranges::find(its->own, word.number) != its->own.end();
          });
      if (saysIt) break;
      each.sign->row = its;
      each.sign->up = up;
      break;
    }
  }
}

}  // namespace PlimBrowserEngine
