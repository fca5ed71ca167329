#include "PlimCore/Outline/CellPlace.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimCore {

bool isCellPlace(std::string_view label) {
  const size_t letters = std::min(label.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ"), label.size());
  return letters > 0 && letters <= 3 && Base::wholeNumber(label.substr(letters));
}

}  // namespace PlimCore
