#include "PlimFill/Fill/FillList.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimFill/Fill/AutoFillList.h"
#include "PlimFill/Shelves/VaultSections.h"
#include "PlimFill/SignIn/SiteIcon.h"

namespace PlimFill {

using PlimCore::KeptSecret;

namespace {

bool isKeptFromAgents(const PlimCore::VaultItem& item) {
  return !item.kind.forAgents() || !lets(item.agents, PlimCore::AgentDoor::remote);
}

}  // namespace

BASE_FIELDS(FillEntry) {
  field("name", it.name);
  field("account", it.account);
  field("downgraded", it.downgraded);
  field("codes", it.codes);
  field("credential", it.credential);
  field("collection", it.collection);
  field("places", it.places);
  field("icon", it.icon);
  field("signs", it.signs);
  field("check", it.check);
  field("note", it.note);
  field("hidden", it.hidden, Base::mayBeMissing);
}

BASE_FIELDS(FillList) {
  field("passkeys", it.passkeys);
  field("fit", it.fit);
  field("rest", it.rest);
  field("page", it.page);
}

FillEntry FillEntry::of(const PlimCore::VaultItem& item, bool downgraded, bool check) {
  const std::optional<PlimCore::WebOrigin> icon = SiteIcon::origin(item);
  return {.name = item.name,
          .account = item.kind.login() ? item.kind.login()->account : "",
          .downgraded = downgraded,
          .codes = item.hasOneTime,
          .collection = item.collection(),
          .places = VaultShelf::places(item),
          .icon = icon ? std::optional(icon->text()) : std::nullopt,
          .signs = !item.signing().empty(),
          .check = check,
          .note = item.kind.isNote(),
          .hidden = isKeptFromAgents(item)};
}

FillEntry FillEntry::of(const KeptPasskey& passkey) {
  return {.name = passkey.name(),
          .account = passkey.passkey.user,
          .credential = passkey.passkey.credential,
          .places = {passkey.passkey.site},
          .hidden = isKeptFromAgents(passkey.kept.item)};
}

FillList FillList::of(const std::vector<KeptSecret>& items, const Asked& asked, const LoginMerge::Groups& twins,
                      const PlimCore::PublicSuffixes& suffixes) {
  const std::vector<PlimCore::WebOrigin> pages = AutoFillList::pages(asked.sites);
  const AutoFillList::Offer offer = AutoFillList::offer(pages, items, suffixes);
  const auto findings = VaultShelf::findings(items, twins);
  const auto isWanted = [&](const KeptSecret& kept) {
    return asked.codes ? kept.item.hasOneTime : kept.item.hasPassword;
  };
  const auto entry = [&](const KeptSecret& kept, bool downgraded) {
    return FillEntry::of(kept.item, downgraded, findings.contains(kept.name()));
  };
  FillList list;
  for (const VaultCandidate& each : offer.fit) {
    if (isWanted(each.kept)) list.fit.push_back(entry(each.kept, each.fit.downgraded));
  }
  // A password without an account, which may have been kept for the site too.
  for (const KeptSecret& each : items) {
    if (asked.codes || !each.item.kind.isValue()) continue;
    for (const PlimCore::WebOrigin& page : pages) {
      const auto fit = PlimCore::VaultMatch::fit(each.item, PlimCore::SignInPlace::page(page), suffixes);
      if (!fit) continue;
      list.fit.push_back(entry(each, fit->downgraded));
      break;
    }
  }
  for (const KeptSecret& each : offer.rest) {
    if (isWanted(each)) list.rest.push_back(entry(each, false));
  }
  if (asked.passkeySite) {
    for (const KeptPasskey& each : AutoFillList::passkeys(*asked.passkeySite, asked.allowed, items)) {
      list.passkeys.push_back(FillEntry::of(each));
    }
  }
  if (!pages.empty()) list.page = pages.front().text();
  return list;
}

FillList FillList::texts(const std::vector<KeptSecret>& items) {
  FillList list;
  for (const KeptSecret& each : items) {
    if (each.item.kind.isValue() || each.item.kind.isNote()) list.rest.push_back(FillEntry::of(each.item));
  }
  std::ranges::stable_sort(list.rest, Base::byName, &FillEntry::name);
  return list;
}

std::optional<std::string> FillList::host() const {
  const auto origin = page ? PlimCore::WebOrigin::of(*page) : std::nullopt;
  return origin ? std::optional(origin->host) : std::nullopt;
}

std::vector<FillEntry> FillList::matching(std::string_view query) const {
  const std::string_view sought = Base::trimmedBlanks(query);
  const auto holds = [&](const std::string& text) { return Base::containsLoosely(text, sought); };
  std::vector<FillEntry> found;
  for (const std::vector<FillEntry>* list : {&passkeys, &fit, &rest}) {
    std::ranges::copy_if(*list, std::back_inserter(found), [&](const FillEntry& each) {
      return sought.empty() || holds(each.name) || holds(each.account) || holds(each.collection.value_or("")) ||
             std::ranges::any_of(each.places, [&](const auto& place) { return VaultShelf::isFound(place, sought); });
    });
  }
  return found;
}

std::vector<FillList::Section> FillList::sections() const {
  std::vector<Section> sections;
  for (const FillEntry& each : rest) {
    auto found = std::ranges::find(sections, each.collection, &Section::collection);
    if (found == sections.end()) found = sections.insert(found, {each.collection, {}});
    found->rows.push_back(each);
  }
  for (Section& each : sections) std::ranges::stable_sort(each.rows, Base::byName, &FillEntry::name);
  std::ranges::stable_sort(sections, [](const Section& a, const Section& b) {
    if (!a.collection || !b.collection) return a.collection.has_value() && !b.collection;
    return Base::byName(*a.collection, *b.collection);
  });
  return sections;
}

}  // namespace PlimFill
