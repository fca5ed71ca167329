#pragma once

#include <sys/eventfd.h>

#include "System/Poll.h"

namespace System {

/// Lets another thread end this thread's wait: its descriptor is readable from `wake` to `forget`. Making one throws
/// std::runtime_error when no descriptor is left.
class Waker {
 public:
  int descriptor() const { return event_.get(); }
  void wake() const { eventfd_write(event_.get(), 1); }
  void forget() const {
    eventfd_t count;
    eventfd_read(event_.get(), &count);
  }

 private:
  Base::Descriptor event_{made(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK))};
};

}  // namespace System
