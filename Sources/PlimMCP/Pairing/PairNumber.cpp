#include "PlimMCP/Pairing/PairNumber.h"

#include <algorithm>

#include "Base/Text/Bytes.h"
#include "Base/Text/Coding.h"

namespace PlimMCP::PairNumber {
namespace {

constexpr std::string_view choiceScheme = "plim-pair-pick-1";
constexpr size_t choiceCount = 4;
static_assert(scheme.size() == 12 && choiceScheme.size() == 16);

uint64_t firstWord(std::string_view digest) { return Base::take<uint64_t>(digest); }

std::string sixDigits(uint64_t word) {
  std::string digits = std::to_string(word % 1'000'000);
  return std::string(6 - digits.size(), '0') + digits;
}

}  // namespace

std::string make(const std::string& hostKey, const std::string& challenge, const SHA256& sha256) {
  const std::string zero(1, '\0');
  return sixDigits(firstWord(sha256(std::string(scheme) + zero + hostKey + zero + challenge)));
}

std::vector<std::string> choices(const std::string& correct, const std::string& seed, const SHA256& sha256) {
  const std::string zero(1, '\0');
  auto word = [&](size_t i) {
    return firstWord(sha256(std::string(choiceScheme) + zero + seed + zero + std::to_string(i)));
  };
  std::vector<std::string> list{correct};
  for (size_t i = 0; list.size() < choiceCount; i++) {
    std::string other = sixDigits(word(i));
    if (std::find(list.begin(), list.end(), other) == list.end()) list.push_back(std::move(other));
  }
  for (size_t k = choiceCount - 1; k > 0; k--) std::swap(list[k], list[word(k + 100) % (k + 1)]);
  return list;
}

bool matches(std::string_view picked, std::string_view expected) {
  std::string digits(picked);
  std::erase_if(digits, [](char letter) { return letter == ' ' || letter == '-'; });
  return Base::sameInConstantTime(digits, expected);
}

}  // namespace PlimMCP::PairNumber
