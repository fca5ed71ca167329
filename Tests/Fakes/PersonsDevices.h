#pragma once

#include <sys/types.h>

#include <cstdint>

#include "Desktop/X11/Connection.h"

/// The keyboard and the mouse of the test desktop, as a person's hands work them.
class PersonsDevices {
 public:
  PersonsDevices();

  /// By the server's code of the key.
  void key(uint8_t code, bool down) { send(keyPress, keyboard_, code, down); }
  void type(std::initializer_list<uint8_t> codes);
  void click();
  void moveMouse(int32_t dx);

  /// Whether keys on their way to a window are held up for somebody.
  bool areKeysWatched(uint32_t window);
  /// The process of plim-keys, which does that for this one; 0 when there is none.
  static pid_t keeper();

 private:
  static constexpr int keyPress = 1, buttonPress = 3;

  uint8_t firstEvent();
  void send(int press, uint8_t device, uint8_t what, bool down);

  std::shared_ptr<Desktop::X11::Connection> x_ = Desktop::X11::Connection::open();
  uint8_t keyboard_ = 0, mouse_ = 0;
};
