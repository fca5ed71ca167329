#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"

/// The rules by which the host keeps itself current.
namespace PlimCore::MacUpdate {

enum class Mode {
  auto_,   ///< installs a newer release when nobody uses the host
  notify,  ///< only tells of it
  off      ///< does not look
};
constexpr auto textsOf(Mode) {
  return Base::texts<Mode>({{Mode::auto_, "auto"}, {Mode::notify, "notify"}, {Mode::off, "off"}});
}

/// The newest release, as its feed describes it.
struct Release {
  int64_t build = 0;  ///< releases are ordered by it alone
  std::string zip;    ///< the address of the archive with the application
  std::string sha256;
  std::optional<std::string> dmg = {}, commit = {};
  bool operator==(const Release&) const = default;
};
BASE_JSON(Release);

/// Digits and nothing else.
std::optional<int64_t> build(const std::optional<std::string>& text);

Mode mode(std::optional<Mode> chosen, bool unreadable);

/// Whether to look at the feed now; times in seconds on one clock.
bool looks(Mode mode, std::optional<double> lastLooked, double now, double every);

/// Whether an update waits while the person is asked something, which a restart would forget. `since` keeps when that
/// began. Strangers can bring up cards without end, so it waits an hour at most.
bool waitsForAnswers(std::optional<double>& since, bool isAsked, double now);

enum class Next { nothing, prepare, install };
struct Facts {
  std::optional<int64_t> running;  ///< the build that runs
  std::optional<int64_t> latest;   ///< the newest that is known
  bool ready = false;              ///< it is downloaded and checked
  Mode mode = Mode::auto_;
  bool busy = false;    ///< somebody uses the host
  bool asked = false;   ///< the person wants it now
  bool failed = false;  ///< it could not be prepared or installed before
};
Next next(const Facts& facts);

}  // namespace PlimCore::MacUpdate
