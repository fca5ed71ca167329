#include "PlimCore/Secrets/ServiceKeys.h"

#include <algorithm>
#include <array>
#include <cstdint>

#include "Base/Text/ASCII.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore::ServiceKeys {
namespace {

using Base::ASCII::isDigit, Base::ASCII::isLower, Base::ASCII::isUpper;

/// No key of a service is longer, nor a part of a signed token.
constexpr size_t longestKey = 512, longestPart = 8192;

/// Of what a key's rest is made.
enum class Of { word, dotted, capitals };

struct Form {
  std::string_view prefix;
  uint16_t least;  ///< characters behind the prefix
  Of of = Of::word;
};

/// Sorted by prefix, so that those with one first letter lie together.
constexpr auto forms = std::to_array<Form>({
    {"AGE-SECRET-KEY-1", 50, Of::capitals},
    {"AIza", 32},
    {"AKIA", 16, Of::capitals},
    {"ASIA", 16, Of::capitals},
    {"ATATT3", 60, Of::dotted},
    {"ATCTT3", 60, Of::dotted},
    {"EAAC", 80},
    {"EAAG", 80},
    {"GOCSPX-", 20},
    {"NRAK-", 25},
    {"PMAK-", 50},
    {"SG.", 50, Of::dotted},
    {"dckr_pat_", 20},
    {"doo_v1_", 40},
    {"dop_v1_", 40},
    {"dor_v1_", 40},
    {"figd_", 30},
    {"gho_", 30},
    {"ghp_", 30},
    {"ghr_", 30},
    {"ghs_", 30},
    {"ghu_", 30},
    {"github_pat_", 50},
    {"gldt-", 20},
    {"glpat-", 20, Of::dotted},
    {"glptt-", 20},
    {"glrt-", 20},
    {"glsa_", 30},
    {"gsk_", 40},
    {"hf_", 30},
    {"hvb.", 24},
    {"hvs.", 24},
    {"lin_api_", 30},
    {"npm_", 30},
    {"nsec1", 50},
    {"ntn_", 40},
    {"pat-na1-", 30},
    {"phx_", 30},
    {"pypi-", 50},
    {"r8_", 30},
    {"rk_live_", 16},
    {"rk_test_", 16},
    {"sbp_", 30},
    {"shpat_", 30},
    {"shpca_", 30},
    {"shppa_", 30},
    {"shpss_", 30},
    {"sk-", 32},
    {"sk_live_", 16},
    {"sk_test_", 16},
    {"tvly-", 20},
    {"whsec_", 24, Of::dotted},
    {"xapp-", 30},
    {"xoxa-", 20},
    {"xoxb-", 20},
    {"xoxe.", 30},
    {"xoxp-", 20},
    {"xoxr-", 20},
    {"xoxs-", 20},
    {"xprv", 100},
    {"ya29.", 30},
});
static_assert(std::ranges::is_sorted(forms, {}, &Form::prefix));

/// Where the forms of each first letter begin and end.
constexpr auto byLetter = [] {
  std::array<std::array<uint8_t, 2>, 128> places{};
  for (size_t at = 0; at < forms.size(); at++) {
    auto& place = places[static_cast<size_t>(forms[at].prefix[0])];
    if (place[1] == 0) place[0] = static_cast<uint8_t>(at);
    place[1] = static_cast<uint8_t>(at + 1);
  }
  return places;
}();

bool isIn(char c, Of of) {
  const bool capital = c >= 'A' && c <= 'Z', digit = c >= '0' && c <= '9';
  if (of == Of::capitals) return capital || digit;
  return capital || digit || (c >= 'a' && c <= 'z') || c == '_' || c == '-' ||
         (of == Of::dotted && (c == '.' || c == '=' || c == '+' || c == '/'));
}

size_t length(std::string_view text, size_t from, Of of, size_t most) {
  const size_t end = std::min(text.size(), from + most);
  size_t to = from;
  while (to < end && isIn(text[to], of)) to++;
  return to - from;
}

/// It stands for a key in an explanation, "xxxx", or is a name that begins like one.
bool isStandIn(std::string_view rest, Of of) {
  if (rest.find_first_not_of(rest[0]) == std::string_view::npos) return true;
  // Chance makes words too, but no name has capitals, small letters and figures.
  if (of == Of::capitals) return rest.ends_with("EXAMPLE");
  const bool isMixed =
      std::ranges::any_of(rest, isUpper) && std::ranges::any_of(rest, isLower) && std::ranges::any_of(rest, isDigit);
  return !isMixed && SecretWords::wordShare(rest) >= 0.6;
}

}  // namespace

size_t at(std::string_view text) {
  if (text.empty() || static_cast<unsigned char>(text[0]) >= 128) return 0;
  const auto [from, to] = byLetter[static_cast<size_t>(text[0])];
  for (size_t each = from; each < to; each++) {
    const Form& form = forms[each];
    if (!text.starts_with(form.prefix)) continue;
    size_t rest = length(text, form.prefix.size(), form.of, longestKey);
    while (rest > 0 && text[form.prefix.size() + rest - 1] == '.') rest--;  // the end of a sentence
    const std::string_view its = text.substr(form.prefix.size(), rest);
    if (rest >= form.least && !isStandIn(its, form.of)) return form.prefix.size() + rest;
  }
  return 0;
}

bool begins(std::string_view text) {
  return std::ranges::any_of(forms, [&](const Form& form) { return text.starts_with(form.prefix); });
}

bool beginsRead(std::string_view text) {
  constexpr size_t fewest = 6;  // of what follows, which no word explains
  return std::ranges::any_of(forms, [&](const Form& form) {
    size_t at = 0;
    for (char c : form.prefix) {
      const bool isSign = !Base::ASCII::isLetter(c) && !isDigit(c);
      if (isSign) {
        while (at < text.size() && !Base::ASCII::isLetter(text[at]) && !isDigit(text[at])) at++;
      } else if (at == text.size() || text[at++] != c) {
        return false;
      }
    }
    const size_t blank = std::min(text.find(' ', at), text.size());
    std::string rest(text.substr(at, blank - at));
    // The reader puts blanks into a key, also soon after its beginning.
    if (SecretWords::withoutWords(rest) < fewest && blank < text.size()) {
      rest += text.substr(blank + 1, text.find(' ', blank + 1) - (blank + 1));
    }
    // The reader may end a line within a key, before its first figure.
    const bool isMixed =
        std::ranges::any_of(rest, Base::ASCII::isLower) && std::ranges::any_of(rest, Base::ASCII::isUpper);
    return SecretWords::withoutWords(rest) >= fewest && (isMixed || std::ranges::any_of(rest, isDigit));
  });
}

size_t signedToken(std::string_view text) {
  if (!text.starts_with("eyJ")) return 0;
  size_t at = length(text, 0, Of::word, longestPart), parts = 1;
  if (at < 12) return 0;
  while (at + 1 < text.size() && text[at] == '.' && isIn(text[at + 1], Of::word)) {
    at += 1 + length(text, at + 1, Of::word, longestPart);
    parts++;
  }
  return parts >= 3 ? at : 0;
}

}  // namespace PlimCore::ServiceKeys
