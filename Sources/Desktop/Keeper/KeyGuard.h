#pragma once

#include <cstdint>
#include <optional>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Desktop/Keeper/KeyKeeper.h"
#include "System/Processes/Child.h"

namespace Desktop {

/// Keeps the person's own keys out of a window, through the program plim-keys. Any thread.
class KeyGuard {
 public:
  /// As `Input::keepOut`.
  void keepOut(uint32_t window, uint32_t home);

  /// As long as it lives, keys go into the window as well: for those that this program sends. Keep it short.
  class Open {
   public:
    explicit Open(KeyGuard& guard);
    ~Open();
    Open(const Open&) = delete;

   private:
    KeyGuard& guard_;
    Base::Monitor::Hold hold_;
  };

 private:
  void keep(const KeyOrder& order) HOLDING(monitor_);
  void start() HOLDING(monitor_);
  void watch();
  void goOn(KeyOrder::What what) HOLDING(monitor_);
  void tell(const KeyOrder& order) HOLDING(monitor_);

  Base::Monitor monitor_;
  KeyOrder kept_ GUARDED_BY(monitor_);
  Base::Descriptor orders_ GUARDED_BY(monitor_);
  std::optional<System::Child> keeper_ GUARDED_BY(monitor_);
  Base::Task watch_;  // ends first
};

}  // namespace Desktop
