#include "PlimFill/Fill/ChromeMessages.h"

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
}

BASE_FIELDS(ChromeAnswer) {
  field("none", it.none);
  field("refused", it.refused);
  field("credential", it.credential);
  field("authenticatorData", it.authenticatorData);
  field("signature", it.signature);
  field("userHandle", it.userHandle);
  field("clientData", it.clientData);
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
    if (!each.credential) continue;
    if (!bytes) break;
    return FillAsk{FillAsk::Web{{each.name, *each.credential, origin, {*bytes}, Base::unlessEmpty(each.account)}}};
  }
  return std::nullopt;
}

ChromeAnswer ChromeAnswer::of(const FillReply& reply) {
  if (const auto* refused = std::get_if<FillReply::Refused>(&reply.value)) return {.refused = refused->why};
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
