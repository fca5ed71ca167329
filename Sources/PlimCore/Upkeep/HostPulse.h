#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// One run of the host, as it marks it for the next one.
struct HostRunMark {
  struct Failed {
    std::string reason;
    bool operator==(const Failed&) const = default;
  };
  struct Stopped {
    bool operator==(const Stopped&) const = default;
  };
  struct End {
    std::variant<Failed, Stopped> value;
    bool operator==(const End&) const = default;
  };

  int32_t pid = 0;
  double started = 0;    ///< seconds since 1970, as the next
  double lastAlive = 0;  ///< when it was last seen to run
  std::optional<End> end = {};

  bool operator==(const HostRunMark&) const = default;
};
BASE_JSON(HostRunMark::Failed);
BASE_JSON(HostRunMark::End);
BASE_JSON(HostRunMark);

/// What the monitoring service is told of the host.
namespace HostPulse {

struct Beat {
  bool success = true;
  std::optional<std::string> error = {};
  bool operator==(const Beat&) const = default;
};

/// How the last run ended; missing when that is no news.
std::optional<Beat> previousRun(const std::optional<HostRunMark>& mark);

/// The address of one beat; missing when `base` is none.
std::optional<std::string> url(const std::string& base, const std::string& endpoint, const Beat& beat,
                               int64_t errorChars);

/// Which commit runs: its address and what is sent there.
std::optional<std::string> runningURL(const std::string& base);
std::string runningBody(const std::string& name, const std::optional<std::string>& commit);

}  // namespace HostPulse

}  // namespace PlimCore
