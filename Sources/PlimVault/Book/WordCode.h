#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "PlimWords/Phrase.h"

namespace PlimVault {

/// Typed words are no code. `what()` is Korean and shows none of them.
struct WordCodeError : PlimWords::SpokenError {
  enum class Kind {
    wordCount,
    unknownWord,
    seedBytes,  ///< a kept seed has another length
    check       ///< each is a word of the list, but one is wrong or they stand in another order
  };
  static WordCodeError wordCount(size_t got, size_t want);
  static WordCodeError unknownWord(size_t position);  ///< counted from 1
  static WordCodeError seedBytes(size_t got, size_t want);
  static WordCodeError check();

  Kind kind;

 private:
  WordCodeError(Kind kind, PlimWords::Phrase why) : SpokenError(std::move(why)), kind(kind) {}
};

/// A secret as English words that a person writes down and types in again. Each stands for 11 bits of the seed and of a
/// checksum behind it. The first four letters of a word are enough.
namespace WordCode {

constexpr size_t wordCount(size_t seedBytes) { return (seedBytes + 1) * 8 / 11; }
std::vector<std::string> words(std::string_view seed);
/// The seed of that many bytes. Throws WordCodeError.
std::string seed(std::string_view typed, size_t bytes);
/// Whether a typed word stands for that word of a code.
bool matches(std::string_view typed, std::string_view word);
/// CRC-8 with the polynomial 0x07.
unsigned char check(std::string_view bytes);

}  // namespace WordCode

/// The 2048 words of the BIP-39 English list. No two share their first four letters.
namespace RecoveryWords {

const std::vector<std::string_view>& all();

}  // namespace RecoveryWords

}  // namespace PlimVault
