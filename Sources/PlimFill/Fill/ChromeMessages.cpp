#include "PlimFill/Fill/ChromeMessages.h"

#include <algorithm>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/UnlessEmpty.h"

namespace PlimFill {

BASE_FIELDS(ChromeAsk) {
  field("kind", it.kind);
  field("origin", it.origin);
  field("rpId", it.rpId);
  field("challenge", it.challenge);
  field("allow", it.allow);
  field("chosen", it.chosen);
  field("lists", it.lists);
}

BASE_FIELDS(ChromeFill) {
  field("fill", it.fill);
  field("origin", it.origin);
  field("name", it.name);
}

BASE_FIELDS(ChromeEntry) {
  field("name", it.name);
  field("account", it.account);
  field("codes", it.codes);
  field("credential", it.credential);
  field("hidden", it.hidden);
}

BASE_FIELDS(ChromeAnswer) {
  field("none", it.none);
  field("away", it.away);
  field("refused", it.refused);
  field("credential", it.credential);
  field("authenticatorData", it.authenticatorData);
  field("signature", it.signature);
  field("userHandle", it.userHandle);
  field("clientData", it.clientData);
  field("account", it.account);
  field("password", it.password);
  field("code", it.code);
  field("logins", it.logins);
  field("choose", it.choose);
}

std::optional<FillAsk> ChromeFill::listAsk() const {
  const std::optional<PlimCore::WebOrigin> page = WebPasskeySign{.origin = origin}.webOrigin();
  if (!page) return std::nullopt;
  return FillAsk{FillAsk::List{{.sites = {page->text()}, .codes = fill == What::codes || fill == What::code}}};
}

std::optional<FillAsk> ChromeFill::secretAsk(const FillList& list) const {
  const auto isIt = [&](const FillEntry& each) { return each.name == name && !each.downgraded; };
  if (std::ranges::none_of(list.fit, isIt)) return std::nullopt;
  if (fill == What::code) return FillAsk{FillAsk::Code{*name}};
  return isList() ? std::nullopt : std::optional(FillAsk{FillAsk::Password{*name}});
}

ChromeAnswer ChromeFill::answerOf(const FillReply& reply) const {
  ChromeAnswer answer = ChromeAnswer::of(reply);
  if (fill == What::account) answer.password.reset();
  return answer;
}

std::optional<FillAsk> ChromeAsk::listAsk() const {
  const std::optional<PlimCore::WebOrigin> page = WebPasskeySign{.origin = origin}.webOrigin();
  const std::string site = Base::lower(rpId);
  if (kind != "get" || !page || !Base::fromBase64URL(challenge) || site.empty()) return std::nullopt;
  if (!PlimCore::Passkey{.site = site}.fits(*page)) return std::nullopt;
  FillList::Asked asked{.sites = {origin}, .passkeySite = site};
  for (const std::string& each : allow) {
    const std::optional<std::string> id = Base::fromBase64URL(each);
    if (!id) return std::nullopt;
    asked.allowed.push_back({*id});
  }
  return FillAsk{FillAsk::List{std::move(asked)}};
}

std::optional<FillAsk> ChromeAsk::signAsk(const FillList& list) const {
  const std::optional<std::string> bytes = Base::fromBase64URL(challenge);
  for (const FillEntry& each : list.passkeys) {
    if (!each.credential || (chosen && Base::base64URL(each.credential->bytes) != *chosen)) continue;
    if (!bytes) break;
    return FillAsk{FillAsk::Web{{each.name, *each.credential, origin, {*bytes}, Base::unlessEmpty(each.account)}}};
  }
  return std::nullopt;
}

ChromeAnswer ChromeAnswer::of(const FillReply& reply) {
  if (const auto* refused = std::get_if<FillReply::Refused>(&reply.value)) return {.refused = refused->why};
  if (const auto* login = std::get_if<FillReply::Password>(&reply.value)) {
    return {.account = login->account, .password = login->password};
  }
  if (const auto* code = std::get_if<FillReply::Code>(&reply.value)) return {.code = code->code};
  const auto* signed_ = std::get_if<FillReply::Assertion>(&reply.value);
  if (!signed_ || !signed_->assertion.clientData) return {.refused = "the vault answered something else"};
  const FillAssertion& its = signed_->assertion;
  const auto text = [](const Base::Data& data) { return Base::base64URL(data.bytes); };
  return {.credential = text(its.credential),
          .authenticatorData = text(its.authenticatorData),
          .signature = text(its.signature),
          .userHandle = text(its.userHandle),
          .clientData = text(*its.clientData)};
}

ChromeAnswer ChromeAnswer::loginsOf(const FillList& list) {
  std::vector<ChromeEntry> entries;
  for (const FillEntry& each : list.fit) {
    if (!each.downgraded) entries.push_back({each.name, each.account, each.codes, {}, each.hidden});
  }
  return {.logins = std::move(entries)};
}

ChromeAnswer ChromeAnswer::passkeysOf(const FillList& list) {
  std::vector<ChromeEntry> entries;
  for (const FillEntry& each : list.passkeys) {
    if (each.credential)
      entries.push_back({each.name, each.account, {}, Base::base64URL(each.credential->bytes), each.hidden});
  }
  return {.choose = std::move(entries)};
}

std::optional<int64_t> NativeMessage::length(std::string_view bytes) {
  if (bytes.size() < 4) return std::nullopt;
  int64_t length = 0;
  for (int i = 3; i >= 0; i--) length = length << 8 | static_cast<unsigned char>(bytes[size_t(i)]);
  return length;
}

std::string NativeMessage::frame(std::string_view message) {
  std::string frame;
  for (size_t left = message.size(), i = 0; i < 4; i++, left >>= 8) frame += static_cast<char>(left);
  return frame.append(message);
}

std::string NativeMessage::handsLine(std::string_view message) {
  try {
    const Base::JSON json = Base::JSON::parse(message);
    if (json["plimTab"] || json["plimDo"]) return std::string(message);
  } catch (const Base::JSONError&) {
  }
  return std::string(R"({"plimPointer":)").append(message) + "}";
}

}  // namespace PlimFill
