#pragma once

#include <functional>

#include "Base/Files/Files.h"
#include "Base/Threads/Task.h"

namespace plim_host {

/// Notices when agents or devices may have been cut off, here or by another program: their keys, sign-ins and pairings
/// lie in files of plim's folder.
class CutOffWatch {
 public:
  /// `look` is called after each change in the folder, on a thread of its own.
  CutOffWatch(const Base::Path& folder, std::function<void()> look);

 private:
  Base::Task task_;
};

}  // namespace plim_host
