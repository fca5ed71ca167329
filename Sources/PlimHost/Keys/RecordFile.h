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

  const Base::JSONFile<std::vector<T>> file;

 protected:
  const Log log_;
};

}  // namespace plim_host
