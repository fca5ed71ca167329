#pragma once

#include "Base/Threads/Monitor.h"

namespace Desktop {

/// Lets only some walk over the accessibility bus at a time. More of them side by side take longer, all together, than
/// one after the other.
class Turns {
 public:
  class Turn {
   public:
    /// Waits until it begins.
    explicit Turn(Turns& turns) : turns_(turns) {
      Base::Monitor::Hold hold(turns_.monitor_);
      has_ = hold.wait([&]() HOLDING(turns_.monitor_) { return turns_.taken_ < most; });
      turns_.taken_ += has_;
    }
    ~Turn() { giveAway(); }
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

    /// For somebody else, while a program keeps this one waiting. The walk goes on without.
    void giveAway() {
      Base::Monitor::Hold hold(turns_.monitor_);
      turns_.taken_ -= std::exchange(has_, false);
      hold.changed();
    }

   private:
    Turns& turns_;
    bool has_ = false;
  };

 private:
  static constexpr int most = 2;

  Base::Monitor monitor_;
  int taken_ GUARDED_BY(monitor_) = 0;
};

}  // namespace Desktop
