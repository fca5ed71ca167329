#include "PlimVault/Keys/DeviceCodes.h"

#include "Base/Time/Date.h"
#include "System/Crypto/Digest.h"

namespace PlimVault {
namespace {

using Algorithm = PlimCore::OneTimeSecret::Algorithm;

System::Hash hashOf(Algorithm algorithm) {
  if (algorithm == Algorithm::sha1) return System::Hash::sha1;
  return algorithm == Algorithm::sha256 ? System::Hash::sha256 : System::Hash::sha512;
}

}  // namespace

const PlimCore::OneTimeCodes& codesOnThisDevice() {
  static const PlimCore::OneTimeCodes codes{[](Algorithm algorithm, std::string_view key, std::string_view message) {
                                              return System::hmac(hashOf(algorithm), key, message);
                                            },
                                            [] { return Base::Date::now().since1970; }};
  return codes;
}

std::optional<std::string> codeNow(const std::string& seed) {
  const auto secret = PlimCore::OneTimeSecret::of(seed);
  return secret ? std::optional(codesOnThisDevice().code(*secret)) : std::nullopt;
}

}  // namespace PlimVault
