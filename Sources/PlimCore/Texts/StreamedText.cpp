#include "PlimCore/Texts/StreamedText.h"

#include <algorithm>
#include <utility>

#include "Base/Text/Text.h"

namespace PlimCore {

std::vector<std::string_view> StreamedText::pieces(std::string_view text, int64_t size) {
  const size_t limit = static_cast<size_t>(std::max<int64_t>(size, 1));
  std::vector<std::string_view> pieces;
  bool first = true;
  for (std::string_view line : Base::lines(text)) {
    if (!std::exchange(first, false)) pieces.push_back("\n");
    while (!line.empty()) {
      pieces.push_back(Base::first(line, limit));
      line.remove_prefix(pieces.back().size());
    }
  }
  return pieces;
}

}  // namespace PlimCore
