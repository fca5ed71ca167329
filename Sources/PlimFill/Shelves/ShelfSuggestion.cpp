#include "PlimFill/Shelves/ShelfSuggestion.h"

#include <algorithm>
#include <map>
#include <numeric>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/FillPolicy.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimFill/SignIn/LoginMerge.h"

namespace PlimFill {
namespace {

using Why = ShelfSuggestion::Why;

std::string firstWord(std::string_view name) { return Base::lower(name.substr(0, name.find_first_of("-_."))); }

std::vector<PlimCore::KeptSecret> withoutCollection(const std::vector<PlimCore::KeptSecret>& items) {
  std::vector<PlimCore::KeptSecret> loose = items;
  std::erase_if(loose, [](const PlimCore::KeptSecret& each) { return !each.item.collections.empty(); });
  std::ranges::stable_sort(loose, Base::byName, &PlimCore::KeptSecret::name);
  return loose;
}

/// Joins things by their numbers; what is joined with one is joined with all of its group.
class Groups {
 public:
  explicit Groups(size_t count) : parents_(count), why_(count) {
    std::iota(parents_.begin(), parents_.end(), size_t{0});
  }

  void join(const std::set<size_t>& members, Why why) {
    if (members.size() < 2) return;
    for (const size_t each : members) {
      parents_[root(each)] = root(*members.begin());
      why_[each].insert(why);
    }
  }

  /// The members of each group, in order.
  std::map<size_t, std::vector<size_t>> all() const {
    std::map<size_t, std::vector<size_t>> groups;
    for (size_t i = 0; i < parents_.size(); i++) groups[root(i)].push_back(i);
    return groups;
  }
  const std::set<Why>& why(size_t member) const { return why_[member]; }

 private:
  size_t root(size_t each) const {
    while (parents_[each] != each) each = parents_[each];
    return each;
  }

  std::vector<size_t> parents_;
  std::vector<std::set<Why>> why_;
};

Groups joined(const std::vector<PlimCore::KeptSecret>& loose, const PlimCore::PublicSuffixes& suffixes) {
  std::map<std::string, std::set<size_t>> byStart, bySite, byName;
  for (size_t i = 0; i < loose.size(); i++) {
    byName[loose[i].name()].insert(i);
    byStart[firstWord(loose[i].name())].insert(i);
    for (const PlimCore::VaultPlace& place : loose[i].item.places) {
      if (place.site()) bySite[suffixes.registrable(place.site()->origin.host)].insert(i);
    }
  }
  Groups groups(loose.size());
  for (const auto& [start, members] : byStart) groups.join(members, Why::sameStart);
  for (const auto& [site, members] : bySite) groups.join(members, Why::sameSite);
  for (const std::vector<std::string>& names : LoginMerge::sameAccount(loose, suffixes)) {
    std::set<size_t> members;
    for (const std::string& name : names) members.insert(byName[name].begin(), byName[name].end());
    groups.join(members, Why::sameAccount);
  }
  return groups;
}

}  // namespace

ShelfSuggestion ShelfSuggestion::of(const std::vector<PlimCore::KeptSecret>& items,
                                    const PlimCore::PublicSuffixes& suffixes) {
  const std::vector<PlimCore::KeptSecret> loose = withoutCollection(items);
  const Groups groups = joined(loose, suffixes);
  ShelfSuggestion suggestion;
  for (const auto& [root, members] : groups.all()) {
    Group group;
    for (const size_t each : members) {
      group.items.push_back(loose[each].name());
      group.why.insert(groups.why(each).begin(), groups.why(each).end());
    }
    if (members.size() < 2) {
      suggestion.unsure.push_back(group.items.front());
    } else {
      group.name = commonWord(group.items);
      suggestion.groups.push_back(std::move(group));
    }
  }
  std::ranges::stable_sort(suggestion.groups, [](const Group& a, const Group& b) {
    return a.items.size() != b.items.size() ? a.items.size() > b.items.size() : a.name < b.name;
  });
  std::ranges::stable_sort(suggestion.unsure, Base::byName);
  return suggestion;
}

std::optional<ShelfSuggestion> ShelfSuggestion::offer(const std::vector<PlimCore::KeptSecret>& items,
                                                      const PlimCore::FillPolicy& policy,
                                                      const PlimCore::PublicSuffixes& suffixes) {
  const auto loose = std::ranges::count_if(items, [](const auto& each) { return each.item.collections.empty(); });
  if (loose < policy.vaultSuggestAfter) return std::nullopt;
  ShelfSuggestion suggestion = of(items, suffixes);
  return suggestion.groups.empty() ? std::nullopt : std::optional(std::move(suggestion));
}

std::string ShelfSuggestion::commonWord(const std::vector<std::string>& names) {
  std::map<std::string, size_t> counts;
  for (const std::string& name : names) counts[firstWord(name)]++;
  const auto isLess = [](const auto& a, const auto& b) {
    return a.second != b.second ? a.second < b.second : Base::characters(a.first) > Base::characters(b.first);
  };
  const auto best = std::ranges::max_element(counts, isLess);
  return best == counts.end() ? "" : best->first;
}

}  // namespace PlimFill
