#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <memory>
#include <string>

#include "Base/Files/Files.h"
#include "Base/JSON/JSON.h"
#include "Base/Text/Text.h"

#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)

namespace {

/// How many rows of a mark lie in the memory that the process can write.
size_t rowsInMemory(char mark) {
  constexpr size_t row = 200;
  const Base::Descriptor memory(open("/proc/self/mem", O_RDONLY | O_CLOEXEC));
  const std::string maps = Base::readFile("/proc/self/maps").value();
  size_t found = 0, from = 0, to = 0, length = 0;
  std::string bytes;
  for (size_t line = 0; line < maps.size(); line = maps.find('\n', line) + 1) {
    char writes = '-';
    if (std::sscanf(maps.c_str() + line, "%zx-%zx %*c%c", &from, &to, &writes) != 3 || writes != 'w') continue;
    bytes.resize(to - from);
    const ssize_t count = pread(memory.get(), bytes.data(), bytes.size(), static_cast<off_t>(from));
    for (ssize_t at = 0; at < count; at++) {
      length = bytes[static_cast<size_t>(at)] == mark ? length + 1 : 0;
      found += length == row;
    }
  }
  return found;
}

TEST(Memory, HoldsNothingThatWasFreed) {
  constexpr char mark = '\x1D';
  auto text = std::make_unique<std::string>(300, mark);
  EXPECT_GE(rowsInMemory(mark), 1u);
  auto json = std::make_unique<Base::JSON>(Base::JSON::parse("\"" + Base::replaced(*text, "\x1D", "\\u001d") + "\""));
  EXPECT_EQ(*json->string(), *text);
  text.reset();
  json.reset();
  EXPECT_EQ(rowsInMemory(mark), 0u);
}

}  // namespace

#endif
