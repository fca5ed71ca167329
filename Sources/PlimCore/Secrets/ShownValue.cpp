#include "PlimCore/Secrets/ShownValue.h"

#include <algorithm>

#include "Base/Text/Hash.h"
#include "Base/Text/Text.h"

namespace PlimCore {

BASE_FIELDS(ShownValue) {
  field("digest", it.digest);
  field("chars", it.chars);
  field("hint", it.hint);
}

ShownValue ShownValue::of(std::string_view value) {
  uint64_t hash = Base::hash(value);
  std::string digest(16, '0');
  for (size_t at = 16; at > 0; at--, hash >>= 4) digest[at - 1] = "0123456789abcdef"[hash & 15];
  const size_t characters = Base::characters(value);
  const size_t end = std::min<size_t>(4, characters / 4);
  std::string hint(Base::first(value, end));
  hint += "…";
  hint += Base::last(value, end);
  return {std::move(digest), static_cast<int64_t>(characters), std::move(hint)};
}

}  // namespace PlimCore
