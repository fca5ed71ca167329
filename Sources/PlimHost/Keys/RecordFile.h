#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "PlimMCP/Keys/RecordStore.h"

namespace plim_host {

/// A book's records in a file of plim's own folder. Every change holds the lock file beside it, also against other
/// programs. While the file cannot be read nothing in it counts, and it is never written over.
template <class T, class Store = PlimMCP::RecordStore<T>>
class RecordFile : public Store {
 public:
  using Log = std::function<void(const std::string&)>;

  RecordFile(const Base::Path& folder, const std::string& name, Log log)
      : file(folder / (name + ".json")), log_(std::move(log)) {}

  std::vector<T> load() override { return file.loadClosed(log_); }
  bool change(const std::function<void(std::vector<T>&)>& change) override { return file.changeKept(log_, change); }

  /// Takes everything out, also what this build cannot read and a newer one would let in. `count` is how much it was.
  /// False when the file stays as it is; the log tells why.
  bool clear(size_t& count) {
    try {
      const Base::FileLock held = file.lock();
      const std::optional<std::string> bytes = Base::readFile(file.path());
      count = bytes ? Base::fromJSON<std::vector<Base::JSON>>(Base::JSON::parse(*bytes)).size() : 0;
      if (count > 0) Base::writeFile(file.path(), "[]");
      return true;
    } catch (const Base::NotFlushed& error) {
      log_(error.what());
      return true;
    } catch (const std::exception& error) {
      log_(file.name() + ": " + error.what() + "; not changed");
      return false;
    }
  }

  const Base::JSONFile<std::vector<T>> file;

 protected:
  const Log log_;
};

}  // namespace plim_host
