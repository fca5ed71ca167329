#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <vector>

#include "PlimMCP/Keys/KeyBook.h"

/// A book's records in memory. `broken`: nothing can be stored, as on a full disk.
template <class T, class Store = PlimMCP::RecordStore<T>>
class MemoryRecords : public Store {
 public:
  using Change = std::function<void(std::vector<T>&)>;

  std::vector<T> load() override {
    std::lock_guard hold(lock_);
    return all_;
  }
  bool change(const Change& change) override {
    std::lock_guard hold(lock_);
    std::vector<T> changed = all_;
    change(changed);
    if (!broken) all_ = std::move(changed);
    return !broken;
  }

  void set(std::vector<T> all) {
    std::lock_guard hold(lock_);
    all_ = std::move(all);
  }

  std::atomic<bool> broken = false;

 private:
  std::vector<T> all_;
  std::mutex lock_;
};

class MemoryKeys : public MemoryRecords<PlimMCP::AgentKeys::Key, PlimMCP::AgentKeyStore> {
 public:
  std::vector<PlimMCP::AgentKeys::Key> readChecked() override { return load(); }
  void changeChecked(bool, const Change& change) override { this->change(change); }
  void withKeys(const std::function<void(const std::vector<PlimMCP::AgentKeys::Key>&)>& body) override { body(load()); }
};
