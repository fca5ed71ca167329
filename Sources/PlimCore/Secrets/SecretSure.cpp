#include "PlimCore/Secrets/SecretSure.h"

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "PlimCore/Secrets/SecretWords.h"

namespace PlimCore {
namespace {

/// So many letters and figures that belong to no word are no accident.
constexpr size_t fewestRandom = 12;

bool isRandom(std::string_view value) {
  return SecretWords::withoutWords(value) >= fewestRandom && std::ranges::any_of(value, Base::ASCII::isLetter) &&
         std::ranges::any_of(value, Base::ASCII::isDigit) && std::ranges::none_of(value, Base::ASCII::isSpace);
}

}  // namespace

SecretSure surenessOf(SecretWhy why, std::string_view value) {
  if (why == SecretWhy::vault) return SecretSure::kept;
  const bool hasForm = why == SecretWhy::keyFile || why == SecretWhy::serviceKey || isRandom(value);
  return hasForm ? SecretSure::form : SecretSure::place;
}

}  // namespace PlimCore
