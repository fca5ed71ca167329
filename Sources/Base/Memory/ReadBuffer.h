#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <span>
#include <string_view>

namespace Base {

/// Room on the stack for what is read from outside, overwritten at the end.
class ReadBuffer {
 public:
  static constexpr size_t size = 65536;

  ReadBuffer() {}  // what is in it counts for nothing
  ReadBuffer(const ReadBuffer&) = delete;
  ReadBuffer& operator=(const ReadBuffer&) = delete;
  ~ReadBuffer() { explicit_bzero(bytes_, used_); }

  std::span<char> room() { return bytes_; }
  /// What was read into it.
  std::string_view filled(size_t count) {
    used_ = std::max(used_, count);
    return {bytes_, count};
  }

 private:
  size_t used_ = 0;
  char bytes_[size];
};

}  // namespace Base
