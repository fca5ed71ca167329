#include "PlimCore/Secrets/SecretWords.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <initializer_list>
#include <string>

#include "Base/Text/ASCII.h"

namespace PlimCore::SecretWords {
namespace {

using namespace Base::ASCII;

/// The letters that often follow each letter of the alphabet in English texts and in the names of programs.
constexpr std::array<std::string_view, 26> followers = {"bcdfgiklmnprstuvy",
                                                        "aeilorsu",
                                                        "acehiklmorstu",
                                                        "abdeilorsu",
                                                        "abcdefgilmnopqrstvwxy",
                                                        "aefilorstu",
                                                        "aehilnorsu",
                                                        "aeiort",
                                                        "abcdefglmnoprstvxz",
                                                        "e",
                                                        "aeios",
                                                        "adeilostuy",
                                                        "abeimopsu",
                                                        "acdefgiklnostuv",
                                                        "abcdfgiklmnoprstuvw",
                                                        "aehiloprstu",
                                                        "u",
                                                        "acdefgiklmnoprstuvy",
                                                        "acehiklmoprstuy",
                                                        "acdefhilmnoprstuy",
                                                        "abcdefgilmnprst",
                                                        "aeio",
                                                        "aeior",
                                                        "pt",
                                                        "nps",
                                                        "e"};

constexpr std::array<uint32_t, 26> followerBits = [] {
  std::array<uint32_t, 26> bits{};
  for (size_t letter = 0; letter < 26; letter++) {
    for (char c : followers[letter]) bits[letter] |= uint32_t{1} << (c - 'a');
  }
  return bits;
}();

/// Three letters or more of which most pairs are usual ones.
bool isWord(std::string_view letters) {
  if (letters.size() < 3) return false;
  size_t usual = 0;
  for (size_t at = 1; at < letters.size(); at++) {
    usual += followerBits[lower(letters[at - 1]) - 'a'] >> (lower(letters[at]) - 'a') & 1;
  }
  return usual * 4 >= (letters.size() - 1) * 3;
}

/// The end of the letters that begin there and belong together: "Http", "http", "HTTP".
size_t groupEnd(std::string_view text, size_t at) {
  size_t end = at + 1;
  if (isUpper(text[at]) && end < text.size() && isUpper(text[end])) {
    while (end < text.size() && isUpper(text[end])) end++;
    if (end < text.size() && isLower(text[end])) end--;  // "HTTPServer"
    return end;
  }
  while (end < text.size() && isLower(text[end])) end++;
  return end;
}

bool holdsAny(std::string_view text, std::initializer_list<std::string_view> words) {
  const std::string folded = lower(text);
  return std::ranges::any_of(words, [&](std::string_view word) { return folded.find(word) != std::string::npos; });
}

}  // namespace

double wordShare(std::string_view run) {
  size_t letters = 0, inWords = 0;
  for (size_t at = 0; at < run.size();) {
    if (!isUpper(run[at]) && !isLower(run[at])) {
      at++;
      continue;
    }
    const size_t end = groupEnd(run, at);
    letters += end - at;
    if (isWord(run.substr(at, end - at))) inWords += end - at;
    at = end;
  }
  return letters == 0 ? 0 : static_cast<double>(inWords) / static_cast<double>(letters);
}

double randomShare(std::string_view run) {
  const auto letters = static_cast<double>(std::ranges::count_if(run, isLetter));
  return run.empty() ? 0 : 1 - letters * wordShare(run) / static_cast<double>(run.size());
}

size_t withoutWords(std::string_view run) {
  const auto digits = std::ranges::count_if(run, isDigit), letters = std::ranges::count_if(run, isLetter);
  return static_cast<size_t>(static_cast<double>(digits) + static_cast<double>(letters) * (1 - wordShare(run)) + 0.5);
}

bool nameSecret(std::string_view text) {
  return holdsAny(
      text, {"token",      "secret",     "passw",         "passphrase", "api key",     "apikey",      "api_key",
             "api-key",    "access key", "access_key",    "accesskey",  "private key", "private_key", "privatekey",
             "credential", "bearer",     "authorization", "토큰",       "비밀",        "암호",        "시크릿",
             "인증키",     "API 키",     "api 키",        "액세스 키"});
}

bool isSecretLabel(std::string_view label) {
  if (holdsAny(label, {"public", "publishable", "tokeniz"})) return false;
  if (nameSecret(label)) return true;
  return !holdsAny(label, {"keyboard", "monkey", "primary", "foreign", "author"}) &&
         holdsAny(label, {"key", "pwd", "auth", "signature", "session", "cookie"});
}

bool isSecretFieldLabel(std::string_view label) {
  std::string own = lower(label);
  // "Password for anna", "Password (again)"
  for (std::string_view rest : {" for ", " (", " again", " confirmation", " 확인"})
    own.resize(std::min(own.find(rest), own.size()));
  const std::string_view last = std::string_view(own).substr(own.rfind(' ') + 1);
  if (last.starts_with("passw")) return true;  // in other languages too
  constexpr std::string_view names[] = {"passphrase",  "passcode", "secret", "token", "api key", "access key",
                                        "private key", "비밀번호", "암호",   "토큰",  "시크릿",  "인증키"};
  return std::ranges::any_of(names, [&](std::string_view name) { return own.ends_with(name); });
}

bool isIDLabel(std::string_view label) {
  return label == "id" || label.ends_with("_id") || label.ends_with("-id") || label.ends_with("Id") ||
         label.ends_with("ID") || label.ends_with("Ids");
}

bool nameDigest(std::string_view text) {
  return holdsAny(text, {"sha1", "sha2", "sha3", "sha5", "sha-", "md5", "hash", "digest", "checksum", "integrity",
                         "commit", "etag", "fingerprint", "revision", "blake", "image", "layer", "base64,", "nonce"});
}

}  // namespace PlimCore::SecretWords
