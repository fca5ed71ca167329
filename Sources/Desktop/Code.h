#pragma once

#include <cstdint>

namespace Desktop {

/// How a request to another program ended. Texts show the numbers, and rules compare them.
enum class Code : int32_t {
  ok = 0,
  gone = -25202,         ///< the element or its program no longer exists
  noAnswer = -25204,     ///< not within the time limit: whether an act happened is unknown
  noAttribute = -25205,  ///< the element has nothing of the kind
  noAction = -25206,     ///< the element cannot do that
  notTaken = -25208,     ///< the program says, or is known to mean, that it did not do it
  noValue = -25212,
};

/// How a request ended, and what it gave.
template <class T>
struct Reply {
  Code code = Code::ok;
  T value{};
};

}  // namespace Desktop
