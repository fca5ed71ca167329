#include "PlimMCP/Approval/ApprovalObservation.h"

#include <algorithm>
#include <tuple>

#include "Base/Files/JSONFile.h"
#include "Base/Random.h"
#include "Base/Text/Text.h"

namespace PlimMCP {
namespace {

using Evidence = ApprovalObservation::Evidence;
using Phase = ApprovalObservation::Phase;
using Outcome = ApprovalObservation::Outcome;
using Code = ApprovalObservation::Code;

constexpr double keptSeconds = 28 * 86400;  // an acknowledged observation

struct Acknowledgement {
  std::string eventId;
  std::string status;
};
BASE_JSON(Acknowledgement);
BASE_FIELDS(Acknowledgement) {
  field("eventId", it.eventId);
  field("status", it.status);
}

/// What a refused ask shows.
Evidence refused(const ApprovalWire::Reply& reply) {
  if (reply.status == 0) return {Phase::submit, Outcome::unknown, {}, Code::noResponse};
  if (reply.status >= 500) return {Phase::submit, Outcome::unknown, reply.status, Code::unavailable};
  std::string error = reply.status >= 400 ? ApprovalWire::errorName(reply.body).value_or("") : "";
  if (error.empty()) return {Phase::submit, Outcome::unknown, reply.status, Code::invalidResponse};
  if (error == "sending") return {Phase::submit, Outcome::unknown, reply.status, Code::unavailable};
  return {Phase::submit, Outcome::failed, reply.status,
          error == "unknown_ask" ? Code::unknownAsk : Code::rejectedRequest};
}

bool isAnswer(QueuedVerdict verdict) { return verdict == QueuedVerdict::yes || verdict == QueuedVerdict::no; }

}  // namespace

BASE_FIELDS(ApprovalObservation) {
  field("schemaVersion", it.schemaVersion);
  field("watch", it.watch);
  field("eventId", it.eventId);
  field("requestId", it.requestId);
  field("occurredAt", it.occurredAt);
  field("hostBuild", it.hostBuild);
  field("route", it.route);
  field("phase", it.phase);
  field("outcome", it.outcome);
  field("httpStatus", it.httpStatus);
  field("errorCode", it.errorCode);
}

ApprovalObservation ApprovalObservation::of(std::string requestId, Route route, const Evidence& evidence, double at,
                                            std::string hostBuild) {
  return {.eventId = Base::randomUUID(),
          .requestId = std::move(requestId),
          .occurredAt = Base::Date{at}.iso8601(true),
          .hostBuild = std::move(hostBuild),
          .route = route,
          .phase = evidence.phase,
          .outcome = evidence.outcome,
          .httpStatus = evidence.httpStatus,
          .errorCode = evidence.errorCode};
}

std::string ApprovalObservation::identity() const {
  return Base::joined(
      std::vector<std::string_view>{requestId, Base::textOf(route), Base::textOf(phase), Base::textOf(outcome)}, "-");
}

bool ApprovalObservation::hasBuild() const {
  constexpr std::string_view digits = "0123456789abcdefABCDEF";
  return hostBuild.size() >= 7 && hostBuild.size() <= 40 && hostBuild.find_first_not_of(digits) == std::string::npos;
}

bool ApprovalObservation::acknowledged(const ApprovalWire::Reply& reply) const {
  if (reply.status != 200) return false;
  try {
    auto ack = Base::fromJSON<Acknowledgement>(Base::JSON::parse(reply.body));
    return ack.eventId == eventId && (ack.status == "stored" || ack.status == "duplicate");
  } catch (const Base::JSONError&) {
    return false;
  }
}

Evidence ApprovalObservation::submission(Route route, const ApprovalWire::Reply& reply, const std::string& id) {
  bool made = route == Route::seat ? ApprovalWire::seatPost(reply, id, "").post.has_value()
                                   : ApprovalWire::post(reply).post.has_value();
  return made ? Evidence{Phase::submit, Outcome::accepted, reply.status, Code::none} : refused(reply);
}

std::optional<Evidence> ApprovalObservation::terminal(Route route, const ApprovalWire::Reply& reply) {
  bool final = false;
  if (route == Route::seat) {
    final = reply.status == 200 && ApprovalWire::seatRead(reply).verdict != QueuedVerdict::waiting;
  } else {
    final = isAnswer(ApprovalWire::verdict(reply)) ||
            (reply.status == 200 && ApprovalWire::post(reply).post == QueuedPost::reused());
  }
  return final ? std::optional(Evidence{Phase::terminal, Outcome::confirmed, reply.status, Code::none}) : std::nullopt;
}

// The journal.

Base::Path ApprovalObservationJournal::file(const std::string& identity, const char* ending) const {
  return folder_ / (identity + ending);
}

ApprovalObservation ApprovalObservationJournal::record(const ApprovalObservation& observation) {
  Base::Monitor::Hold hold(monitor_);
  Base::JSONFile<ApprovalObservation> kept(file(observation.identity(), ".json"));
  if (std::optional<ApprovalObservation> earlier = kept.read()) return *earlier;
  kept.write(observation);
  return observation;
}

std::optional<std::string> ApprovalObservationJournal::acknowledgedAs(const std::string& identity) const {
  return Base::JSONFile<std::string>(file(identity, ".ack")).read();
}

std::vector<Base::Path> ApprovalObservationJournal::files(std::string_view ending) const {
  std::vector<Base::Path> files;
  if (!std::filesystem::exists(folder_)) return files;
  for (const auto& entry : std::filesystem::directory_iterator(folder_)) {
    if (entry.path().extension() == ending) files.push_back(entry.path());
  }
  return files;
}

bool ApprovalObservationJournal::isOld(const Base::Path& file) const {
  std::optional<Base::Date> changed = Base::changeDate(file);
  return changed && clock_.since1970() - changed->since1970 > keptSeconds;
}

/// Left when the host ended between the removal of the two files.
void ApprovalObservationJournal::removeLoneAcknowledgements() const {
  for (Base::Path ack : files(".ack")) {
    Base::Path observation = Base::Path(ack).replace_extension(".json");
    if (isOld(ack) && !std::filesystem::exists(observation)) Base::removeFile(ack);
  }
}

std::vector<ApprovalObservation> ApprovalObservationJournal::pending(
    const std::function<void(const std::string&)>& problem) {
  Base::Monitor::Hold hold(monitor_);
  std::vector<ApprovalObservation> pending;
  for (const Base::Path& path : files(".json")) {
    try {
      std::optional<ApprovalObservation> observation = Base::JSONFile<ApprovalObservation>(path).read();
      if (!observation) continue;
      const std::string identity = observation->identity();
      if (path.filename() != identity + ".json") throw Base::JSONError("it is named after another observation");
      if (acknowledgedAs(identity) != observation->eventId) {
        pending.push_back(std::move(*observation));
      } else if (isOld(file(identity, ".ack"))) {
        Base::removeFile(path);
      }
    } catch (const std::exception& error) {
      problem(path.filename().string() + ": unreadable; retained (" + error.what() + ")");
    }
  }
  removeLoneAcknowledgements();
  std::sort(pending.begin(), pending.end(), [](const ApprovalObservation& a, const ApprovalObservation& b) {
    return std::tuple(a.occurredAt, a.identity()) < std::tuple(b.occurredAt, b.identity());
  });
  return pending;
}

bool ApprovalObservationJournal::acknowledge(const ApprovalObservation& observation, const ApprovalWire::Reply& reply) {
  if (!observation.acknowledged(reply)) return false;
  Base::Monitor::Hold hold(monitor_);
  const std::string identity = observation.identity();
  if (Base::JSONFile<ApprovalObservation>(file(identity, ".json")).read() != observation) return false;
  Base::JSONFile<std::string>(file(identity, ".ack")).write(observation.eventId);
  return true;
}

}  // namespace PlimMCP
