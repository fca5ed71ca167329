#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Mailbox.h"
#include "Base/Threads/Monitor.h"
#include "PlimHost/Reports/ReportLine.h"
#include "PlimMCP/Calls/CallTrace.h"

namespace PlimCore {
struct Policy;
class SecretFilter;
}  // namespace PlimCore

namespace plim_host {

/// The file tracer.json, which the person writes.
struct TracerSettings {
  std::optional<std::string> url;  ///< of the collector; without it the one in the settings
  bool on = true;
};
BASE_JSON(TracerSettings);

/// Tells a collector how agents and the person use the host. What waits for it lies in a file, a line for each call,
/// which never grows beyond a limit. Nothing is kept while no collector is set up.
class CallTraceOutbox {
 public:
  struct Services {
    const PlimCore::Policy& policy;
    const ReportLine& line;
    const PlimCore::SecretFilter& filter;  ///< hides what the vault keeps
    const Base::Clock& clock;
    const Base::WallClock& wall;
    Base::Path folder;  ///< of both files
  };

  explicit CallTraceOutbox(Services services);

  // Both return at once. Any thread may call.

  void add(const PlimCore::AgentCall& call);
  void add(const PlimCore::HumanTouch& touch);

 private:
  using Made = std::function<PlimMCP::CallTrace(std::string id)>;
  struct Waiting {
    double at = 0;
    Made make;
  };
  struct Batch {
    std::vector<PlimMCP::CallTrace> traces;
    size_t lines = 0;  ///< those that are no trace included
  };

  void add(double at, Made make);
  /// Moves what waits in memory to the file.
  void write();
  std::string line(const Waiting& each) const;

  void run();
  /// How many lines of the file are settled; missing when they have to be tried again.
  std::optional<size_t> send(const std::string& url, const Batch& batch);
  Batch batch() const;
  /// Removes the first lines, and the oldest beyond the limit; false when that failed. Gives how many are left.
  std::optional<size_t> drop(size_t count);
  /// Missing while they cannot be read.
  std::optional<TracerSettings> settings(const std::function<void(const std::string&)>& log) const;
  std::string address(const TracerSettings& settings) const;

  const Services services_;
  const Base::Path file_;
  mutable Base::Monitor fileLock_;  // held for the whole of each work on the file

  Base::Monitor monitor_;
  std::vector<Waiting> waiting_ GUARDED_BY(monitor_);
  size_t lines_ GUARDED_BY(monitor_) = 0;           // in the file
  std::optional<double> due_ GUARDED_BY(monitor_);  // when to send next; at once what earlier runs left
  bool isHeldUp_ GUARDED_BY(monitor_) = false;      // a failure put that moment off

  Base::Worker writes_{"traces"};
  Base::Task task_;  // uses all above
};

}  // namespace plim_host
