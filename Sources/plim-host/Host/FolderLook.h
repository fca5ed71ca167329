#pragma once

#include <functional>

#include "Base/Files/Files.h"
#include "Base/Threads/Task.h"

namespace plim_host {

/// Has something looked at anew whenever files of a folder change, whichever program wrote them: settings, or the keys,
/// sign-ins and pairings of those who may have been cut off.
class FolderLook {
 public:
  /// `look` is called at once and after each change in the folder, or in the one within it, on a thread of its own.
  FolderLook(const Base::Path& folder, const Base::Path& inner, std::function<void()> look);

 private:
  Base::Task task_;
};

}  // namespace plim_host
