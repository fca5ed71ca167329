#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/JSON/Record.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimMCP/Approval/ApprovalWire.h"

namespace PlimMCP {

/// What happened to an ask in the approval queue, reported to an outside service.
struct ApprovalObservation {
  enum class Route {
    seat,
    legacy  ///< over the network
  };
  enum class Phase { submit, terminal };
  enum class Outcome { accepted, failed, unknown, confirmed };
  enum class Code {
    none,
    unavailable,
    noResponse,
    invalidResponse,
    unknownAsk,
    rejectedRequest,
    missingEndpoint,
    invalidEndpoint
  };

  /// What a reply shows.
  struct Evidence {
    Phase phase = Phase::submit;
    Outcome outcome = Outcome::unknown;
    std::optional<int64_t> httpStatus = {};
    Code errorCode = Code::none;
    bool operator==(const Evidence&) const = default;
  };

  int64_t schemaVersion = 1;
  std::string watch = "plim-approval-route";
  std::string eventId;     ///< a UUID of its own
  std::string requestId;   ///< a UUID that all observations of the ask share
  std::string occurredAt;  ///< ISO 8601 with milliseconds
  std::string hostBuild;   ///< the commit, or "unknown"
  Route route = Route::seat;
  Phase phase = Phase::submit;
  Outcome outcome = Outcome::unknown;
  std::optional<int64_t> httpStatus;
  Code errorCode = Code::none;

  static ApprovalObservation of(std::string requestId, Route route, const Evidence& evidence, double at,
                                std::string hostBuild);

  /// One observation is kept for each.
  std::string identity() const;
  bool hasBuild() const;
  /// The service has it.
  bool acknowledged(const ApprovalWire::Reply& reply) const;

  /// What the reply to an ask shows; `id` is the one that was sent.
  static Evidence submission(Route route, const ApprovalWire::Reply& reply, const std::string& id);
  /// What the reply to a reading or withdrawal shows; missing while nothing is final.
  static std::optional<Evidence> terminal(Route route, const ApprovalWire::Reply& reply);

  bool operator==(const ApprovalObservation&) const = default;
};
constexpr auto textsOf(ApprovalObservation::Route) {
  using enum ApprovalObservation::Route;
  return Base::texts<ApprovalObservation::Route>({{seat, "seat-asks"}, {legacy, "legacy-fallback"}});
}
constexpr auto textsOf(ApprovalObservation::Phase) {
  using enum ApprovalObservation::Phase;
  return Base::texts<ApprovalObservation::Phase>({{submit, "submit"}, {terminal, "queue_terminal"}});
}
constexpr auto textsOf(ApprovalObservation::Outcome) {
  using enum ApprovalObservation::Outcome;
  return Base::texts<ApprovalObservation::Outcome>(
      {{accepted, "accepted"}, {failed, "failed"}, {unknown, "unknown"}, {confirmed, "confirmed"}});
}
constexpr auto textsOf(ApprovalObservation::Code) {
  using enum ApprovalObservation::Code;
  return Base::texts<ApprovalObservation::Code>({{none, "none"},
                                                 {unavailable, "unavailable"},
                                                 {noResponse, "no_response"},
                                                 {invalidResponse, "invalid_response"},
                                                 {unknownAsk, "unknown_ask"},
                                                 {rejectedRequest, "rejected_request"},
                                                 {missingEndpoint, "missing_endpoint"},
                                                 {invalidEndpoint, "invalid_endpoint"}});
}
BASE_JSON(ApprovalObservation);

/// Keeps observations on the disk until the service has them. For each there is a file named by its identity, ".json",
/// and once it is acknowledged a second one, ".ack", which holds its event id. Any thread may use it, one process at a
/// time.
class ApprovalObservationJournal {
 public:
  explicit ApprovalObservationJournal(Base::Path folder, const Base::WallClock& clock = Base::systemWallClock())
      : folder_(std::move(folder)), clock_(clock) {}

  /// The observation that is on the disk now: an earlier one of the same identity stays. Throws FileError or JSONError.
  ApprovalObservation record(const ApprovalObservation& observation);
  /// Those that the service does not have yet, oldest first. Files that cannot be read are told to `problem` and stay.
  /// Removes what was acknowledged long ago. Throws when the folder cannot be listed.
  std::vector<ApprovalObservation> pending(const std::function<void(const std::string&)>& problem);
  /// Takes the service's reply to an observation; false when that is no acknowledgement of it. Throws as `record`.
  bool acknowledge(const ApprovalObservation& observation, const ApprovalWire::Reply& reply);

 private:
  Base::Path file(const std::string& identity, const char* ending) const;
  std::optional<std::string> acknowledgedAs(const std::string& identity) const;
  bool isOld(const Base::Path& file) const;
  std::vector<Base::Path> files(std::string_view ending) const;
  void removeLoneAcknowledgements() const;

  const Base::Path folder_;
  const Base::WallClock& clock_;
  Base::Monitor monitor_;  // held for the whole of each file's work
};

}  // namespace PlimMCP
