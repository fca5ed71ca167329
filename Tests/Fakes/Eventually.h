#pragma once

#include <chrono>
#include <thread>

#include "Base/Threads/Moment.h"

/// Waits until something holds that another thread or program brings about; false after a long time only.
template <class Holds>
bool eventually(Holds holds, std::chrono::seconds limit = std::chrono::seconds(60)) {
  auto end = std::chrono::steady_clock::now() + limit;
  while (!holds()) {
    if (std::chrono::steady_clock::now() > end) return false;
    Base::Moment::passes();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  return true;
}
