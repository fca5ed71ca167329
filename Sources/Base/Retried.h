#pragma once

#include <cerrno>

namespace Base {

/// Makes a call of the system again while signals interrupt it.
template <class Call>
auto retried(Call call) {
  auto result = call();
  while (result < 0 && errno == EINTR) result = call();
  return result;
}

}  // namespace Base
