#pragma once

#include <sys/eventfd.h>

#include "Base/Files/Files.h"

namespace System {

/// Lets another thread end this thread's wait: its descriptor is readable from `wake` to `forget`.
class Waker {
 public:
  int descriptor() const { return event_.get(); }
  void wake() const { eventfd_write(event_.get(), 1); }
  void forget() const {
    eventfd_t count;
    eventfd_read(event_.get(), &count);
  }

 private:
  Base::Descriptor event_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

}  // namespace System
