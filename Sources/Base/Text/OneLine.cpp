#include "Base/Text/OneLine.h"

#include "Base/Text/Text.h"

namespace Base {

std::string onOneLine(std::string_view text) {
  std::string out;
  for (char32_t point : codePoints(text)) out += isControl(point) || isNewline(point) ? " " : utf8(point);
  return out;
}

}  // namespace Base
