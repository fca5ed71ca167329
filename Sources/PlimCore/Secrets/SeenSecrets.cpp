#include "PlimCore/Secrets/SeenSecrets.h"

#include <algorithm>
#include <utility>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "PlimCore/Secrets/PasswordStrength.h"

namespace PlimCore {
namespace {

/// So many values keep their ids, also when they are held no more.
constexpr size_t mostIDs = 100'000;

/// Years and small numbers stand everywhere.
constexpr size_t shortestPersonal = 6;

/// So much of what agents wrote is kept, to know it again.
constexpr size_t mostWritten = 1 << 20;

/// A password that is told from ordinary words: it is looked for from then on.
bool isRemembered(const SeenSecrets::Seen& seen) {
  constexpr size_t shortest = 8;
  if (seen.sure != SecretSure::place) return true;
  return seen.why == SecretWhy::password && seen.value.size() >= shortest &&
         !std::ranges::all_of(seen.value, Base::ASCII::isLetter);
}

/// What finds the value and its parts, as a menu or a title shows them: the shortest ones that nobody can guess.
std::vector<KnownTexts::Entry> piecesOf(std::string_view value, uint64_t salt) {
  constexpr size_t fewest = 6, most = 200;
  std::vector<KnownTexts::Entry> pieces = {KnownTexts::piece(value, salt, false)};
  const auto isInLetter = [&](size_t at) { return at < value.size() && (value[at] & 0xC0) == 0x80; };
  for (size_t from = 0, to = 0; value.size() <= most; from++) {
    to = std::max(to, from + fewest);
    while (to <= value.size() && PasswordStrength::canBeGuessed(value.substr(from, to - from))) to++;
    if (to > value.size()) break;
    if (to - from == value.size() || isInLetter(from) || isInLetter(to)) continue;
    pieces.push_back(KnownTexts::piece(value.substr(from, to - from), salt, true));
  }
  return pieces;
}

}  // namespace

SeenSecrets::SeenSecrets(size_t kept) : kept_(kept), salt_(Base::randomNumber()) {}

SeenSecrets::~SeenSecrets() {
  for (auto& [id, seen] : seen_) Base::wipe(seen.value);
  for (auto& [id, given] : given_) Base::wipe(given.code);
  Base::wipe(written_);
}

KnownTexts::Entry SeenSecrets::entryOf(std::string_view value) const {
  return KnownTexts::entry(std::string(value) + std::string(KnownTexts::shortest, '\0'), salt_);  // short ones too
}

std::string SeenSecrets::idOf(std::string_view value, const std::string& place) {
  if (ids_.size() >= mostIDs) {  // a page may show any number of them
    std::erase_if(ids_, [&](const auto& each) HOLDING(monitor_) { return !seen_.contains(each.second); });
    valueOf_.clear();
    for (const auto& [key, id] : ids_) valueOf_.emplace(id, key.second);
  }
  const KnownTexts::Entry entry = entryOf(value);
  std::string& id = ids_[{place, entry}];
  while (id.empty()) {
    std::string fresh = Base::hex(Base::randomBytes(4));
    if (valueOf_.emplace(fresh, entry).second) id = std::move(fresh);
  }
  return id;
}

SecretRef SeenSecrets::remember(std::string_view value, const std::string& place, Seen seen) {
  Base::Monitor::Hold hold(monitor_);
  for (const auto& [id, given] : given_) {
    if (given.code == value && given.around == seen.around) return {SecretRef::Kind::given, id};
  }
  std::string id = idOf(value, place);
  const bool isNew = !seen_.contains(id);
  Seen& held = seen_[id];
  if (!isNew) {
    seen.why = std::max(seen.why, held.why);
    seen.sure = std::max(seen.sure, held.sure);
  }
  seen.canBeGuessed = isNew || held.value != seen.value ? PasswordStrength::canBeGuessed(value) : held.canBeGuessed;
  if (held.value != seen.value || held.sure != seen.sure) known_.clear();
  Base::wipe(held.value);
  held = std::move(seen);
  std::erase(order_, id);
  order_.push_back(id);
  while (order_.size() > kept_) {
    auto oldest = seen_.find(order_.front());
    Base::wipe(oldest->second.value);
    seen_.erase(oldest);
    order_.pop_front();
    known_.clear();
  }
  return {SecretRef::Kind::seen, std::move(id)};
}

/// Once another rule has found a value it is hidden at every level.
void SeenSecrets::note(std::string_view value, FoundBy by) {
  if (by == FoundBy::known || (by == FoundBy::rule && strict_.empty())) return;
  const KnownTexts::Entry entry = entryOf(value);
  const auto noted = strict_.find(entry);
  if (by == FoundBy::rule) {
    if (noted != strict_.end() && std::exchange(noted->second, false)) known_.clear();
  } else if (noted == strict_.end()) {
    if (strict_.size() >= mostIDs) strict_.clear();
    const bool isNew = std::ranges::none_of(seen_, [&](const auto& each) { return each.second.value == value; });
    strict_.emplace(entry, isNew);
  }
}

SecretRef SeenSecrets::reference(std::string_view value, SecretWhy why, const TextSource& from, const Where& where,
                                 SecretSure sure, FoundBy by) {
  {
    Base::Monitor::Hold hold(monitor_);
    note(value, by);
  }
  return remember(value, where.place, {std::string(value), {}, why, from, sure, where.around});
}

SecretRef SeenSecrets::vaultReference(std::string_view value, std::vector<std::string> keptAs, const TextSource& from,
                                      const Where& where) {
  return remember(value, where.place, {{}, std::move(keptAs), SecretWhy::vault, from, SecretSure::kept, where.around});
}

SecretRef SeenSecrets::alike(const TextSource& from, const Where& where) {
  return remember({}, where.place, {{}, {}, SecretWhy::vault, from, SecretSure::place, where.around});
}

void SeenSecrets::remember(Put put) {
  Base::Monitor::Hold hold(monitor_);
  if (std::ranges::find(put_, put) != put_.end()) return;
  put_.push_back(std::move(put));
  if (put_.size() > kept_) put_.pop_front();
  known_.clear();
}

void SeenSecrets::put(std::string_view value, const std::string& around, bool shows) {
  if (PasswordStrength::canBeGuessed(value)) {
    if (around.empty() || !shows) return;
    for (std::string_view word : Base::words(value)) {
      if (word.size() >= KnownTexts::shortest) remember({{}, around, WordForm::of(word)});
    }
    return;
  }
  remember({piecesOf(value, salt_), "", WordForm::of(value)});
}

void SeenSecrets::pasted(const std::string& around) {
  if (around.empty()) return;
  std::vector<Put> puts;
  {
    Base::Monitor::Hold hold(monitor_);
    std::ranges::copy_if(put_, std::back_inserter(puts), [](const Put& each) {
      return each.around == clipboard || (each.pieces.empty() && !each.around.empty());
    });
  }
  for (Put& put : puts) {
    put.around = around;
    remember(std::move(put));
  }
}

void SeenSecrets::putPersonal(std::string_view text, const std::string& around) {
  const bool isNoWord = std::ranges::any_of(text, [](char c) { return c == '@' || Base::ASCII::isDigit(c); });
  if (text.size() < shortestPersonal || !isNoWord || around.empty()) return;
  remember({{KnownTexts::entry(text, salt_)}, around, WordForm::of(text)});
}

bool SeenSecrets::isFor(const SecretRef& ref, std::string_view value) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = valueOf_.find(ref.text);
  return ref.kind == SecretRef::Kind::seen && found != valueOf_.end() && found->second == entryOf(value);
}

std::optional<SeenSecrets::Seen> SeenSecrets::find(const SecretRef& ref) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = seen_.find(ref.text);
  if (ref.kind != SecretRef::Kind::seen || found == seen_.end()) return std::nullopt;
  return found->second;
}

SecretRef SeenSecrets::give(std::string code, SignInPlace at, std::string around) {
  Base::Monitor::Hold hold(monitor_);
  std::string id = std::to_string(++givenCount_);
  given_.emplace(id, Given{std::move(code), std::move(at), std::move(around)});
  known_.clear();
  return {SecretRef::Kind::given, std::move(id)};
}

void SeenSecrets::drop(const SecretRef& given) {
  Given dropped;
  {
    Base::Monitor::Hold hold(monitor_);
    auto found = given_.find(given.text);
    if (given.kind != SecretRef::Kind::given || found == given_.end()) return;
    dropped = std::move(found->second);
    given_.erase(found);
    known_.clear();
  }
  PasswordStrength::canBeGuessed(dropped.code) ? putPersonal(dropped.code, dropped.around)
                                               : put(dropped.code, dropped.around);
  Base::wipe(dropped.code);
}

std::optional<SeenSecrets::Given> SeenSecrets::given(const SecretRef& ref) const {
  Base::Monitor::Hold hold(monitor_);
  auto found = given_.find(ref.text);
  if (ref.kind != SecretRef::Kind::given || found == given_.end()) return std::nullopt;
  return found->second;
}

SeenSecrets::Known SeenSecrets::known(const std::string& around, bool isStrict) const {
  Base::Monitor::Hold hold(monitor_);
  if (auto found = known_.find({around, isStrict}); found != known_.end()) return found->second;
  constexpr size_t mostPlaces = 100;
  if (known_.size() >= mostPlaces) known_.clear();
  return known_[{around, isStrict}] = listed(around, isStrict);
}

SeenSecrets::Known SeenSecrets::listed(const std::string& around, bool isStrict) const {
  std::vector<KnownTexts::Entry> everywhere, here;
  std::vector<WordForm> forms, alike;
  auto addHere = [&](const std::vector<KnownTexts::Entry>& entries, const WordForm& form) {
    here.insert(here.end(), entries.begin(), entries.end());
    forms.push_back(form);
  };
  for (const auto& [id, seen] : seen_) {
    if (seen.value.empty() || !isRemembered(seen)) continue;
    if (!isStrict && !strict_.empty()) {
      const auto noted = strict_.find(entryOf(seen.value));
      if (noted != strict_.end() && noted->second) continue;
    }
    if (seen.canBeGuessed && !around.empty() && seen.around == around) {
      addHere({KnownTexts::entry(seen.value, salt_)}, WordForm::of(seen.value));
    }
    if (seen.canBeGuessed) continue;
    for (const std::string& part : KnownTexts::parts(seen.value)) everywhere.push_back(KnownTexts::entry(part, salt_));
  }
  for (const Put& put : put_) {
    if (put.around.empty()) everywhere.insert(everywhere.end(), put.pieces.begin(), put.pieces.end());
    if (put.around.empty() || put.around != around) continue;
    put.pieces.empty() ? alike.push_back(put.form) : addHere(put.pieces, put.form);
  }
  for (const auto& [id, given] : given_) {
    if (!around.empty() && given.around == around) {
      addHere({KnownTexts::entry(given.code, salt_)}, WordForm::of(given.code));
    }
  }
  return {std::make_shared<const KnownTexts>(everywhere, salt_), std::make_shared<const KnownTexts>(here, salt_),
          std::make_shared<const std::vector<WordForm>>(std::move(forms)),
          std::make_shared<const std::vector<WordForm>>(std::move(alike))};
}

void SeenSecrets::wrote(std::string_view text) {
  Base::Monitor::Hold hold(monitor_);
  written_ += text;
  written_ += '\n';
  if (written_.size() > mostWritten) written_.erase(0, written_.size() - mostWritten / 2);
}

bool SeenSecrets::isWritten(std::string_view value) const {
  Base::Monitor::Hold hold(monitor_);
  return written_.find(value) != std::string::npos;
}

}  // namespace PlimCore
