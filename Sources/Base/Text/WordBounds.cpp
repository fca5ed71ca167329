#include "Base/Text/WordBounds.h"

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"

namespace Base {

size_t startBefore(std::string_view text, size_t at) {
  size_t start = at - 1;
  while (start > 0 && (static_cast<unsigned char>(text[start]) & 0xC0) == 0x80) start--;
  return start;
}

char32_t before(std::string_view text, size_t at) {
  if (at == 0) return 0;
  size_t start = startBefore(text, at);
  return nextCodePoint(text, start);
}

char32_t after(std::string_view text, size_t at) { return at == text.size() ? 0 : nextCodePoint(text, at); }

bool isInWord(std::string_view text, size_t at) {
  if (at == 0 || at == text.size()) return false;
  if (static_cast<unsigned char>(text[at - 1]) < 0x80 || static_cast<unsigned char>(text[at]) < 0x80) {
    auto isPlain = [](char c) { return ASCII::isLetter(c) || ASCII::isDigit(c); };
    return isPlain(text[at - 1]) && isPlain(text[at]);
  }
  return isAlphanumeric(before(text, at)) && isAlphanumeric(after(text, at));
}

}  // namespace Base
