#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimVault/Book/VaultSealer.h"
#include "PlimVault/Book/WordCode.h"

namespace PlimVault {

/// Eight words that a device shows while it waits to get into the vault.
class JoinCode {
 public:
  static constexpr size_t seedBytes = 10, wordCount = WordCode::wordCount(seedBytes);

  static JoinCode made(const VaultSealer& sealer);
  /// Throws WordCodeError.
  static JoinCode fromWords(std::string_view typed) { return JoinCode(WordCode::seed(typed, seedBytes)); }
  /// Missing when the text is none of `qr`.
  static std::optional<JoinCode> fromQR(std::string_view text);

  const std::string& seed() const { return seed_; }
  std::vector<std::string> words() const { return WordCode::words(seed_); }
  /// The text of its QR code.
  std::string qr() const;
  bool operator==(const JoinCode&) const = default;

 private:
  explicit JoinCode(std::string seed) : seed_(std::move(seed)) {}

  std::string seed_;
};

/// Twenty-four words that the person writes down. They bring the vault back when every device is lost.
class RecoveryCode {
 public:
  static constexpr size_t seedBytes = 32, wordCount = WordCode::wordCount(seedBytes);

  /// Throws WordCodeError when the seed has another length.
  explicit RecoveryCode(std::string seed);
  /// Throws WordCodeError.
  static RecoveryCode fromWords(std::string_view typed) { return RecoveryCode(WordCode::seed(typed, seedBytes)); }

  const std::string& seed() const { return seed_; }
  std::vector<std::string> words() const { return WordCode::words(seed_); }
  /// Whether a typed word is the one at that place, counted from 0.
  bool matches(std::string_view typed, size_t place) const;
  bool operator==(const RecoveryCode&) const = default;

 private:
  std::string seed_;
};

}  // namespace PlimVault
