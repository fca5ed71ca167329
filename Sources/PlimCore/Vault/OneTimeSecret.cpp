#include "PlimCore/Vault/OneTimeSecret.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"
#include "Base/UnlessEmpty.h"

namespace PlimCore {
namespace {

constexpr std::string_view letters32 = "ABCDEFGHIJKLMNOPQRSTUVWXYZ234567";
constexpr size_t shortestHMAC = 20;

/// The fields of an address by their names in lower case; of several the last.
std::map<std::string, std::string> queryFields(std::string_view query) {
  std::string plain;  // a "+" stands for itself here
  for (char each : query) plain += each == '+' ? "%2B" : std::string(1, each);
  std::map<std::string, std::string> fields;
  for (auto& [name, value] : Base::formFields(plain)) fields[Base::lower(name)] = std::move(value);
  return fields;
}

/// The whole seconds that have passed of a time's step.
int64_t passed(double at, int64_t period) {
  return static_cast<int64_t>(std::fmod(std::max(at, 0.0), static_cast<double>(period)));
}

}  // namespace

std::optional<OneTimeSecret> OneTimeSecret::of(std::string key, Algorithm algorithm, int64_t digits, int64_t period) {
  if (key.empty() || digits < 6 || digits > 8 || period < 1) return std::nullopt;
  OneTimeSecret secret;
  secret.key_ = std::move(key);
  secret.algorithm_ = algorithm;
  secret.digits_ = digits;
  secret.period_ = period;
  return secret;
}

std::optional<OneTimeSecret> OneTimeSecret::of(std::string_view address) {
  const std::string_view text = Base::trimmed(address);
  if (!Base::lower(text).starts_with("otpauth:")) {
    std::optional<std::string> key = Base32::decode(text);
    return key ? of(std::move(*key), Algorithm::sha1, 6, 30) : std::nullopt;
  }
  // Other programs write labels with their blanks.
  const std::optional<Base::URL> url = Base::URL::parse(Base::replaced(text, " ", "%20"));
  if (!url || Base::lower(url->host.value_or("")) != "totp") return std::nullopt;
  const std::map<std::string, std::string> fields = queryFields(url->query.value_or(""));
  auto field = [&](const std::string& name, const std::string& standard) {
    auto found = fields.find(name);
    return found == fields.end() ? standard : found->second;
  };
  std::optional<std::string> key = Base32::decode(field("secret", ""));
  const auto algorithm = Base::fromText<Algorithm>(Base::upper(field("algorithm", "SHA1")));
  const std::optional<int64_t> digits = Base::wholeNumber(field("digits", "6"));
  const std::optional<int64_t> period = Base::wholeNumber(field("period", "30"));
  if (!key || !algorithm || !digits || !period) return std::nullopt;
  return of(std::move(*key), *algorithm, *digits, *period);
}

std::string OneTimeSecret::address(const std::string& account, const std::string& issuer) const {
  constexpr std::string_view inPath = "@!$&'()*+,;=:";
  const std::string label = issuer.empty() ? account : issuer + ":" + account;
  std::string address =
      fmt::format("otpauth://totp/{}?secret={}&algorithm={}&digits={}&period={}", Base::percentEncoded(label, inPath),
                  Base32::encode(key_), Base::textOf(algorithm_), digits_, period_);
  if (!issuer.empty()) address += "&issuer=" + Base::percentEncoded(issuer);
  return address;
}

std::string OneTimeSecret::code(double at, const HMAC& hmac) const {
  const auto step = static_cast<uint64_t>(std::max(at, 0.0) / static_cast<double>(period_));
  std::string message;
  for (int shift = 56; shift >= 0; shift -= 8) message += static_cast<char>(step >> shift);
  const std::string mac = hmac(algorithm_, key_, message);
  uint32_t number = 0;
  if (mac.size() >= shortestHMAC) {
    const size_t from = static_cast<unsigned char>(mac.back()) & 15;
    for (size_t each = from; each < from + 4; each++) number = number << 8 | static_cast<unsigned char>(mac[each]);
  }
  const auto most = static_cast<uint32_t>(std::pow(10, digits_));
  return fmt::format("{:0{}}", (number & 0x7fffffff) % most, digits_);
}

int64_t OneTimeSecret::left(double at) const { return period_ - passed(at, period_); }

std::string Base32::encode(std::string_view bytes) {
  std::string text;
  uint32_t bits = 0;
  int count = 0;
  for (char each : bytes) {
    bits = bits << 8 | static_cast<unsigned char>(each);
    for (count += 8; count >= 5; count -= 5) text += letters32[bits >> (count - 5) & 31];
  }
  if (count > 0) text += letters32[bits << (5 - count) & 31];
  return text;
}

std::optional<std::string> Base32::decode(std::string_view text) {
  std::string bytes;
  uint32_t bits = 0;
  int count = 0;
  for (char each : Base::upper(text)) {
    if (each == ' ' || each == '-' || each == '=' || each == '\t') continue;
    const size_t value = letters32.find(each);
    if (value == std::string_view::npos) return std::nullopt;
    bits = bits << 5 | static_cast<uint32_t>(value);
    count += 5;
    if (count < 8) continue;
    count -= 8;
    bytes += static_cast<char>(bits >> count);
  }
  return Base::unlessEmpty(std::move(bytes));
}

}  // namespace PlimCore
