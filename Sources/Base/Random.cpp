#include "Base/Random.h"

#include <sys/random.h>

#include <cerrno>
#include <cstring>
#include <system_error>

#include "Base/Text/ASCII.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"

namespace Base {

std::string randomBytes(size_t count) {
  std::string bytes(count, '\0');
  for (size_t done = 0; done < count;) {
    ssize_t got = getrandom(bytes.data() + done, count - done, 0);
    if (got < 0 && errno != EINTR) throw std::system_error(errno, std::generic_category(), "No random bytes");
    if (got > 0) done += static_cast<size_t>(got);
  }
  return bytes;
}

uint64_t randomNumber() {
  uint64_t number;
  std::memcpy(&number, randomBytes(sizeof number).data(), sizeof number);
  return number;
}

std::string randomUUID() {
  std::string bytes = randomBytes(16);
  bytes[6] = static_cast<char>((bytes[6] & 0x0F) | 0x40);
  bytes[8] = static_cast<char>((bytes[8] & 0x3F) | 0x80);
  std::string text = upper(hex(bytes));
  for (size_t at : {20, 16, 12, 8}) text.insert(at, "-");
  return text;
}

bool isUUID(std::string_view text) {
  if (text.size() != 36) return false;
  for (size_t at = 0; at < text.size(); at++) {
    const bool isDash = at == 8 || at == 13 || at == 18 || at == 23;
    if (isDash ? text[at] != '-' : !ASCII::isHexDigit(text[at])) return false;
  }
  return true;
}

}  // namespace Base
