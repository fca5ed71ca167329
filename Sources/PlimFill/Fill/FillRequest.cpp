#include "PlimFill/Fill/FillRequest.h"

#include <algorithm>

namespace PlimFill {

using PlimWords::phrase;
using PlimWords::Phrase;
using PlimWords::phraseOf;
using PlimWords::whyOf;

namespace {

constexpr int64_t es256 = -7;  // the only kind of key that the vault makes

}  // namespace

BASE_FIELDS(FillWish::Password) { field("sites", it.sites); }
BASE_FIELDS(FillWish::Code) { field("sites", it.sites); }
BASE_FIELDS(FillWish::Record) {
  field("name", it.name);
  field("code", it.code);
}
BASE_FIELDS(FillWish::Passkey) {
  field("site", it.site);
  field("allowed", it.allowed);
  field("clientDataHash", it.clientDataHash);
  field("sites", it.sites);
  field("record", it.record);
}
BASE_FIELDS(FillWish::Register) {
  field("passkey", it.passkey);
  field("clientDataHash", it.clientDataHash);
  field("excluded", it.excluded);
  field("algorithms", it.algorithms);
}
BASE_CASES(FillWish, "password", "code", "record", "passkey", "register")

bool FillWish::wantsCode() const {
  const auto* record = std::get_if<Record>(&value);
  return std::holds_alternative<Code>(value) || (record && record->code);
}

FillReply FillRequest::call(const FillAsk& ask, const char* failure) const {
  Phrase why;
  try {
    FillReply reply = request_(ask);
    const auto* refused = std::get_if<FillReply::Refused>(&reply.value);
    if (!refused) return reply;
    why = phrase("%@", refused->why);
  } catch (const std::exception& error) {
    why = phrase("Mac의 plim에 닿지 못했어요. plim가 로그인할 때 켜기로 켜져 있는지 확인해 주세요 (%@)", whyOf(error));
  }
  throw Failed(failure ? phrase("%@: %@", phraseOf(failure), why) : why);
}

FillList FillRequest::list(const FillAsk::List& ask) const {
  FillReply reply = call({ask});
  if (auto* list = std::get_if<FillReply::List>(&reply.value)) return std::move(list->list);
  throw Failed(phrase("금고를 읽지 못했어요"));
}

FillEntry FillRequest::entry(const std::string& name) const {
  FillReply reply = call({FillAsk::Entry{name}});
  if (auto* entry = std::get_if<FillReply::Entry>(&reply.value); entry && entry->entry) return *entry->entry;
  throw Failed(phrase("금고에 %@이(가) 없어요. 지웠거나 이름이 바뀌었어요", name));
}

FillRequest::Start FillRequest::start() const {
  return std::visit([this](const auto& wish) { return startOf(wish); }, wish_.value);
}

FillRequest::Start FillRequest::startOf(const FillWish::Password& wish) const {
  return Offer{list({{.sites = wish.sites}})};
}

FillRequest::Start FillRequest::startOf(const FillWish::Code& wish) const {
  return Offer{list({{.sites = wish.sites, .codes = true}})};
}

FillRequest::Start FillRequest::startOf(const FillWish::Record& wish) const {
  const FillEntry chosen = entry(wish.name);
  return Offer{{.rest = {chosen}}, chosen};
}

FillRequest::Start FillRequest::startOf(const FillWish::Passkey& wish) const {
  if (!wish.record) return Offer{list({{.sites = wish.sites, .passkeySite = wish.site, .allowed = wish.allowed}})};
  FillEntry chosen = entry(*wish.record);
  if (!wish.allowed.empty()) chosen.credential = wish.allowed.front();
  return Offer{{.passkeys = {chosen}}, chosen};
}

FillRequest::Start FillRequest::startOf(const FillWish::Register& wish) const {
  if (std::ranges::find(wish.algorithms, es256) == wish.algorithms.end()) {
    throw Failed(phrase("이 사이트는 plim가 만드는 패스키(ES256)를 받지 않아요"));
  }
  if (!wish.excluded.empty() &&
      !list({{.passkeySite = wish.passkey.site, .allowed = wish.excluded}}).passkeys.empty()) {
    return Excluded{};
  }
  const FillReply reply = call({FillAsk::Home{wish.passkey}});
  const auto* home = std::get_if<FillReply::Entry>(&reply.value);
  if (!home) throw Failed(phrase("패스키를 저장할 곳을 읽지 못했어요"));
  return Saving{home->entry ? std::optional(home->entry->name) : std::nullopt};
}

template <class Wanted>
FillReply FillRequest::get(const FillAsk& ask, const char* failure) const {
  FillReply reply = call(ask, failure);
  if (!std::holds_alternative<Wanted>(reply.value)) throw Failed(phraseOf(failure));
  return reply;
}

FillReply FillRequest::take(const FillEntry& entry) const {
  const auto* passkey = std::get_if<FillWish::Passkey>(&wish_.value);
  // Passwords stand beside the passkeys of a site, but whoever asked for that login's signature gets nothing else.
  if (passkey && passkey->record && !entry.credential) {
    throw Failed(phrase("%@에서 이 패스키를 찾지 못했어요", entry.name));
  }
  if (passkey && entry.credential) {
    return get<FillReply::Assertion>({FillAsk::Assert{entry.name, *entry.credential, passkey->clientDataHash}},
                                     "패스키로 로그인하지 못했어요");
  }
  if (wish_.wantsCode()) return get<FillReply::Code>({FillAsk::Code{entry.name}}, "채우지 못했어요");
  return get<FillReply::Password>({FillAsk::Password{entry.name}}, "채우지 못했어요");
}

FillReply FillRequest::save() const {
  return get<FillReply::Registration>({FillAsk::Register{std::get<FillWish::Register>(wish_.value).passkey}},
                                      "패스키를 저장하지 못했어요");
}

}  // namespace PlimFill
