#include "PlimCore/Upkeep/HostPulse.h"

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Base/Text/URL.h"

namespace PlimCore {

BASE_FIELDS(HostRunMark::Failed) { field("_0", it.reason); }
BASE_CASES(HostRunMark::End, "failed", "stopped")

BASE_FIELDS(HostRunMark) {
  field("pid", it.pid);
  field("started", it.started);
  field("lastAlive", it.lastAlive);
  field("end", it.end);
}

namespace HostPulse {
namespace {

std::string timeText(double since1970) { return Base::Date{since1970}.iso8601(); }

std::optional<std::string> address(const std::string& base, const std::string& path,
                                   const std::optional<std::string>& query) {
  std::optional<Base::URL> url = Base::URL::parse(base);
  if (!url) return std::nullopt;
  url->path = path;
  url->query = query;
  return url->text();
}

}  // namespace

std::optional<Beat> previousRun(const std::optional<HostRunMark>& mark) {
  if (!mark) return std::nullopt;
  if (!mark->end) {
    return Beat{false, "last run ended with no word (started " + timeText(mark->started) + ", last alive " +
                           timeText(mark->lastAlive) + "; killed, crashed, power lost or asleep)"};
  }
  const auto* failed = std::get_if<HostRunMark::Failed>(&mark->end->value);
  return failed ? std::optional(Beat{false, "last run ended: " + failed->reason}) : std::nullopt;
}

std::optional<std::string> url(const std::string& base, const std::string& endpoint, const Beat& beat,
                               int64_t errorChars) {
  std::string query = beat.success ? "success=true" : "success=false";
  if (beat.error) query += "&error=" + Base::percentEncoded(Base::first(*beat.error, size_t(errorChars)));
  return address(base, "/api/v1/endpoints/" + endpoint + "/external", query);
}

std::optional<std::string> runningURL(const std::string& base) { return address(base, "/running", {}); }

std::string runningBody(const std::string& name, const std::optional<std::string>& commit) {
  const std::string known(Base::trimmed(commit.value_or("")));
  return Base::JSON{{"commit", known.empty() ? "unknown" : known}, {"name", name}}.encoded();
}

}  // namespace HostPulse

}  // namespace PlimCore
