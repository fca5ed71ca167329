#include "PlimCore/Secrets/SeenSecrets.h"

#include <algorithm>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore {
namespace {

/// So many values keep their ids, also when they are held no more.
constexpr size_t mostIDs = 100'000;

/// Years and small numbers stand everywhere.
constexpr size_t shortestPersonal = 6;

/// A short text, or a word: hiding it wherever it stands would tell it to whoever guesses. Only its field hides it.
bool isCommon(std::string_view text) {
  const bool isOneWord = std::ranges::all_of(text, [](char c) { return Base::ASCII::isLetter(c); });
  return text.size() < shortestPersonal || (isOneWord && SecretWords::wordShare(text) >= 0.8);
}

}  // namespace

SeenSecrets::SeenSecrets(size_t kept) : kept_(kept), salt_(Base::randomNumber()) {}

SeenSecrets::~SeenSecrets() {
  for (auto& [id, seen] : seen_) Base::wipe(seen.value);
  for (auto& [id, given] : given_) Base::wipe(given.code);
}

KnownTexts::Entry SeenSecrets::entryOf(std::string_view value) const {
  return KnownTexts::entry(std::string(value) + std::string(KnownTexts::shortest, '\0'), salt_);  // short ones too
}

std::string SeenSecrets::idOf(std::string_view value) {
  if (ids_.size() >= mostIDs) {  // a page may show any number of them
    std::erase_if(ids_, [&](const auto& each) { return !seen_.contains(each.second); });
    used_ = {};
    for (const auto& [entry, id] : ids_) used_.insert(id);
  }
  std::string& id = ids_[entryOf(value)];
  while (id.empty()) {
    std::string fresh = Base::hex(Base::randomBytes(4));
    if (used_.insert(fresh).second) id = std::move(fresh);
  }
  return id;
}

SecretRef SeenSecrets::remember(std::string_view value, Seen seen) {
  std::lock_guard hold(mutex_);
  for (const auto& [id, given] : given_) {
    if (given.code == value) return {SecretRef::Kind::given, id};
  }
  std::string id = idOf(value);
  const bool isNew = !seen_.contains(id);
  Seen& held = seen_[id];
  if (!isNew) {
    seen.why = std::max(seen.why, held.why);
    seen.sure = std::max(seen.sure, held.sure);
  }
  if (held.value != seen.value || held.sure != seen.sure) known_.reset();
  Base::wipe(held.value);
  held = std::move(seen);
  std::erase(order_, id);
  order_.push_back(id);
  while (order_.size() > kept_) {
    auto oldest = seen_.find(order_.front());
    Base::wipe(oldest->second.value);
    seen_.erase(oldest);
    order_.pop_front();
    known_.reset();
  }
  return {SecretRef::Kind::seen, std::move(id)};
}

SecretRef SeenSecrets::reference(std::string_view value, SecretWhy why, const TextSource& from, SecretSure sure) {
  return remember(value, {std::string(value), {}, why, from, sure});
}

SecretRef SeenSecrets::vaultReference(std::string_view value, std::vector<std::string> keptAs, const TextSource& from) {
  return remember(value, {{}, std::move(keptAs), SecretWhy::vault, from, SecretSure::kept});
}

void SeenSecrets::put(std::string_view value) {
  std::vector<KnownTexts::Entry> pieces = KnownTexts::pieces(value, salt_);
  std::lock_guard hold(mutex_);
  if (pieces.empty() || std::ranges::find(put_, pieces) != put_.end()) return;
  put_.push_back(std::move(pieces));
  if (put_.size() > kept_) put_.pop_front();
  known_.reset();
}

void SeenSecrets::putPersonal(std::string_view text, SecretWhy why) {
  const bool isNoWord = std::ranges::any_of(text, [](char c) { return c == '@' || Base::ASCII::isDigit(c); });
  if (text.size() >= shortestPersonal && isNoWord) reference(text, why, TextSource::result);
}

bool SeenSecrets::isFor(const SecretRef& ref, std::string_view value) const {
  std::lock_guard hold(mutex_);
  auto found = ids_.find(entryOf(value));
  return ref.kind == SecretRef::Kind::seen && found != ids_.end() && found->second == ref.text;
}

std::optional<SeenSecrets::Seen> SeenSecrets::find(const SecretRef& ref) const {
  std::lock_guard hold(mutex_);
  auto found = seen_.find(ref.text);
  if (ref.kind != SecretRef::Kind::seen || found == seen_.end()) return std::nullopt;
  return found->second;
}

SecretRef SeenSecrets::give(std::string code, SignInPlace at) {
  std::lock_guard hold(mutex_);
  std::string id = std::to_string(++givenCount_);
  given_.emplace(id, Given{std::move(code), std::move(at)});
  known_.reset();
  return {SecretRef::Kind::given, std::move(id)};
}

void SeenSecrets::drop(const SecretRef& given) {
  std::string code;
  {
    std::lock_guard hold(mutex_);
    auto found = given_.find(given.text);
    if (given.kind != SecretRef::Kind::given || found == given_.end()) return;
    code = std::move(found->second.code);
    given_.erase(found);
    known_.reset();
  }
  if (!isCommon(code)) {
    reference(code, SecretWhy::password, TextSource::result);
    put(code);
  }
  Base::wipe(code);
}

std::optional<SeenSecrets::Given> SeenSecrets::given(const SecretRef& ref) const {
  std::lock_guard hold(mutex_);
  auto found = given_.find(ref.text);
  if (ref.kind != SecretRef::Kind::given || found == given_.end()) return std::nullopt;
  return found->second;
}

std::shared_ptr<const KnownTexts> SeenSecrets::known() const {
  std::lock_guard hold(mutex_);
  if (!known_) {
    std::vector<KnownTexts::Entry> entries;
    for (const auto& [id, seen] : seen_) {
      if (seen.sure == SecretSure::place) continue;
      for (const std::string& part : KnownTexts::parts(seen.value)) entries.push_back(KnownTexts::entry(part, salt_));
    }
    for (const auto& pieces : put_) entries.insert(entries.end(), pieces.begin(), pieces.end());
    for (const auto& [id, given] : given_) entries.push_back(KnownTexts::entry(given.code, salt_));
    known_ = std::make_shared<const KnownTexts>(entries, salt_);
  }
  return known_;
}

}  // namespace PlimCore
