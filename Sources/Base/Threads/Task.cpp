#include "Base/Threads/Task.h"

#include <pthread.h>

namespace Base {
namespace {

thread_local Bindings bound;
const Bound<std::stop_token> stopOfTask;

/// The program's own; set before it has threads.
std::function<void(const std::string&)>& failures() {
  static std::function<void(const std::string&)> tell;
  return tell;
}

}  // namespace

Bindings bindings() { return bound; }
void setBindings(Bindings bindings) { bound = std::move(bindings); }

std::stop_token currentStop() {
  const std::stop_token* stop = stopOfTask.get();
  return stop ? *stop : std::stop_token();
}

Bound<std::stop_token>::Scope stoppingWith(std::stop_token stop) { return stopOfTask.with(std::move(stop)); }

void handleFailures(std::function<void(const std::string&)> tell) { failures() = std::move(tell); }

void runGuarded(std::string_view name, const std::function<void()>& work) {
  if (!failures()) return work();
  try {
    work();
  } catch (const std::exception& error) {
    failures()(std::string(name) + " failed: " + error.what());
  }
}

Task::Task(std::string name, std::function<void()> work)
    : thread_([name = std::move(name), work = std::move(work), outer = bindings()](std::stop_token stop) mutable {
        pthread_setname_np(pthread_self(), name.substr(0, 15).c_str());
        setBindings(std::move(outer));
        auto scope = stoppingWith(std::move(stop));
        runGuarded(name, work);
        work = nullptr;
      }) {}

void Task::join() {
  if (thread_.joinable()) thread_.join();
}

bool Tasks::start(std::function<void()> work) {
  std::list<Entry> finished;
  std::lock_guard hold(lock_);
  if (ended_) return false;
  for (auto each = entries_.begin(); each != entries_.end();) {
    auto next = std::next(each);
    if (each->done) finished.splice(finished.end(), entries_, each);
    each = next;
  }
  std::list<Entry> started(1);
  Entry& entry = started.front();
  running_++;
  try {
    entry.task = Task(name_, [this, &entry, work = std::move(work)]() mutable {
      runGuarded(name_, work);
      work = nullptr;
      running_--;
      entry.done = true;
    });
  } catch (...) {
    running_--;
    throw;
  }
  entries_.splice(entries_.end(), started);
  return true;
}

void Tasks::end() {
  std::list<Entry> entries;
  {
    std::lock_guard hold(lock_);
    ended_ = true;
    entries.swap(entries_);
  }
  for (Entry& each : entries) each.task.stop();
}

}  // namespace Base
