#include "PlimCore/Secrets/SecretFinder.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "PlimCore/Secrets/Passwords.h"
#include "PlimCore/Secrets/PrivateKeys.h"
#include "PlimCore/Secrets/Readings.h"
#include "PlimCore/Secrets/Runs.h"
#include "PlimCore/Secrets/SecretWords.h"
#include "PlimCore/Secrets/ServiceKeys.h"

namespace PlimCore {
namespace {

/// No key of a service is shorter.
constexpr size_t shortestRun = 20;

/// What is left of a secret beside a kept value in it counts from here on.
constexpr size_t shortestRest = 12;

std::vector<KeyPage> allKeyPages(const SecretRulesFile& file) {
  std::vector<KeyPage> pages = KeyPage::builtIn();
  if (file.keyPages) pages.insert(pages.end(), file.keyPages->begin(), file.keyPages->end());
  return pages;
}

void findAlike(std::string_view text, const SecretFinder::Known& known, bool isRead, SecretFinds& into) {
  for (Base::Range each : WordForm::alike(text, known.alike, isRead)) {
    into.push_back({each, known.why, {}, known.sure, true});
  }
}

void findKnownIn(std::string_view text, std::span<const SecretFinder::Known> known, SecretFinds& into) {
  for (const SecretFinder::Known& each : known) {
    findAlike(text, each, false, into);
    if (!each.texts) continue;
    for (KnownTexts::Found& found : each.texts->find(text)) {
      into.push_back({found.range, each.why, std::move(found.whole), each.sure, false, FoundBy::known});
    }
    for (Base::Range word : WordForm::crowds(text, each.forms)) into.push_back({word, each.why, {}, each.sure});
  }
}

/// What was found as it was kept stands for that, and needs no other form.
void findLoose(std::string_view text, std::span<const SecretFinder::Known> known, SecretFinds& into) {
  const SecretFinds before = into;
  const auto isFound = [&](const Base::Range& range) {
    return std::ranges::any_of(before, [&](const SecretFind& each) {
      return each.sure == SecretSure::kept && each.range.from < range.to && each.range.to > range.from;
    });
  };
  for (const SecretFinder::Known& each : known) {
    for (const Base::Range& range : each.texts ? each.texts->findLoose(text) : std::vector<Base::Range>()) {
      if (!isFound(range)) into.push_back({range, each.why, {}, each.sure, false, FoundBy::known});
    }
  }
}

/// The keys of services in a run of characters, which may begin behind a sign that joins it to others.
bool findServiceKeys(std::string_view text, Base::Range run, SecretFinds& into) {
  bool found = false;
  for (size_t at = run.from; at < run.to; at++) {
    if (at > run.from && std::string_view("/=.+~").find(text[at - 1]) == std::string_view::npos) continue;
    const std::string_view rest = text.substr(at, run.to - at);
    size_t length = ServiceKeys::at(rest);
    SecretWhy why = SecretWhy::serviceKey;
    if (length == 0) length = ServiceKeys::signedToken(rest), why = SecretWhy::key;
    if (length == 0) continue;
    into.push_back({{at, at + length}, why});
    at += length - 1;
    found = true;
  }
  return found;
}

/// Moves what was found in a reading to where it stands in the text.
void takeOver(const Reading& reading, SecretFinds finds, SecretFinds& into) {
  for (SecretFind& each : finds) {
    if (!each.value) each.value = std::string(each.range.of(reading.text()));
    each.range = reading.original(each.range);
    into.push_back(std::move(each));
  }
}

/// What has no form of its own and fills more than two lines is a file, not a key.
bool isData(std::string_view text, const Reading& reading, const SecretFind& find) {
  if (find.why > SecretWhy::key || ServiceKeys::signedToken(find.range.of(reading.text())) > 0) return false;
  return std::ranges::count(reading.original(find.range).of(text), '\n') > 1;
}

/// Searches the text, and what it reads without its escapes and codes; they may be two deep, as JSON in JSON has them.
template <class Search>
void findCoded(std::string_view text, int depth, const Search& search, SecretFinds& into) {
  search(text, into);
  if (depth == 0) return;
  for (auto read : {Readings::unescaped, Readings::decoded}) {
    const Reading reading = read(text);
    if (reading.text().empty()) continue;
    SecretFinds inside;
    findCoded(reading.text(), depth - 1, search, inside);
    takeOver(reading, std::move(inside), into);
  }
}

/// The first of some ranges in order that ends behind a place.
template <class Ranges, class RangeOf>
auto firstBehind(const Ranges& ranges, size_t at, RangeOf rangeOf) {
  return std::ranges::upper_bound(ranges, at, {}, [&](const auto& each) { return std::invoke(rangeOf, each).to; });
}

/// Drops what was found in the references that the text holds already.
void withoutReferences(std::string_view text, SecretFinds& finds) {
  if (text.find("{{") == std::string_view::npos) return;
  const std::vector<std::pair<Base::Range, SecretRef>> refs = SecretRef::all(text);
  std::erase_if(finds, [&](const SecretFind& each) {
    auto ref = firstBehind(refs, each.range.from, &std::pair<Base::Range, SecretRef>::first);
    if (ref == refs.end() || ref->first.from >= each.range.to) return false;
    const bool isAround = each.range.from < ref->first.from && each.range.to > ref->first.to;
    return !isAround;
  });
}

/// What remains of a find that a kept value lies in, as that value has a reference of its own.
void addRests(const SecretFind& find, const SecretFinds& kept, SecretFinds& into) {
  size_t from = find.range.from;
  auto each = firstBehind(kept, from, &SecretFind::range);
  if (each == kept.end() || each->range.from >= find.range.to) return into.push_back(find);
  if (find.why == SecretWhy::keyFile) return;  // the first and last line are no secret
  auto addRest = [&](size_t to) {
    if (to >= from + shortestRest) into.push_back({{from, to}, find.why, {}, find.sure, false, find.by});
  };
  for (; each != kept.end() && each->range.from < find.range.to; ++each) {
    addRest(each->range.from);
    from = each->range.to;
  }
  addRest(find.range.to);
}

bool isLetterOrDigit(char c) { return Base::ASCII::isLetter(c) || Base::ASCII::isDigit(c); }

/// Figures, with a few letters before them at most, as invoices and taxes are numbered.
bool isNumber(std::string_view part) {
  constexpr size_t mostLetters = 3, fewestBehind = 7;
  const size_t letters = std::min(part.find_first_of("0123456789"), part.size());
  if (!std::ranges::all_of(part.substr(letters), Base::ASCII::isDigit)) return false;
  return letters == 0 || (letters <= mostLetters && part.size() - letters >= fewestBehind);
}

/// Without the numbers between its signs, which the addresses of computers and dates are made of.
std::string withoutNumbers(std::string_view word) {
  std::string rest;
  for (size_t from = 0; from < word.size();) {
    size_t to = from;
    while (to < word.size() && isLetterOrDigit(word[to])) to++;
    const std::string_view part = word.substr(from, to - from);
    if (!isNumber(part)) rest += part;
    if (to < word.size()) rest += word[to];
    from = to + 1;
  }
  return rest;
}

/// A word as keys have them and nothing else.
bool isDense(std::string_view word) {
  constexpr size_t fewest = 10;
  if (word.size() < fewest || SecretWords::withoutWords(word) < fewest) return false;
  const std::string rest = withoutNumbers(word);
  return SecretWords::withoutWords(rest) >= fewest && std::ranges::any_of(rest, Base::ASCII::isDigit);
}

/// A reader of pictures puts blanks and signs into a key, so where one begins the rest of the line goes with it.
void coverToLineEnds(std::string_view text, SecretFinds& into) {
  auto isStart = [&](size_t at) { return at == 0 || !isLetterOrDigit(text[at - 1]); };
  for (size_t at = 0; at < text.size(); at++) {
    if (!isStart(at) || Base::ASCII::isSpace(text[at])) continue;
    const size_t lineEnd = std::min(text.find('\n', at), text.size());
    const std::string_view line = text.substr(at, lineEnd - at);
    if (!ServiceKeys::beginsRead(line) && !isDense(line.substr(0, line.find(' ')))) continue;
    into.push_back({{at, lineEnd}, SecretWhy::key});
    at = lineEnd;
  }
}

/// In order; of those that overlap one that covers both, for the weightiest reason.
SecretFinds merged(SecretFinds finds) {
  std::ranges::stable_sort(finds, [](const SecretFind& a, const SecretFind& b) {
    return a.range.from != b.range.from ? a.range.from < b.range.from : a.range.to > b.range.to;
  });
  SecretFinds out;
  for (SecretFind& each : finds) {
    if (out.empty() || each.range.from >= out.back().range.to) {
      out.push_back(std::move(each));
      continue;
    }
    SecretFind& last = out.back();
    last.why = std::max(last.why, each.why);
    if (each.range == last.range) {
      last.sure = std::max(last.sure, each.sure);
      last.isAlike &= each.isAlike;
      last.by = std::max(last.by, each.by);
      if (!last.value) last.value = std::move(each.value);
    }
    if (each.range.to <= last.range.to) continue;
    last.isAlike |= each.isAlike;
    last.range.to = each.range.to;
    last.value.reset();
    last.sure = SecretSure::place;
  }
  return out;
}

SecretFinds settled(std::string_view text, SecretFinds finds) {
  if (finds.empty()) return finds;
  withoutReferences(text, finds);
  SecretFinds kept, others;
  for (SecretFind& each : finds) (each.why == SecretWhy::vault ? kept : others).push_back(std::move(each));
  if (kept.empty()) return merged(std::move(others));
  kept = merged(std::move(kept));
  SecretFinds all = kept;
  for (const SecretFind& each : others) addRests(each, kept, all);
  return merged(std::move(all));
}

}  // namespace

SecretFinder::SecretFinder(const KeyRule& rule, const SecretRulesFile& file)
    : rule_(rule), keyPages_(allKeyPages(file)), own_(file.patterns.value_or(std::vector<SecretPattern>())) {}

SecretFinds SecretFinder::find(std::string_view text, const TextPlace& at, std::span<const Known> known) const {
  return settled(text, findAll(text, at, known));
}

SecretFinds SecretFinder::findSure(std::string_view text, const TextPlace& at, std::span<const Known> known) const {
  SecretFinds finds = findAll(text, at, known);
  std::erase_if(finds, [&](const SecretFind& each) {
    // "x$(command)" is no key, whatever stands around it, and neither is a word that an agent has used as a password.
    const bool isKey =
        surenessOf(each.why, each.in(text)) == SecretSure::form && std::ranges::all_of(each.range.of(text), isInRun);
    return !isKey && each.sure != SecretSure::kept;
  });
  return settled(text, std::move(finds));
}

SecretFinds SecretFinder::findAll(std::string_view text, const TextPlace& at, std::span<const Known> known) const {
  SecretFinds finds;
  findCoded(
      text, 2,
      [&](std::string_view each, SecretFinds& into) {
        findKnownIn(each, known, into);
        findShapes(each, at, into);
        own_.find(each, into);
      },
      finds);
  if (const Reading reading = known.empty() ? Reading() : Readings::unpacked(text); !reading.text().empty()) {
    SecretFinds inside;
    findKnownIn(reading.text(), known, inside);
    takeOver(reading, std::move(inside), finds);
  }
  findLoose(text, known, finds);
  if (!own_.isEmpty()) findBrokenOwn(text, finds);
  if (const Reading reading = Readings::joined(text); !reading.text().empty()) {
    SecretFinds inside;
    findShapes(reading.text(), at, inside);
    std::erase_if(inside, [&](const SecretFind& each) { return isData(text, reading, each); });
    takeOver(reading, std::move(inside), finds);
  }
  for (SecretFind& each : finds) each.sure = std::max(each.sure, surenessOf(each.why, each.in(text)));
  return finds;
}

void SecretFinder::findBrokenOwn(std::string_view text, SecretFinds& into) const {
  const Reading reading = Readings::joined(text, Readings::Join::words);
  SecretFinds inside, moved;
  own_.find(reading.text(), inside);
  takeOver(reading, std::move(inside), moved);
  // What matches without the next line ends with its own.
  auto isWhole = [&](const SecretFind& broken) {
    return std::ranges::any_of(into, [&](const SecretFind& each) {
      return each.why == SecretWhy::yourRule && each.range.from < broken.range.to && each.range.to > broken.range.from;
    });
  };
  std::erase_if(moved, [&](const SecretFind& each) {
    return each.range.of(text).find('\n') == std::string_view::npos || isWhole(each);
  });
  std::ranges::move(moved, std::back_inserter(into));
}

SecretFinds SecretFinder::findRead(std::string_view text, const TextPlace& at, std::span<const Known> known) const {
  SecretFinds finds;
  for (const Known& each : known) {
    findAlike(text, each, true, finds);
    if (!each.texts) continue;
    for (const KnownTexts::Found& found : each.texts->findRead(text))
      finds.push_back({found.range, each.why, {}, each.sure, false, FoundBy::known});
  }
  findLoose(text, known, finds);
  findShapes(text, at, finds);
  own_.find(text, finds);
  coverToLineEnds(text, finds);
  return settled(text, std::move(finds));
}

void SecretFinder::findShapes(std::string_view text, const TextPlace& at, SecretFinds& into) const {
  PrivateKeys::find(text, into);
  Passwords::find(text, into);
  std::optional<KeyRule> rule;  // looked up at the first run, as most texts have none
  eachRun(text, shortestRun, [&](Base::Range run) {
    if (findServiceKeys(text, run, into)) return;
    if (PrivateKeys::begins(run.of(text))) {
      into.push_back({PrivateKeys::body(text, run), SecretWhy::keyFile});
      return;
    }
    if (!rule) {
      rule = rule_;
      rule->keyPage = std::ranges::any_of(keyPages_, [&](const KeyPage& page) { return page.covers(at); });
    }
    rule->find(text, run, into);
  });
}

}  // namespace PlimCore
