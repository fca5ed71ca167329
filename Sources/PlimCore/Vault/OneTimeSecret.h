#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// The seed of one-time codes by the time (RFC 6238), as a site shows it when its two-step sign-in is turned on.
class OneTimeSecret {
 public:
  enum class Algorithm { sha1, sha256, sha512 };
  using HMAC = std::function<std::string(Algorithm, std::string_view key, std::string_view message)>;

  /// Missing for an empty key, other than 6 to 8 digits, or a period of less than a second.
  static std::optional<OneTimeSecret> of(std::string key, Algorithm algorithm, int64_t digits, int64_t period);
  /// From an "otpauth:" address, or the letters and digits that stand under the site's picture.
  static std::optional<OneTimeSecret> of(std::string_view address);

  std::string address(const std::string& account, const std::string& issuer) const;
  /// The code at that time in seconds since 1970.
  std::string code(double at, const HMAC& hmac) const;
  /// The whole seconds for which that code is still good.
  int64_t left(double at) const;

  const std::string& key() const { return key_; }
  Algorithm algorithm() const { return algorithm_; }
  int64_t digits() const { return digits_; }
  int64_t period() const { return period_; }
  bool operator==(const OneTimeSecret&) const = default;

 private:
  OneTimeSecret() = default;

  std::string key_;
  Algorithm algorithm_ = Algorithm::sha1;
  int64_t digits_ = 6;
  int64_t period_ = 30;
};
constexpr auto textsOf(OneTimeSecret::Algorithm) {
  using enum OneTimeSecret::Algorithm;
  return Base::texts<OneTimeSecret::Algorithm>({{sha1, "SHA1"}, {sha256, "SHA256"}, {sha512, "SHA512"}});
}

/// Codes of the moment, with the machine's clock and cryptography.
struct OneTimeCodes {
  OneTimeSecret::HMAC hmac;
  std::function<double()> now;  ///< seconds since 1970

  std::string code(const OneTimeSecret& secret) const { return secret.code(now(), hmac); }
};

/// Bytes in letters and digits (RFC 4648).
namespace Base32 {

std::string encode(std::string_view bytes);  ///< without padding
/// In capitals or not, with spaces, dashes, tabs or padding anywhere; missing for other characters and for no bytes.
std::optional<std::string> decode(std::string_view text);

}  // namespace Base32

}  // namespace PlimCore
