#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimHost/Approval/ApprovalQueueSettings.h"
#include "PlimMCP/Approval/ApprovalObservation.h"
#include "PlimMCP/Approval/ApprovalWire.h"
#include "System/HTTPS/Client.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Single requests to the approval queue, and when to stop making them. What the service refuses for good, a closed
/// number or a wrong key, is not asked again until the person changes the settings. Any thread may use it.
class QueueLine {
 public:
  using Reply = PlimMCP::ApprovalWire::Reply;
  using Log = std::function<void(const std::string&)>;
  using Observe = std::function<void(const std::string& requestID, PlimMCP::ApprovalObservation::Route,
                                     const PlimMCP::ApprovalObservation::Evidence&)>;

  /// References outlive the line; the functions return at once.
  struct Services {
    const PlimCore::Policy& policy;
    const System::HTTPS::Caller& web;
    const Base::Clock& clock;
    const Base::WallClock& wallClock;
    Base::Path settingsFile;
    std::vector<Base::Path> seatFiles;
    Log log;
    Observe observe;
    std::function<bool(pid_t)> isAgents;  ///< whether an agent started the program
  };
  struct Request {
    std::string method;
    std::string url;
    std::string name;  ///< for the log
    std::optional<std::string> body = {};
  };

  explicit QueueLine(Services services) : services_(std::move(services)) {}

  /// Read afresh each time; missing when the queue is off or its file cannot be used.
  std::optional<ApprovalQueueSettings> settings() const;
  /// The same where asks may go out, and to the person too if it is one `toPerson`.
  std::optional<ApprovalQueueSettings> active(bool toPerson = false) const;
  /// Nothing goes out any more; with `person`, no new asks to them.
  bool isHalted(const ApprovalQueueSettings& settings, const std::string& person = {}) const;
  /// Stops all exchanges, or with `person` the asks to them.
  void halt(const ApprovalQueueSettings& settings, const std::optional<std::string>& person, const std::string& why);
  /// Whether the reply refuses everything that would follow, and halts then. `asks`: it answers an ask to the person.
  bool refusesAll(const ApprovalQueueSettings& settings, const Reply& reply, bool asks);

  /// Missing when no answer came, which is in the log then.
  std::optional<Reply> send(const ApprovalQueueSettings& settings, const Request& request) const;
  /// The pause before the next try.
  void pause() const;

  /// Logs why a request got no reply: once until it gets one, as a seat is asked several times a second.
  void unanswered(const std::string& name, const std::string& line) const;
  void log(const std::string& line) const { services_.log("queue: " + line); }
  void logNotWithdrawn(const std::string& ask, const Reply& reply) const;
  /// Tells whoever watches the asks when the reply ends one of them.
  void observeEnd(const std::optional<std::string>& requestID, PlimMCP::ApprovalObservation::Route route,
                  const Reply& reply) const;
  const Services& services() const { return services_; }

 private:
  struct Halt {
    ApprovalQueueSettings settings;
    std::optional<std::string> person;  ///< all when missing
    bool operator==(const Halt&) const = default;
  };

  const Services services_;
  mutable Base::Monitor monitor_;
  std::vector<Halt> halted_ GUARDED_BY(monitor_);
  mutable std::set<std::string> unanswered_ GUARDED_BY(monitor_);  ///< requests, by name
};

}  // namespace plim_host
