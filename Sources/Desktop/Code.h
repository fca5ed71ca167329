#pragma once

#include <cstdint>
#include <string_view>

namespace Desktop {

/// How a request to another program ended. Rules compare the numbers.
enum class Code : int32_t {
  ok = 0,
  gone = -25202,         ///< the element or its program no longer exists
  noAnswer = -25204,     ///< not within the time limit: whether an act happened is unknown
  noAttribute = -25205,  ///< the element has nothing of the kind
  noAction = -25206,     ///< the element cannot do that
  notTaken = -25208,     ///< the program says, or is known to mean, that it did not do it
  noValue = -25212,
};

/// Why a request was not carried out, for whoever asked for it.
constexpr std::string_view meaning(Code code) {
  switch (code) {
    case Code::gone:
      return "it is not there any more";
    case Code::noAnswer:
      return "it did not answer in time";
    case Code::noAttribute:
      return "it has nothing of the kind";
    case Code::noAction:
      return "it is switched off, or cannot do that";
    default:
      return "it did not take it";
  }
}

/// How a request ended, and what it gave.
template <class T>
struct Reply {
  Code code = Code::ok;
  T value{};
};

}  // namespace Desktop
