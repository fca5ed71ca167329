#pragma once

#include "Base/Files/Files.h"
#include "System/Limit.h"

namespace System {

/// Notices files that come into a folder, change there, get other rights or go. Locks ("NAME.lock") do not count:
/// whoever looks at a folder may take one. For one thread.
class FolderWatch {
 public:
  /// `inner`: a folder in it whose files count too, whenever it is there.
  explicit FolderWatch(Base::Path folder, Base::Path inner = {})
      : folder_(std::move(folder)), inner_(std::move(inner)) {}

  /// Whether changes are noticed from here on. False when there is no such folder, or nobody can watch it; a later
  /// call tries again, also after the folder went. To be called before each look.
  bool begin();
  /// Waits until something changed since `begin` or the wait before, or the folder went, or until the limit.
  void wait(const Limit& limit);

 private:
  bool forget();

  const Base::Path folder_, inner_;
  Base::Descriptor events_;  // open while the folder is watched
};

}  // namespace System
