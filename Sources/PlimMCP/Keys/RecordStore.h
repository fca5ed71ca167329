#pragma once

#include <functional>
#include <vector>

namespace PlimMCP {

/// Where a book keeps its records. Neither operation throws.
template <class T>
class RecordStore {
 public:
  virtual ~RecordStore() = default;
  /// An empty list when nothing can be read.
  virtual std::vector<T> load() = 0;
  /// Runs the function once on the stored list and stores the result; changes follow one after the other. False when
  /// the result was not stored; then the list is as it was.
  virtual bool change(const std::function<void(std::vector<T>&)>& change) = 0;
};

}  // namespace PlimMCP
