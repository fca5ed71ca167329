#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <string_view>
#include <thread>

#include "Base/Threads/Bound.h"

namespace Base {

/// The stop token of the running task or call; every wait ends with it. One that never stops where nothing is bound.
std::stop_token currentStop();
/// Waits within the scope end with this token instead.
Bound<std::stop_token>::Scope stoppingWith(std::stop_token stop);

/// Runs what has no caller: a task, an event, a call of the timer. What it throws goes to the one who handles failures,
/// and the thread goes on.
void runGuarded(std::string_view name, const std::function<void()>& work);
/// For a whole program, before its first thread: a sentence for each piece of work that failed so. Without this, such a
/// failure ends the program.
void handleFailures(std::function<void(const std::string& problem)> tell);

/// A piece of work on a thread of its own, with the bound values of its starter but its own stop token. Whoever starts
/// a task owns it: its end asks the work to stop and waits for it.
class Task {
 public:
  Task() = default;
  /// `name` shows in debuggers; at most 15 bytes of it.
  Task(std::string name, std::function<void()> work);
  Task(Task&&) = default;
  Task& operator=(Task&&) = default;

  void stop() { thread_.request_stop(); }
  void join();
  bool joinable() const { return thread_.joinable(); }

 private:
  std::jthread thread_;
};

/// The owner of any number of tasks that come and go.
class Tasks {
 public:
  explicit Tasks(std::string name) : name_(std::move(name)) {}
  ~Tasks() { end(); }

  /// False, and the work never runs, once `end` has begun. Throws std::system_error when there is no thread for it.
  bool start(std::function<void()> work);
  /// Stops all of them and waits; no new ones are taken.
  void end();
  size_t running() const { return running_; }

 private:
  struct Entry {
    Task task;
    std::atomic<bool> done = false;
  };

  const std::string name_;
  std::mutex lock_;
  std::list<Entry> entries_;  // guarded by lock_
  bool ended_ = false;        // guarded by lock_
  std::atomic<size_t> running_ = 0;
};

}  // namespace Base
