#pragma once

#include <map>
#include <vector>

#include "Desktop/X11/Connection.h"

namespace Desktop::X11 {

/// The devices that send what the whole desktop gets.
class Devices {
 public:
  using Number = uint16_t;

  explicit Devices(Connection& x) : x_(x) { read(); }

  /// Whether a device stands for what programs send instead of for something that a person can touch.
  bool isForPrograms(Number device);
  /// Each with the answer to that.
  const std::map<Number, bool>& all() const { return all_; }
  /// A key or button that is down on a device, by its number.
  struct Down {
    bool isKey = false;
    uint8_t code = 0;
  };
  std::vector<Down> down(Number device) const;
  /// The keyboard that stands for all of them.
  Number keyboard() const { return keyboard_; }

 private:
  void read();

  Connection& x_;
  std::map<Number, bool> all_;
  Number keyboard_ = 0;
};

}  // namespace Desktop::X11
