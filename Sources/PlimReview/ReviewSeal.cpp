#include "PlimReview/ReviewSeal.h"

#include "Base/Text/Coding.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/Seal.h"

namespace PlimReview::ReviewSeal {
namespace {

// The devices mix the same texts into their keys.
constexpr std::string_view joinIDLabel = "plim review join id";
constexpr std::string_view joinKeyLabel = "plim review join key";
constexpr std::string_view letterLabel = "plim review letter";
static_assert(joinIDLabel.size() == 19 && joinKeyLabel.size() == 20 && letterLabel.size() == 18);

constexpr size_t joinIDBytes = 16;
constexpr size_t keyBytes = 32;

std::string derive(const PlimCore::ReviewCode& code, std::string_view label, size_t count) {
  return System::hkdf(code.seed(), label, count);
}

}  // namespace

std::string joinID(const PlimCore::ReviewCode& code) { return Base::hex(derive(code, joinIDLabel, joinIDBytes)); }

std::string joinKey(const PlimCore::ReviewCode& code) { return derive(code, joinKeyLabel, keyBytes); }

std::string letterKey(const System::P256Key& mine, std::string_view theirs) {
  return System::hkdf(mine.agree(theirs), {}, keyBytes, letterLabel);
}

std::string seal(std::string_view bytes, std::string_view key) { return System::aesSeal(key, bytes); }

std::string open(std::string_view box, std::string_view key) { return System::aesOpen(key, box); }

}  // namespace PlimReview::ReviewSeal
