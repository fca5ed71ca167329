#include "PlimFill/Import/ImportPlan.h"

#include <algorithm>
#include <set>

#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Person/PersonInput.h"
#include "PlimCore/Settings/FillPolicy.h"
#include "PlimCore/Vault/OneTimeSecret.h"
#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultValue.h"
#include "PlimFill/Passkeys/PasskeyAuthenticator.h"
#include "PlimFill/Passkeys/PasskeyHome.h"
#include "PlimFill/SignIn/LoginMerge.h"

namespace PlimFill {
namespace {

using PlimCore::KeptSecret;
using PlimCore::TypedItem;
using PlimCore::VaultItem;
using PlimCore::VaultKind;
using PlimCore::WebOrigin;

constexpr size_t longestBase = 60, longestNoted = 56;
constexpr const char* noName = "item";

/// What a login is known by: where, and whose.
std::string loginKey(const std::string& domain, const std::string& account) {
  return domain + '\0' + Base::lower(Base::trimmed(account));
}

/// A vault name from the site, else from the title.
std::string baseName(const ImportedEntry& entry, const std::optional<std::string>& domain) {
  std::string plain;
  for (const char32_t each : Base::codePoints(Base::lower(domain.value_or(entry.title)))) {
    const bool isPlain =
        (each >= U'a' && each <= U'z') || (each >= U'0' && each <= U'9') || each == U'_' || each == U'.';
    plain += isPlain ? static_cast<char>(each) : '-';
  }
  const std::string name = Base::joined(Base::split(plain, '-'), "-");
  const bool isName = !name.empty() && name.front() != '_' && name.front() != '.';
  return isName ? name.substr(0, longestBase) : noName;
}

/// The name, or the name with a number behind it.
bool isNumbered(std::string_view name, std::string_view base) {
  if (!name.starts_with(base)) return false;
  name.remove_prefix(base.size());
  return name.empty() || (name.size() > 1 && name[0] == '-' &&
                          std::ranges::all_of(name.substr(1), [](char c) { return c >= '0' && c <= '9'; }));
}

class Planning {
 public:
  Planning(const std::vector<KeptSecret>& kept, const std::map<std::string, std::string>& values,
           const PlimCore::FillPolicy& policy, const PlimCore::PublicSuffixes& suffixes)
      : kept_(kept), values_(values), policy_(policy), suffixes_(suffixes) {
    for (const KeptSecret& each : kept) {
      taken_.insert(each.name());
      items_.push_back(each.item);
      const VaultKind::Login* login = each.item.kind.login();
      for (const PlimCore::VaultPlace& place : each.item.places) {
        if (!login || !place.site()) continue;
        auto& its = logins_[loginKey(suffixes.registrable(place.site()->origin.host), login->account)];
        if (its.empty() || its.back().kept != &each) its.push_back(knownOf(each));
      }
    }
  }

  void add(const ImportedEntry& entry) {
    ImportPlan::Row row{.id = int(rows.size()), .entry = entry};
    const std::optional<std::string> domain = takeSites(row);
    if (!Base::trimmed(entry.oneTime).empty() && !PlimCore::OneTimeSecret::of(Base::trimmed(entry.oneTime))) {
      row.code = ImportPlan::Row::Code::unreadable;
      row.entry.oneTime.clear();
    }
    const bool isNote = entry.password.empty() && entry.oneTime.empty();
    row.kind = isNote ? VaultKind::note() : entry.account.empty() ? VaultKind{} : VaultKind::login(entry.account);
    if (isNote) {
      row.places.clear();
      row.entry.note = titled(entry);
    }

    const std::string key = loginKey(domain.value_or(""), entry.account);
    const bool isLogin = row.kind.login() && domain;
    const Known own = isLogin ? knownOf(row) : Known();
    Known* known = isLogin ? closest(logins_[key], own) : nullptr;
    if (known && !known->kept) return addRepeated(std::move(row), *known);
    const KeptSecret* same = known     ? known->kept
                             : isLogin ? nullptr
                                       : keptUnder(baseName(entry, domain), row.kind, row.secret());
    if (same) {
      row.name = same->name();
      const bool isSame = entry.password.empty() || isNote || keptValue(row.name).main == entry.password;
      row.fate = isSame ? ImportPlan::Fate(ImportPlan::Kept{row.name}) : ImportPlan::Differs{row.name};
      compareCode(row, keptValue(row.name));
    } else {
      row.name =
          free(isLogin && isLikeAnother(entry, logins_[key]) ? titledName(entry, *domain) : baseName(entry, domain));
      const auto checked = row.typed().checked(policy_);
      const auto* refusal = std::get_if<TypedItem::Refusal>(&checked);
      row.fate = refusal ? ImportPlan::Fate(ImportPlan::Refused{*refusal}) : ImportPlan::New{};
      row.take = !refusal;
    }
    if (isLogin) {
      logins_[key].push_back(own);
      logins_[key].back().isNew = std::holds_alternative<ImportPlan::New>(row.fate);
    }
    const std::string name = row.name;
    rows.push_back(std::move(row));
    if (!isNote) addNote(entry, name);
  }

  void add(const ImportedPasskey& imported) {
    const PlimCore::Passkey& passkey = imported.passkey;
    if (!seen_.insert(passkey.site + '\0' + passkey.credential.bytes).second) return;
    ImportPlan::PasskeyRow row{.id = int(rows.size() + passkeys.size()), .imported = imported};
    for (const KeptSecret& each : kept_) {
      const std::vector<PlimCore::Passkey> its = each.item.signing();
      if (std::ranges::find(its, passkey.credential, &PlimCore::Passkey::credential) == its.end()) continue;
      row.held = each.name();
      break;
    }
    const std::string key = loginKey(suffixes_.registrable(passkey.site), passkey.user);
    const auto named = named_.find(key);
    const std::optional<std::string> home = row.held ? row.held : homeOf(passkey, key);
    row.name = home                    ? *home
               : named != named_.end() ? named->second
                                       : PasskeyAuthenticator::itemName(passkey.site, taken_);
    taken_.insert(row.name);
    named_[key] = row.name;
    row.take = !row.held;
    passkeys.push_back(std::move(row));
  }

  std::vector<ImportPlan::Row> rows;
  std::vector<ImportPlan::PasskeyRow> passkeys;

 private:
  /// The sites of the entry as places; the registrable domain of the first.
  std::optional<std::string> takeSites(ImportPlan::Row& row) const {
    std::vector<WebOrigin> accepted;
    for (const std::string& site : row.entry.sites) {
      const std::optional<WebOrigin> origin = WebOrigin::of(site);
      const bool isMore = origin && std::ranges::find(accepted, *origin) == accepted.end() &&
                          accepted.size() < size_t(policy_.vaultPlacesMax);
      if (!isMore) {
        row.dropped.push_back(site);
        continue;
      }
      accepted.push_back(*origin);
      row.places.push_back(TypedItem::Site{origin->text()});
    }
    return accepted.empty() ? std::nullopt : std::optional(suffixes_.registrable(accepted.front().host));
  }

  /// A login that rows are compared with: a kept one, or an earlier row.
  struct Known {
    std::set<std::string> hosts = {};
    PlimCore::VaultValue value = {};
    const KeptSecret* kept = nullptr;
    size_t row = 0;      ///< where it is no kept one
    bool isNew = false;  ///< of a row: it becomes a login of its own

    enum class Fit {
      none,
      elsewhere,      ///< on other hosts, and it has all secrets of the row
      otherPassword,  ///< on the row's host
      whole           ///< the same, but perhaps for a 2FA secret
    };
    /// How far a row with the same account at the same site is this login. Other hosts of a site may be services of
    /// their own, whose secrets do not go together.
    Fit fit(const Known& its) const {
      const bool isSame = its.value.main.empty() || its.value.main == value.main;
      const bool isThere =
          std::ranges::any_of(its.hosts, [&](const std::string& host) { return hosts.contains(host); });
      if (isThere && isSame) return Fit::whole;
      if (isThere && kept) return Fit::otherPassword;
      const bool hasCodes = !its.value.oneTime || (value.oneTime && !value.hasOtherCodes(its.value));
      return isSame && hasCodes && (kept || isNew) ? Fit::elsewhere : Fit::none;
    }
  };

  Known knownOf(const KeptSecret& kept) const {
    Known known{.value = keptValue(kept.name()), .kept = &kept};
    for (const PlimCore::VaultPlace& place : kept.item.places) {
      if (place.site()) known.hosts.emplace(LoginMerge::hostOf(place.site()->origin));
    }
    return known;
  }
  static std::optional<std::string> seedOf(const ImportPlan::Row& row) {
    return Base::unlessEmpty(std::string(Base::trimmed(row.entry.oneTime)));
  }
  static Known knownOf(const ImportPlan::Row& row) {
    Known known{.value = {.main = row.entry.password, .oneTime = seedOf(row)}, .row = size_t(row.id)};
    for (const TypedItem::Place& place : row.places) {
      known.hosts.emplace(LoginMerge::hostOf(*WebOrigin::of(std::get<TypedItem::Site>(place).address)));
    }
    return known;
  }

  /// The login that a row is about; among those that fit as well an earlier row.
  static Known* closest(std::vector<Known>& logins, const Known& row) {
    Known* best = nullptr;
    auto most = Known::Fit::none;
    for (Known& each : logins) {
      const auto fit = each.fit(row);
      if (fit == Known::Fit::none || fit < most || (fit == most && (each.kept || !best->kept))) continue;
      best = &each;
      most = fit;
    }
    return best;
  }

  /// A kept item of its name, which may have a number behind it, with the same value.
  const KeptSecret* keptUnder(const std::string& base, const VaultKind& kind, const std::string& value) const {
    for (const KeptSecret& each : kept_) {
      if (each.item.kind == kind && isNumbered(each.name(), base) && keptValue(each.name()).main == value) return &each;
    }
    return nullptr;
  }

  PlimCore::VaultValue keptValue(const std::string& name) const {
    const auto stored = values_.find(name);
    return stored == values_.end() ? PlimCore::VaultValue() : PlimCore::VaultValue::of(stored->second);
  }

  /// Of two codes for one login the first stays.
  static void compareCode(ImportPlan::Row& row, const PlimCore::VaultValue& first) {
    if (first.hasOtherCodes({.main = "", .oneTime = seedOf(row)})) row.code = ImportPlan::Row::Code::another;
  }

  /// A note's text, below its title where the item's name cannot say that.
  static std::string titled(const ImportedEntry& entry) {
    const bool isName = Base::replaced(Base::lower(entry.title), " ", "-") == baseName(entry, std::nullopt);
    return entry.title.empty() || isName ? entry.note : entry.title + "\n\n" + entry.note;
  }

  void addRepeated(ImportPlan::Row row, Known& of) {
    ImportPlan::Row& first = rows[of.row];
    for (const TypedItem::Place& place : row.places) {
      const bool isNew = std::ranges::find(first.places, place) == first.places.end();
      if (isNew && first.places.size() < size_t(policy_.vaultPlacesMax)) first.places.push_back(place);
    }
    compareCode(row, of.value);
    if (Base::trimmed(first.entry.oneTime).empty()) first.entry.oneTime = row.entry.oneTime;
    of.hosts.merge(knownOf(row).hosts);
    of.value.oneTime = seedOf(first);
    row.name = first.name;
    row.fate = ImportPlan::Repeated{first.id};
    row.take = false;
    const ImportedEntry entry = row.entry;
    const std::string name = row.name;
    rows.push_back(std::move(row));
    addNote(entry, name);
  }

  /// Whether its name would differ by a number alone from that of a login with another title.
  bool isLikeAnother(const ImportedEntry& entry, const std::vector<Known>& logins) const {
    return std::ranges::any_of(
        logins, [&](const Known& each) { return each.kept || rows[each.row].entry.title != entry.title; });
  }

  static std::string titledName(const ImportedEntry& entry, const std::string& domain) {
    const std::string name = baseName(entry, domain), title = baseName(entry, std::nullopt);
    return name.find(title) == std::string::npos && title != noName ? (name + "-" + title).substr(0, longestBase)
                                                                    : name;
  }

  /// A login's note gets an item of its own.
  void addNote(const ImportedEntry& entry, const std::string& login) {
    if (entry.note.empty() || !notes_.insert(login + '\0' + entry.note).second) return;
    const std::string base = login.substr(0, longestNoted) + "-note";
    const KeptSecret* same = keptUnder(base, VaultKind::note(), entry.note);
    rows.push_back({.id = int(rows.size()),
                    .entry = {.title = entry.title, .note = entry.note, .line = entry.line},
                    .name = same ? same->name() : free(base),
                    .kind = VaultKind::note(),
                    .fate = same ? ImportPlan::Fate(ImportPlan::Kept{same->name()}) : ImportPlan::New{}});
  }

  /// The login that the passkey goes with: a kept one, or one that comes with it.
  std::optional<std::string> homeOf(const PlimCore::Passkey& passkey, const std::string& key) {
    if (const VaultItem* home = PasskeyHome::login(passkey, items_, false, suffixes_)) return home->name;
    if (coming_.empty()) listComing();
    const auto found = coming_.find(key);
    return found == coming_.end() ? std::nullopt : std::optional(found->second);
  }

  void listComing() {
    for (const ImportPlan::Row& row : rows) {
      if (!std::holds_alternative<ImportPlan::New>(row.fate) || !row.kind.login()) continue;
      for (const TypedItem::Place& place : row.places) {
        const auto origin = WebOrigin::of(std::get<TypedItem::Site>(place).address);
        if (!origin) continue;
        coming_.emplace(loginKey(suffixes_.registrable(origin->host), row.kind.login()->account), row.name);
      }
    }
  }

  std::string free(const std::string& wanted) {
    return *taken_.insert(PlimCore::PersonInputs::free(wanted, taken_)).first;
  }

  const std::vector<KeptSecret>& kept_;
  const std::map<std::string, std::string>& values_;
  const PlimCore::FillPolicy& policy_;
  const PlimCore::PublicSuffixes& suffixes_;
  PasskeyHome::Items items_;                          // the kept ones
  std::map<std::string, std::vector<Known>> logins_;  // by site and account, the kept ones first
  std::map<std::string, std::string> coming_;         // new logins by the same
  std::set<std::string> taken_;                       // names of items
  std::set<std::string> notes_;                       // of logins, by the login's name
  std::set<std::string> seen_;                        // passkeys
  std::map<std::string, std::string> named_;          // items of passkeys by site and account
};

}  // namespace

TypedItem ImportPlan::Row::typed() const {
  return {
      .name = name, .kind = kind, .places = places, .secret = secret(), .oneTime = Base::unlessEmpty(entry.oneTime)};
}

ImportPlan ImportPlan::of(const ImportRead& read, const std::vector<KeptSecret>& kept,
                          const std::map<std::string, std::string>& values, const PlimCore::FillPolicy& policy,
                          const PlimCore::PublicSuffixes& suffixes) {
  Planning planning(kept, values, policy, suffixes);
  for (const ImportedEntry& each : read.entries) planning.add(each);
  for (const ImportedPasskey& each : read.passkeys) planning.add(each);
  return {.rows = std::move(planning.rows),
          .skipped = read.skipped,
          .room = std::max<int64_t>(policy.vaultItemsMax - int64_t(kept.size()), 0),
          .passkeys = std::move(planning.passkeys),
          .source = read.source,
          .columns = read.columns};
}

ImportPlan ImportPlan::of(const ImportRead& read, PlimCore::SecretStore& store, const PlimCore::FillPolicy& policy) {
  const std::vector<KeptSecret> items = store.items();
  return of(read, items, store.allValues(), policy, PlimCore::PublicSuffixes::standard());
}

}  // namespace PlimFill
