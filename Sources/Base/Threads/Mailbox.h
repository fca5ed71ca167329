#pragma once

#include <deque>
#include <functional>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"

namespace Base {

/// Things that must stay in order go through one mailbox with one reader.
template <class T>
class Mailbox {
 public:
  /// False, and the letter is dropped, once closed.
  bool put(T letter) {
    Monitor::Hold hold(monitor_);
    if (closed_) return false;
    letters_.push_back(std::move(letter));
    hold.changed();
    return true;
  }
  /// Takes the oldest; waits for one. Missing when stopped, or closed and empty.
  std::optional<T> take(std::stop_token stop = currentStop()) {
    Monitor::Hold hold(monitor_);
    hold.wait([&]() HOLDING(monitor_) { return closed_ || !letters_.empty(); }, stop);
    return pop();
  }
  std::optional<T> takeNow() {
    Monitor::Hold hold(monitor_);
    return pop();
  }
  void close() {
    Monitor::Hold hold(monitor_);
    closed_ = true;
    hold.changed();
  }

 private:
  std::optional<T> pop() HOLDING(monitor_) {
    if (letters_.empty()) return std::nullopt;
    std::optional<T> letter(std::move(letters_.front()));
    letters_.pop_front();
    return letter;
  }

  Monitor monitor_;
  std::deque<T> letters_ GUARDED_BY(monitor_);
  bool closed_ GUARDED_BY(monitor_) = false;
};

/// Runs what it is given one after the other on a thread of its own. Its end waits for all that was posted before.
class Worker {
 public:
  explicit Worker(std::string name) : name_(std::move(name)), task_(name_, [this] { work(); }) {}
  ~Worker() {
    posted_.close();
    task_.join();
  }

  bool post(std::function<void()> work) { return posted_.put(std::move(work)); }

 private:
  void work() {
    while (std::optional<std::function<void()>> next = posted_.take(std::stop_token())) runGuarded(name_, *next);
  }

  const std::string name_;
  Mailbox<std::function<void()>> posted_;
  Task task_;
};

}  // namespace Base
