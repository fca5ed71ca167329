#pragma once

#include <functional>
#include <limits>
#include <string>
#include <vector>

#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Monitor.h"
#include "PlimMCP/Calls/CallFile.h"

namespace PlimMCP {

/// Keeps the records of calls in their file without holding the calls up. Any thread may add; what came while the file
/// was busy, or could not be written, goes there in one write.
class CallKeeper {
 public:
  using Log = std::function<void(const std::string&)>;

  /// What the file is trimmed to before anything is added, as in `CallFile::trim`.
  struct Kept {
    double now = 0;
    double days = std::numeric_limits<double>::infinity();
    size_t most = std::numeric_limits<size_t>::max();
  };

  CallKeeper(CallFile file, Kept kept, Log log);
  /// Tries once more what could not be written.
  ~CallKeeper() {
    writes_.post([this] { write(); });
  }

  void add(PlimCore::AgentCall call);

 private:
  void write();
  void tell(const std::string& text) const;
  void tryTo(std::string_view what, const std::function<void()>& work) const;

  const CallFile file_;
  const Log log_;
  Base::Monitor monitor_;
  std::vector<PlimCore::AgentCall> waiting_ GUARDED_BY(monitor_);
  bool isDue_ GUARDED_BY(monitor_) = false;  // a write will take what waits
  Base::Worker writes_{"calls"};             // ends first, with all that waits
};

}  // namespace PlimMCP
