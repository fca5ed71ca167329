#include "PlimFill/Health/PasswordStrength.h"

#include <algorithm>
#include <cmath>

#include "Base/Text/Text.h"
#include "PlimCore/Settings/FillPolicy.h"

namespace PlimFill::PasswordStrength {
namespace {

constexpr size_t shortestStem = 4;

int poolOf(const std::u32string& points) {
  const auto has = [&](auto isOfThem) { return std::ranges::any_of(points, isOfThem); };
  const auto between = [](char32_t from, char32_t to) { return [=](char32_t c) { return c >= from && c <= to; }; };
  const auto isSign = [](char32_t c) { return c < 0x80 && !Base::isLetter(c) && !(c >= U'0' && c <= U'9'); };
  return (has(between(U'a', U'z')) ? 26 : 0) + (has(between(U'A', U'Z')) ? 26 : 0) +
         (has(between(U'0', U'9')) ? 10 : 0) + (has(isSign) ? 33 : 0) + (has(between(0x80, 0x10FFFF)) ? 100 : 0);
}

/// Without the digits and signs behind its last letter.
std::string_view stemOf(std::string_view text) {
  size_t end = 0;
  for (size_t at = 0; at < text.size();) {
    if (Base::isLetter(Base::nextCodePoint(text, at))) end = at;
  }
  return text.substr(0, end);
}

}  // namespace

double bits(std::string_view password) {
  const std::u32string points = Base::codePoints(password);
  if (points.empty()) return 0;
  int length = 1;
  for (size_t i = 1; i < points.size(); i++) {
    length += std::abs(static_cast<int64_t>(points[i]) - static_cast<int64_t>(points[i - 1])) > 1;
  }
  return std::log2(poolOf(points)) * length;
}

bool isCommon(std::string_view password) {
  const std::string lower = Base::lower(password);
  const std::string_view stem = stemOf(lower);
  return common().contains(lower) || (Base::characters(stem) >= shortestStem && common().contains(stem));
}

bool isWeak(std::string_view password, const PlimCore::FillPolicy& policy) {
  return isCommon(password) || bits(password) < policy.vaultWeakBits;
}

}  // namespace PlimFill::PasswordStrength
