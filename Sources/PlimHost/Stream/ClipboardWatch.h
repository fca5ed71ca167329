#pragma once

#include <functional>
#include <string>

#include "Base/Threads/Task.h"

namespace Desktop {
class Clipboard;
}

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Tells each text that is copied from now on, by anybody, until its end. Longer ones than devices take are left out.
class ClipboardWatch {
 public:
  /// `copied` is called on a thread of its own.
  ClipboardWatch(Desktop::Clipboard& clipboard, const PlimCore::Policy& policy,
                 std::function<void(const std::string&)> copied);

 private:
  Base::Task task_;
};

}  // namespace plim_host
