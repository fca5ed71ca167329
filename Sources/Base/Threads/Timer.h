#pragma once

#include <functional>
#include <map>
#include <memory>

#include "Base/Threads/Monitor.h"

namespace Base {

/// Calls back when a moment comes, all on one thread: what is called must be short, or post itself elsewhere.
class Timer {
 public:
  /// Its end takes the call back, and waits when it is just being made (but for an end from within the call itself).
  class [[nodiscard]] Alarm {
   public:
    Alarm() = default;
    Alarm(Timer* timer, uint64_t id) : timer_(timer), id_(id) {}
    Alarm(Alarm&& other) noexcept : timer_(std::exchange(other.timer_, nullptr)), id_(other.id_) {}
    Alarm& operator=(Alarm&& other) noexcept {
      cancel();
      timer_ = std::exchange(other.timer_, nullptr);
      id_ = other.id_;
      return *this;
    }
    ~Alarm() { cancel(); }
    void cancel();

   private:
    Timer* timer_ = nullptr;
    uint64_t id_ = 0;
  };

  explicit Timer(const Clock& clock) : clock_(clock), task_("timer", [this] { run(); }) {}

  Alarm at(double moment, std::function<void()> call);
  Alarm after(double seconds, std::function<void()> call) { return at(clock_.now() + seconds, std::move(call)); }

 private:
  struct Entry {
    double moment;
    std::function<void()> call;
  };
  void run();

  const Clock& clock_;
  Monitor monitor_;
  std::map<uint64_t, Entry> entries_ GUARDED_BY(monitor_);
  uint64_t last_ GUARDED_BY(monitor_) = 0;
  uint64_t calling_ GUARDED_BY(monitor_) = 0;
  std::thread::id thread_ GUARDED_BY(monitor_);
  Task task_;
};

}  // namespace Base
