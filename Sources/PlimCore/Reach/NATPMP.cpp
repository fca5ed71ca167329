#include "PlimCore/Reach/NATPMP.h"

#include <vector>

#include "Base/Text/Text.h"

namespace PlimCore::NATPMP {

bool isPublic(std::string_view address) {
  std::vector<int64_t> numbers;
  for (std::string_view part : Base::split(address, '.')) {
    const std::optional<int64_t> number = Base::wholeNumber(part);
    if (number && *number >= 0 && *number <= 255) numbers.push_back(*number);
  }
  if (numbers.size() != 4) return false;
  const int64_t a = numbers[0], b = numbers[1];
  const bool isPrivate = a == 10 || (a == 172 && b >= 16 && b <= 31) || (a == 192 && b == 168);
  const bool isSharedOrLocal = a == 0 || a == 127 || (a == 100 && b >= 64 && b <= 127) || (a == 169 && b == 254);
  return !isPrivate && !isSharedOrLocal && a < 224;
}

}  // namespace PlimCore::NATPMP
