#include "PlimCore/Vault/TypedItem.h"

#include <algorithm>

#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Settings/CorePolicy.h"
#include "PlimCore/Vault/OneTimeSecret.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultValue.h"

namespace PlimCore {
namespace {

using Refusal = TypedItem::Refusal;

/// The seed of one-time codes; empty when none was typed.
std::string_view seedOf(const TypedItem& typed) {
  return typed.oneTime ? Base::trimmed(*typed.oneTime) : std::string_view();
}

std::optional<VaultPlace> read(const TypedItem::Place& typed) {
  if (const auto* app = std::get_if<TypedItem::App>(&typed)) {
    return VaultPlace::isBundleID(app->bundleID) ? std::optional(VaultPlace::app(app->bundleID)) : std::nullopt;
  }
  const auto& site = std::get<TypedItem::Site>(typed);
  std::optional<WebOrigin> origin = WebOrigin::of(site.address);
  if (!origin) return std::nullopt;
  return VaultPlace::site(std::move(*origin), site.thisHostOnly ? VaultSite::Match::host : VaultSite::Match::site);
}

Refusal unread(const TypedItem::Place& typed) {
  if (const auto* app = std::get_if<TypedItem::App>(&typed)) return {Refusal::Kind::badApp, app->bundleID};
  return {Refusal::Kind::badSite, std::get<TypedItem::Site>(typed).address};
}

/// What stays of an item that another takes the place of.
void carryOver(const VaultItem& kept, VaultItem& item) {
  item.agents = kept.agents;
  item.hold = kept.hold;
  item.formerNames = kept.formerNames;
  item.refused = kept.refused;
  item.collections = kept.collections;
  if (!kept.kind.login() || !item.kind.login()) return;
  item.passkeys = kept.passkeys;
  item.hasPassword = kept.hasPassword;
}

/// Whether all that was typed is kept so already, as when a device sends it again because it missed the answer.
bool holds(SecretStore& store, const VaultItem& kept, const VaultItem& item, const TypedItem& typed) {
  if (kept.kind != item.kind || kept.places != item.places) return false;
  const VaultValue value = VaultValue::of(store.value(kept.name).value_or(""));
  return value.main == typed.secret && value.oneTime.value_or("") == seedOf(typed);
}

}  // namespace

PlimWords::Phrase TypedItem::Refusal::phrase() const {
  const int64_t* number = std::get_if<int64_t>(&about);
  const std::string* typed = std::get_if<std::string>(&about);
  const int64_t limit = number ? *number : 0;
  const std::string text = typed ? *typed : std::string();
  using PlimWords::phrase;
  switch (kind) {
    case Kind::longValue:
      return phrase("값이 %@자보다 길어요", limit);
    case Kind::longAccount:
      return phrase("아이디가 %@자보다 길어요", limit);
    case Kind::manyPlaces:
      return phrase("쓰는 곳은 %@개까지예요", limit);
    case Kind::badSite:
      return phrase("'%@'은 사이트 주소로 읽을 수 없어요", text);
    case Kind::badApp:
      return phrase("'%@'은 앱의 번들 id가 아니에요", text);
    case Kind::taken:
      return phrase("'%@'은 이미 있어요. 덮어쓰려면 덮어쓰기를 골라 주세요", text);
    case Kind::missing:
      return phrase("'%@'이(가) 금고에 없어요", text);
    case Kind::noLogin:
      return phrase("'%@' 로그인이 금고에 없어요", text);
    case Kind::noValue:
      return phrase("'%@' 값이 금고에 없어요", text);
    case Kind::noNote:
      return phrase("'%@' 메모가 금고에 없어요", text);
    case Kind::badName:
      return phrase("이름은 영문 소문자·숫자·- _ . 로 %@자까지, 소문자나 숫자로 시작해요", SecretRef::maxName);
    case Kind::emptyValue:
      return phrase("값이 비어 있어요");
    case Kind::noAccount:
      return phrase("로그인에는 아이디가 있어야 해요");
    case Kind::oneTimeOffLogin:
      return phrase("2FA 비밀은 로그인에만 넣어요");
    case Kind::badOneTime:
      return phrase("2FA 비밀로 읽을 수 없어요. otpauth:// 주소나 사이트가 보여 준 영문·숫자 비밀을 넣어 주세요");
  }
  return {};
}

std::string TypedItem::Refusal::text() const {
  std::string text(Base::textOf(kind));
  if (auto* limit = std::get_if<int64_t>(&about)) text += "(" + std::to_string(*limit) + ")";
  if (auto* typed = std::get_if<std::string>(&about)) text += "(" + Base::JSON(*typed).encoded() + ")";
  return text;
}

std::variant<VaultItem, Refusal> TypedItem::checked(const CorePolicy& policy) const {
  const auto most = static_cast<size_t>(policy.vaultTypedValueMax);
  const bool staysSecret = mode == Mode::edit && !kind.isNote();
  if (!SecretRef::isName(name)) return Refusal{Refusal::Kind::badName, {}};
  if (secret.empty() && !staysSecret) return Refusal{Refusal::Kind::emptyValue, {}};
  if (Base::characters(secret) > most) return Refusal{Refusal::Kind::longValue, policy.vaultTypedValueMax};
  if (const std::string_view seed = seedOf(*this); !seed.empty()) {
    if (!kind.login()) return Refusal{Refusal::Kind::oneTimeOffLogin, {}};
    if (Base::characters(seed) > most || !OneTimeSecret::of(seed)) return Refusal{Refusal::Kind::badOneTime, {}};
  }
  VaultItem item;
  item.name = name;
  item.kind = kind;
  if (kind.isNote()) return item;
  if (const VaultKind::Login* login = kind.login()) {
    const std::string account(Base::trimmed(login->account));
    if (account.empty()) return Refusal{Refusal::Kind::noAccount, {}};
    if (Base::characters(account) > static_cast<size_t>(policy.vaultAccountMax)) {
      return Refusal{Refusal::Kind::longAccount, policy.vaultAccountMax};
    }
    item.kind = VaultKind::login(account);
  }
  if (places.size() > static_cast<size_t>(policy.vaultPlacesMax)) {
    return Refusal{Refusal::Kind::manyPlaces, policy.vaultPlacesMax};
  }
  for (const Place& typed : places) {
    std::optional<VaultPlace> place = read(typed);
    if (!place) return unread(typed);
    if (std::ranges::find(item.places, *place) == item.places.end()) item.places.push_back(std::move(*place));
  }
  return item;
}

std::optional<Refusal> TypedItem::edits(const VaultKind* kept) const {
  if (kind.login()) {
    if (kept && (kept->login() || kept->isValue())) return std::nullopt;
    return Refusal{Refusal::Kind::noLogin, name};
  }
  if (kept && *kept == kind) return std::nullopt;
  return Refusal{kind.isNote() ? Refusal::Kind::noNote : Refusal::Kind::noValue, name};
}

std::optional<std::string> TypedItem::agentKeepRefusal(const std::string& name, const std::string& secret,
                                                       const CorePolicy& policy) {
  const auto checked = TypedItem{.name = name, .secret = secret, .mode = Mode::replace}.checked(policy);
  const Refusal* refusal = std::get_if<Refusal>(&checked);
  return refusal ? std::optional(PlimWords::say(refusal->phrase(), PlimWords::Lang::en)) : std::nullopt;
}

std::optional<Refusal> keep(SecretStore& store, const TypedItem& typed, const CorePolicy& policy, double at) {
  return store.asOne([&](SecretStore& store) -> std::optional<Refusal> {
    auto checked = typed.checked(policy);
    if (auto* refusal = std::get_if<Refusal>(&checked)) return std::move(*refusal);
    VaultItem& item = std::get<VaultItem>(checked);
    const std::vector<KeptSecret> items = store.items();
    const KeptSecret* found = current(items, typed.name);
    const VaultItem* kept = found ? &found->item : nullptr;
    if (kept) carryOver(*kept, item);

    if (typed.mode == TypedItem::Mode::add && kept) {
      return holds(store, *kept, item, typed) ? std::nullopt : std::optional(Refusal{Refusal::Kind::taken, typed.name});
    }
    if (typed.mode == TypedItem::Mode::edit) {
      if (auto refusal = typed.edits(kept ? &kept->kind : nullptr)) return refusal;
      if (item.kind.isNote()) {
        store.keep(typed.secret, item);
        return std::nullopt;
      }
      const auto password = Base::unlessEmpty(typed.secret);
      const auto seed = typed.oneTime ? std::optional(std::string(seedOf(typed))) : std::nullopt;
      change(store, item, password, seed, policy, at);
      return std::nullopt;
    }

    item.refused.reset();  // that was the password before
    VaultValue value{.main = typed.secret};
    if (const std::string_view seed = seedOf(typed); !seed.empty()) value.oneTime = seed;
    if (!item.kind.isNote()) value.changed = at;
    if (kept && item.kind.login()) value.named = at;
    if (!item.passkeys.empty()) value.keys = VaultValue::of(store.value(item.name).value_or("")).keys;
    if (item.kind.login()) {
      item.hasOneTime = value.oneTime.has_value();
      item.hasPassword = !typed.secret.empty();
    }
    store.keep(value.stored(), item);
    return std::nullopt;
  });
}

}  // namespace PlimCore
