#include "PlimFill/Passkeys/WebPasskeySign.h"

#include "Base/Text/Coding.h"

namespace PlimFill {

BASE_FIELDS(WebPasskeySign) {
  field("name", it.name);
  field("credential", it.credential);
  field("origin", it.origin);
  field("challenge", it.challenge);
  field("user", it.user);
}

std::optional<PlimCore::WebOrigin> WebPasskeySign::webOrigin() const {
  // A bare host name would read as https.
  std::optional<PlimCore::WebOrigin> page =
      origin.find("://") == origin.npos ? std::nullopt : PlimCore::WebOrigin::of(origin);
  return page && page->scheme == PlimCore::WebOrigin::Scheme::https ? page : std::nullopt;
}

std::optional<std::string> WebPasskeySign::clientData() const {
  const std::optional<PlimCore::WebOrigin> page = webOrigin();
  if (!page) return std::nullopt;
  return R"({"type":"webauthn.get","challenge":")" + Base::base64URL(challenge.bytes) + R"(","origin":")" +
         page->text() + R"(","crossOrigin":false})";
}

}  // namespace PlimFill
