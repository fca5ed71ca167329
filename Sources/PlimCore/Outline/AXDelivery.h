#pragma once

#include <cstdint>

namespace PlimCore {

/// What a code of the accessibility service says about an act.
enum class AXDelivery {
  delivered,
  notDelivered,  ///< the element has no such act; nothing happened
  gone,          ///< the element is no more
  uncertain      ///< it may have happened
};

constexpr AXDelivery deliveryOf(int32_t code) {
  switch (code) {
    case 0:
      return AXDelivery::delivered;
    case -25201:  // illegal argument
    case -25205:  // attribute unsupported
    case -25206:  // action unsupported
    case -25208:  // not implemented
    case -25211:  // accessibility is off
      return AXDelivery::notDelivered;
    case -25202:
      return AXDelivery::gone;
    default:
      return AXDelivery::uncertain;
  }
}

}  // namespace PlimCore
