#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <stop_token>
#include <utility>

#include "Base/Threads/Guarded.h"
#include "Base/Threads/Moment.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"

namespace Base {

/// Makes an object an actor: its operations run one at a time, and others run in between where one waits or goes away.
///
///     Monitor::Hold hold(monitor_);
///     hold.wait([&]() HOLDING(monitor_) { return !queue_.empty(); });
///     auto answer = hold.away([&] { return other.ask(); });   // read the own fields afresh afterwards
///
/// Only what never calls back may be called while holding it.
class __attribute__((capability("monitor"))) Monitor {
 public:
  class __attribute__((scoped_lockable)) Hold {
   public:
    explicit Hold(Monitor& monitor) __attribute__((acquire_capability(monitor)))
    : monitor_(monitor), lock_(monitor.mutex_) {}
    ~Hold() __attribute__((release_capability())) {}
    Hold(const Hold&) = delete;

    /// Runs something with the monitor let go.
    template <class Work>
    auto away(Work&& work) {
      struct Back {
        std::unique_lock<std::mutex>& lock;
        ~Back() { lock.lock(); }
      };
      lock_.unlock();
      Back back{lock_};
      return std::forward<Work>(work)();
    }

    /// Waits until `ready` holds and answers true; false when the call or task was stopped before.
    template <class Ready>
    bool wait(Ready ready, std::stop_token stop = currentStop()) __attribute__((no_thread_safety_analysis)) {
      if (!ready()) Moment::passes();
      return monitor_.changed_.wait(lock_, stop, ready);
    }
    /// The same, and false when `until` has come on the clock. What holds already is found without any wait.
    template <class Ready>
    bool wait(const Clock& clock, double until, Ready ready, std::stop_token stop = currentStop())
        __attribute__((no_thread_safety_analysis)) {
      while (!ready()) {
        Moment::passes();
        if (clock.now() >= until || stop.stop_requested()) return false;
        monitor_.changed_.wait_until(lock_, stop, clock.lookAgain(until), ready);
      }
      return true;
    }
    /// Tells those who wait to look again.
    void changed() { monitor_.changed_.notify_all(); }

   private:
    Monitor& monitor_;
    std::unique_lock<std::mutex> lock_;
  };

 private:
  std::mutex mutex_;
  std::condition_variable_any changed_;
};

/// Waits until the clock shows `until`; false when the call or task was stopped before.
bool pauseUntil(const Clock& clock, double until, std::stop_token stop = currentStop());
inline bool pause(const Clock& clock, double seconds, std::stop_token stop = currentStop()) {
  return pauseUntil(clock, clock.now() + seconds, std::move(stop));
}

/// An answer that is given once; later ones are dropped.
template <class T>
class Answer {
 public:
  /// False when it was answered already.
  bool settle(T value) {
    Monitor::Hold hold(monitor_);
    if (value_) return false;
    value_ = std::move(value);
    hold.changed();
    return true;
  }
  bool settled() const {
    Monitor::Hold hold(monitor_);
    return value_.has_value();
  }
  /// Missing when stopped first.
  std::optional<T> wait(std::stop_token stop = currentStop()) const {
    Monitor::Hold hold(monitor_);
    hold.wait([&]() HOLDING(monitor_) { return value_.has_value(); }, stop);
    return value_;
  }
  /// Missing when stopped first or not answered until then.
  std::optional<T> wait(const Clock& clock, double until, std::stop_token stop = currentStop()) const {
    Monitor::Hold hold(monitor_);
    hold.wait(
        clock, until, [&]() HOLDING(monitor_) { return value_.has_value(); }, stop);
    return value_;
  }

 private:
  mutable Monitor monitor_;
  std::optional<T> value_ GUARDED_BY(monitor_);
};

}  // namespace Base
