#include "PlimTrails/TrailRows.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "PlimCore/Outline/Roles.h"
#include "PlimTrails/TrailWords.h"

namespace PlimTrails {

BASE_FIELDS(TrailRow) {
  field("role", it.role);
  field("words", it.words);
  field("wholes", it.wholes, Base::mayBeMissing);
}

namespace {

constexpr size_t mostRowWords = 12;  // that are kept of a row
constexpr size_t largestRow = 300;   // words; what has more is a part of the page

/// The lower, the better a word tells its row.
enum class Weight { plain, inControl, number };
constexpr Weight weights[] = {Weight::plain, Weight::inControl, Weight::number};

struct RowWord {
  std::string text;
  Weight weight;
  size_t from;  ///< the place in the row of the text that it is in
};
using RowWords = std::vector<RowWord>;

/// The words of a text without the signs around them.
std::vector<std::string> wordsOf(std::string_view text) {
  std::vector<std::string> words;
  for (std::string_view each : Base::words(text)) {
    auto isSign = [](char c) { return std::string_view("\"'`,.;:()[]{}<>!?|/").find(c) != std::string_view::npos; };
    while (!each.empty() && isSign(each.front())) each.remove_prefix(1);
    while (!each.empty() && isSign(each.back())) each.remove_suffix(1);
    if (std::ranges::any_of(Base::codePoints(each), Base::isAlphanumeric) && !each.starts_with("{{")) {
      words.emplace_back(each);
    }
  }
  return words;
}

/// Links name a row, other controls mostly say what can be done with it.
void gatherWords(const TrailNode& node, bool isInControl, size_t& texts, RowWords& words) {
  const PlimCore::RoleTraits traits = PlimCore::traitsOf(node.role);
  if (traits.secret || words.size() >= largestRow) return;
  isInControl =
      isInControl || (traits.control && node.role != "AXLink" && node.role != "AXRow" && node.role != "AXCell");
  for (std::string& each : wordsOf(TrailRows::saidBy(node))) {
    const bool isNumber = std::ranges::any_of(Base::codePoints(each), Base::isNumber);
    words.push_back({std::move(each),
                     isNumber      ? Weight::number
                     : isInControl ? Weight::inControl
                                   : Weight::plain,
                     texts});
  }
  texts++;
  for (const TrailNode& child : node.children) gatherWords(child, isInControl, texts, words);
}

RowWords wordsIn(const TrailNode& row) {
  RowWords words;
  size_t texts = 0;
  gatherWords(row, false, texts, words);
  return words;
}

std::string textOf(const RowWords& words) {
  std::string text;
  for (const RowWord& each : words) text.append(text.empty() ? "" : " ").append(each.text);
  return text;
}

void gatherTexts(const TrailNode& node, std::vector<std::string>& texts) {
  if (PlimCore::traitsOf(node.role).secret) return;
  texts.push_back(Base::joined(Base::words(TrailRows::saidBy(node)), " "));
  for (const TrailNode& child : node.children) gatherTexts(child, texts);
}

/// What each element of the row says itself, in the order in which `RowWord::from` counts them.
std::vector<std::string> textsIn(const TrailNode& row) {
  std::vector<std::string> texts;
  gatherTexts(row, texts);
  return texts;
}

/// Whether an element says that and no more.
bool hasWhole(const std::vector<std::string>& texts, std::string_view text) {
  return std::ranges::find(texts, Base::joined(Base::words(text), " ")) != texts.end();
}

/// Where the row of an element begins. A cell counts where the list has no rows.
std::optional<size_t> rowAround(const TrailWalk& screen, size_t element) {
  std::optional<size_t> cell;
  for (std::optional<size_t> at = element; at && *at > 0; at = screen.parent(*at)) {
    const std::string& role = screen[*at].role;
    if (role == "AXRow") return at;
    if (role == "AXCell" && !cell) cell = at;
    if (role == "AXTable" || role == "AXList" || role == "AXOutline") break;
  }
  return cell;
}

/// The words of the row that only it has, of one weight.
RowWords own(const RowWords& words, Weight weight, const std::set<std::string>& shared) {
  RowWords its;
  for (const RowWord& each : words) {
    const bool isNew = std::ranges::find(its, each.text, &RowWord::text) == its.end();
    if (each.weight == weight && isNew && !shared.contains(each.text)) its.push_back(each);
  }
  return its;
}

/// Whether the element is called by what tells the row, so that its own name finds it: by the row's title, or by a
/// number, as a day of a calendar.
bool isCalledBy(const RowWords& its, const std::vector<std::string>& called) {
  return std::ranges::any_of(its, [&](const RowWord& each) {
    const bool isTitle = each.from == its.front().from || each.weight == Weight::number;
    return isTitle && std::ranges::find(called, each.text) != called.end();
  });
}

/// Fills in the words that tell the row from the others.
void tell(TrailRowSeen& seen, const RowWords& words, const std::set<std::string>& shared, const TrailNode& element) {
  const std::vector<std::string> called = wordsOf(element.label);
  auto take = [&](const RowWords& its) {
    for (const RowWord& each : its) {
      const bool isItsName = std::ranges::find(called, each.text) != called.end();
      if (!isItsName && seen.row.words.size() < mostRowWords) seen.row.words.push_back(each.text);
    }
    return !seen.row.words.empty();
  };
  for (Weight weight : weights) {
    const RowWords its = own(words, weight, shared);
    seen.isTold = !its.empty() && (isCalledBy(its, called) || take(its));
    if (!seen.isTold) continue;
    // A name that shares no word with other rows is told whole, as the next list may have a longer one.
    const size_t from = its.front().from;
    auto isTold = [&](const RowWord& each) {
      return each.from != from || std::ranges::find(seen.row.words, each.text) != seen.row.words.end();
    };
    const std::string& whole = seen.texts[from];
    if (std::ranges::all_of(words, isTold) && whole.find("{{") == whole.npos) seen.row.wholes.push_back(whole);
    return;
  }
  // No word is its own, as in "Ann Lee" between "Ann Kim" and "Bo Lee".
  take(own(words, Weight::plain, {}));
  seen.isTold = !seen.row.words.empty() && std::ranges::none_of(seen.others, [&](const std::string& other) {
    return std::ranges::all_of(seen.row.words, [&](const auto& each) { return TrailWords::holds(other, each); });
  });
}

}  // namespace

std::string_view TrailRows::saidBy(const TrailNode& node) {
  return node.role == "AXStaticText" && node.label.empty() && node.value ? std::string_view(*node.value) : node.label;
}

std::optional<TrailRowSeen> TrailRows::around(const TrailWalk& screen, size_t element) {
  const std::optional<size_t> at = rowAround(screen, element);
  if (!at) return std::nullopt;
  const RowWords words = wordsIn(screen[*at]);
  if (words.size() >= largestRow) return std::nullopt;

  TrailRowSeen seen{.row = {screen[*at].role, {}}, .at = *at, .text = textOf(words), .texts = textsIn(screen[*at])};
  std::set<std::string> shared;
  for (size_t i = 1; i < screen.size(); i++) {
    if (screen[i].role != seen.row.role || screen.isInside(i, *at) || screen.isInside(*at, i)) continue;
    const RowWords its = wordsIn(screen[i]);
    for (const RowWord& each : its) shared.insert(each.text);
    seen.others.push_back(textOf(its));
  }
  tell(seen, words, shared, screen[element]);
  return seen;
}

std::vector<size_t> TrailRows::find(const TrailWalk& screen, const TrailRow& row) {
  std::vector<size_t> found;
  for (size_t i = 1; i < screen.size(); i++) {
    if (screen[i].role != row.role) continue;
    const std::string text = textOf(wordsIn(screen[i]));
    if (!std::ranges::all_of(row.words, [&](const auto& each) { return TrailWords::holds(text, each); })) continue;
    const std::vector<std::string> texts = row.wholes.empty() ? row.wholes : textsIn(screen[i]);
    if (!std::ranges::all_of(row.wholes, [&](const auto& each) { return hasWhole(texts, each); })) continue;
    while (!found.empty() && screen.isInside(i, found.back())) found.pop_back();
    found.push_back(i);
  }
  return found;
}

TrailRow TrailRowSeen::marked(const TrailParameters& params) const {
  TrailRow made{row.role, {}};
  std::vector<std::string> its;
  for (const auto& [name, text] : params) {
    if (!TrailWords::holds(this->text, text)) continue;
    const std::vector<std::string> words = wordsOf(text);
    const bool isAmong = std::ranges::any_of(
        words, [&](const auto& each) { return std::ranges::find(row.words, each) != row.words.end(); });
    const bool isOwn = std::ranges::none_of(others, [&](const auto& each) { return TrailWords::holds(each, text); });
    if (!isAmong && (!isOwn || TrailWords::isCount(text))) continue;
    its.push_back(text);
    made.words.push_back(TrailParams::mark(name));
    if (hasWhole(texts, text)) made.wholes.push_back(TrailParams::mark(name));
  }
  if (its.empty()) return row;
  const bool areEnough = std::ranges::none_of(others, [&](const std::string& other) {
    return std::ranges::all_of(its, [&](const std::string& each) { return TrailWords::holds(other, each); });
  });
  if (areEnough) return made;
  for (const std::string& each : row.words) {
    if (std::ranges::none_of(its, [&](const auto& text) { return TrailWords::holds(text, each); })) {
      made.words.push_back(each);
    }
  }
  return made;
}

}  // namespace PlimTrails
