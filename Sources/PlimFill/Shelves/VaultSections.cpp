#include "PlimFill/Shelves/VaultSections.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "PlimCore/Settings/FillPolicy.h"
#include "PlimCore/Vault/VaultShelf.h"

namespace PlimFill::VaultShelf {
namespace {

using PlimCore::KeptSecret;
using PlimCore::VaultFinding;
using Findings = std::map<std::string, std::vector<VaultFinding>>;

bool isIn(View view, const KeptSecret& kept, const Findings& findings) {
  switch (view) {
    case View::all:
      return true;
    case View::oneTime:
      return kept.item.hasOneTime;
    case View::passkeys:
      return !kept.item.signing().empty();
    case View::check:
      return findings.contains(kept.name());
  }
  return false;
}

std::vector<Row> single(const std::vector<KeptSecret>& items) {
  std::vector<Row> rows;
  for (const KeptSecret& each : items) rows.push_back({{}, {each}});
  return rows;
}

/// A collection's name as item names write it.
std::string ownWord(const std::string& collection) { return Base::joined(Base::words(Base::lower(collection)), "-"); }

/// How many of the names begin with each start that may head a row.
std::map<std::string, size_t> startsOf(const std::vector<KeptSecret>& items,
                                       const std::optional<std::string>& collection) {
  const std::string own = collection ? ownWord(*collection) + "-" : "";
  std::map<std::string, size_t> counts;
  for (const KeptSecret& each : items) {
    for (const std::string_view start : PlimCore::VaultShelf::starts(each.name())) {
      const std::string word = Base::lower(start.substr(0, start.size() - 1)) + "-";
      if (word != own) counts[std::string(start)]++;
    }
  }
  return counts;
}

/// The start that most names share, and of these the longest; missing when none is shared by enough.
const std::string* bestStart(const std::map<std::string, size_t>& counts, size_t least, size_t all) {
  const std::pair<const std::string, size_t>* best = nullptr;
  for (const auto& each : counts) {
    if (each.second < least || each.second >= all) continue;
    const bool isBetter = !best || each.second > best->second ||
                          (each.second == best->second && Base::characters(each.first) > Base::characters(best->first));
    if (isBetter) best = &each;
  }
  return best ? &best->first : nullptr;
}

}  // namespace

size_t Section::count() const {
  size_t count = 0;
  for (const Row& row : rows) count += row.items.size();
  return count;
}

std::vector<Section> sections(const std::vector<KeptSecret>& items, View view, std::string_view query,
                              const PlimCore::FillPolicy& policy, const LoginMerge::Groups& twins) {
  const Findings found = view == View::check ? findings(items, twins) : Findings();
  std::vector<KeptSecret> shown = matching(items, query);
  std::erase_if(shown, [&](const KeptSecret& each) { return !isIn(view, each, found); });
  std::ranges::stable_sort(shown, Base::byName, &KeptSecret::name);
  if (shown.empty()) return {};
  if (view != View::all || !Base::trimmedBlanks(query).empty()) return {{{}, single(shown)}};

  std::map<std::optional<std::string>, std::vector<KeptSecret>> groups;
  for (const KeptSecret& each : shown) {
    for (const std::string& collection : each.item.collections) groups[collection].push_back(each);
    if (each.item.collections.empty()) groups[std::nullopt].push_back(each);
  }
  std::vector<Section> sections;
  for (const std::string& collection : collections(shown)) {
    sections.push_back({collection, fold(groups[collection], collection, policy.vaultFoldMin)});
  }
  if (const auto loose = groups.find(std::nullopt); loose != groups.end()) {
    sections.push_back({{}, fold(loose->second, {}, policy.vaultFoldMin)});
  }
  return sections;
}

std::map<View, size_t> counts(const std::vector<KeptSecret>& items, const LoginMerge::Groups& twins) {
  const Findings found = findings(items, twins);
  std::map<View, size_t> counts;
  for (const View view : {View::all, View::oneTime, View::passkeys, View::check}) {
    counts[view] =
        size_t(std::ranges::count_if(items, [&](const KeptSecret& each) { return isIn(view, each, found); }));
  }
  return counts;
}

std::vector<std::string> collections(const std::vector<KeptSecret>& items) {
  std::set<std::string> names;
  for (const KeptSecret& each : items) names.insert(each.item.collections.begin(), each.item.collections.end());
  std::vector<std::string> sorted(names.begin(), names.end());
  std::ranges::stable_sort(sorted, Base::byName);
  return sorted;
}

Findings findings(const std::vector<KeptSecret>& items, const LoginMerge::Groups& twins) {
  std::map<std::string, PlimCore::ItemNames> groups;
  for (const std::vector<std::string>& names : twins) {
    const PlimCore::ItemNames group(names);
    for (const std::string& name : names) groups.emplace(name, group);
  }
  Findings findings;
  for (const KeptSecret& each : items) {
    std::vector<VaultFinding> its;
    if (each.item.refused) its.push_back({*each.item.refused});
    if (const auto same = groups.find(each.name()); same != groups.end()) {
      its.push_back({VaultFinding::SameAccount{same->second}});
    }
    if (!its.empty()) findings[each.name()] = std::move(its);
  }
  return findings;
}

std::vector<KeptSecret> matching(const std::vector<KeptSecret>& items, std::string_view query) {
  const std::string_view sought = Base::trimmedBlanks(query);
  if (sought.empty()) return items;
  const auto holds = [&](const std::string& text) { return Base::containsLoosely(text, sought); };
  std::vector<KeptSecret> found;
  for (const KeptSecret& each : items) {
    if (holds(each.name()) || std::ranges::any_of(each.item.collections, holds) ||
        std::ranges::any_of(places(each.item), [&](const auto& place) { return isFound(place, sought); })) {
      found.push_back(each);
    }
  }
  return found;
}

bool isFound(const std::string& place, std::string_view sought) {
  return Base::containsLoosely(place, sought) || Base::containsLoosely(Base::lettersOfHost(place), sought);
}

std::vector<std::string> places(const PlimCore::VaultItem& item) {
  if (const PlimCore::Passkey* passkey = item.kind.passkey()) return {passkey->site};
  std::vector<std::string> places;
  for (const PlimCore::VaultPlace& each : item.places) {
    places.push_back(each.site() ? each.site()->origin.host : *each.bundleID());
  }
  return places;
}

std::vector<Row> fold(const std::vector<KeptSecret>& items, const std::optional<std::string>& collection,
                      int64_t least) {
  std::map<std::string, size_t> counts = startsOf(items, collection);
  std::vector<KeptSecret> rest = items;
  std::vector<Row> folds;
  const auto enough = size_t(std::max<int64_t>(least, 2));
  while (const std::string* best = bestStart(counts, enough, items.size())) {
    const std::string prefix = *best;
    Row row{prefix, {}};
    std::vector<KeptSecret> others;
    for (KeptSecret& each : rest) {
      (each.name().starts_with(prefix) ? row.items : others).push_back(std::move(each));
    }
    for (const KeptSecret& each : row.items) {
      for (const std::string_view start : PlimCore::VaultShelf::starts(each.name())) {
        if (const auto found = counts.find(std::string(start)); found != counts.end()) found->second--;
      }
    }
    rest = std::move(others);
    folds.push_back(std::move(row));
  }
  std::vector<Row> rows = single(rest);
  std::ranges::move(folds, std::back_inserter(rows));
  std::ranges::stable_sort(rows, Base::byName, [](const Row& row) -> const std::string& {
    return row.prefix ? *row.prefix : row.items.front().name();
  });
  return rows;
}

}  // namespace PlimFill::VaultShelf
