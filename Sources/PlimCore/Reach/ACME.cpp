#include "PlimCore/Reach/ACME.h"

#include <fmt/format.h>

#include "Base/JSON/JSON.h"
#include "Base/Text/Coding.h"

namespace PlimCore::ACME {
namespace {

std::string quoted(const std::string& text) { return Base::JSON(text).encoded(); }

std::string keyMember(const Signer& by) {
  if (const std::string* account = std::get_if<std::string>(&by)) return "\"kid\":" + quoted(*account);
  return "\"jwk\":" + std::get<Key>(by).jwk();
}

}  // namespace

std::optional<Key> Key::fromPoint(std::string_view point) {
  if (point.size() != 65 || point.front() != 4) return std::nullopt;
  return Key{std::string(point.substr(1, 32)), std::string(point.substr(33))};
}

std::string Key::jwk() const {
  return fmt::format(R"({{"crv":"P-256","kty":"EC","x":"{}","y":"{}"}})", Base::base64URL(x), Base::base64URL(y));
}

std::string Key::thumbprint(const Digest& sha256) const { return Base::base64URL(sha256(jwk())); }

std::string jws(const std::optional<std::string>& payload, const std::string& url, const std::string& nonce,
                const Signer& by, const std::function<std::string(std::string_view)>& sign) {
  const std::string head = Base::base64URL(
      fmt::format(R"({{"alg":"ES256",{},"nonce":{},"url":{}}})", keyMember(by), quoted(nonce), quoted(url)));
  const std::string body = Base::base64URL(payload.value_or(""));
  return fmt::format(R"({{"protected":"{}","payload":"{}","signature":"{}"}})", head, body,
                     Base::base64URL(sign(head + "." + body)));
}

std::string dnsValue(const std::string& token, const Key& key, const Digest& sha256) {
  return Base::base64URL(sha256(token + "." + key.thumbprint(sha256)));
}

}  // namespace PlimCore::ACME
