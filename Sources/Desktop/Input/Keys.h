#pragma once

#include <map>
#include <vector>

#include "Desktop/X11/Connection.h"

namespace Desktop {

/// Presses and releases one key, `code` being the server's.
void postKey(X11::Connection& x, uint8_t code, bool down);

/// Caps Lock is off while this lives.
class CapsLockOff {
 public:
  explicit CapsLockOff(X11::Connection& x);
  ~CapsLockOff();

 private:
  X11::Connection& x_;
  bool wasOn_;
};

/// Presses keys by their code in the system's table. Not for several threads at once.
class Keys {
 public:
  /// The modifiers that are not held yet go down before the key and up after it.
  void press(X11::Connection& x, uint16_t code, bool down, uint64_t modifiers);

  /// Lets go of the modifier keys that were pressed here, until this ends.
  class Released {
   public:
    Released(X11::Connection& x, const Keys& keys);
    ~Released();

   private:
    X11::Connection& x_;
    std::vector<uint8_t> codes_;
  };

 private:
  std::map<uint16_t, uint8_t> down_;               // the keys held, with the server's code at the time
  std::map<uint16_t, std::vector<uint8_t>> with_;  // the modifiers that were pressed for a key
};

}  // namespace Desktop
