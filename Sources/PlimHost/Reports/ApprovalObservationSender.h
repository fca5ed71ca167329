#pragma once

#include <map>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimHost/Reports/ReportLine.h"
#include "PlimMCP/Approval/ApprovalObservation.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Brings observations of approvals to the service that collects them. They lie on the disk until it has them.
class ApprovalObservationSender {
 public:
  struct Services {
    const PlimCore::Policy& policy;
    const ReportLine& line;
    const Base::Clock& clock;
    Base::Path folder;  ///< of the journal
  };

  /// Begins with those that earlier runs left.
  explicit ApprovalObservationSender(Services services);

  /// Keeps it on the disk before it returns. Never throws.
  void add(const PlimMCP::ApprovalObservation& observation);

 private:
  using Observation = PlimMCP::ApprovalObservation;

  void run();
  /// Sends what waits, one after the other; false when some of it has to be tried again.
  bool flush();
  bool deliver(const Observation& observation);
  bool keep(const Observation& observation);
  void problem(const std::string& of, const std::string& text);

  const Services services_;
  PlimMCP::ApprovalObservationJournal journal_;
  std::optional<PlimCore::BearerKey> key_;  // of the sending task alone

  Base::Monitor monitor_;
  std::map<std::string, Observation> unwritten_ GUARDED_BY(monitor_);  // by identity
  std::map<std::string, std::string> problems_ GUARDED_BY(monitor_);   // the last one told, by identity
  uint64_t added_ GUARDED_BY(monitor_) = 0;
  Base::Task task_;  // uses all above
};

}  // namespace plim_host
