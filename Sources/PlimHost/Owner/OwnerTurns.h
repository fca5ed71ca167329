#pragma once

#include <list>

#include "Base/Threads/Monitor.h"

namespace plim_host {

/// Puts questions to the owner of this machine one after the other, in the order in which they came and whichever
/// windows show them: nobody's password goes to a question that took the place of the one they read.
class OwnerTurns {
 public:
  class Turn;

 private:
  Base::Monitor monitor_;
  std::list<const Turn*> waiting_ GUARDED_BY(monitor_);  // the first has the owner
};

/// The owner is for this question as long as it lives.
class [[nodiscard]] OwnerTurns::Turn {
 public:
  /// Waits for the end of those before it, or until the running call is stopped.
  explicit Turn(OwnerTurns& turns);
  ~Turn();
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

  bool came() const { return came_; }

 private:
  OwnerTurns& turns_;
  bool came_ = false;
};

}  // namespace plim_host
