#pragma once

#include <atomic>
#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "Base/Threads/Mailbox.h"

namespace plim_host {

/// A list of records that outlives the host: it is read once and written whole after each change, one write after the
/// other. A file that cannot be read is set aside.
template <class T>
class ListFile {
 public:
  using Log = std::function<void(const std::string&)>;

  ListFile(Base::Path path, Log log) : file_(std::move(path)), log_(std::move(log)), writes_(file_.name()) {}

  std::vector<T> load() const { return file_.loadAnew(log_, "list"); }

  /// Returns at once. `kept` is called when the list is on the disk; when it cannot be written, the old one stays, the
  /// log tells, and the next save has another try.
  void save(std::vector<T> list, std::function<void()> kept = {}) {
    inOrder([this, list = std::move(list), kept = std::move(kept)] {
      if (write(list) && kept) kept();
    });
  }
  /// The same for a list that changes often: it is asked for when its turn comes, and changes until then are one write.
  /// `list` can be called as long as this lives.
  void saveLatest(std::function<std::vector<T>()> list) {
    if (waiting_.exchange(true)) return;
    inOrder([this, list = std::move(list)] {
      waiting_ = false;  // before it is read: a later change is another write
      write(list());
    });
  }

  /// Does other work between the writes.
  void inOrder(std::function<void()> work) { writes_.post(std::move(work)); }

  std::string name() const { return file_.name(); }

 private:
  bool write(const std::vector<T>& list) {
    try {
      file_.write(list);
      return true;
    } catch (const std::exception& error) {
      log_(file_.name() + ": not kept: " + error.what());
      return false;
    }
  }

  const Base::JSONFile<std::vector<T>> file_;
  const Log log_;
  std::atomic<bool> waiting_ = false;  ///< a `saveLatest` has its turn yet to come
  Base::Worker writes_;                // ends first, with all that is left to write
};

}  // namespace plim_host
