#pragma once

#include <cstdint>
#include <set>
#include <string>

namespace PlimCore {

/// Notices a captcha that comes back however often the person taps on it.
class CaptchaRounds {
 public:
  enum class Seen { going, passed, looped };

  /// `frames`: the addresses of its frames; `loads`: how often the page was loaded.
  CaptchaRounds(std::set<std::string> frames, int64_t loads) : frames_(std::move(frames)), loads_(loads) {}

  void tapped() { tapsSince_++, taps_++; }
  /// Looks at the page again. `most`: how many rounds are too many.
  Seen look(std::set<std::string> frames, int64_t loads, bool unpassed, int64_t most);
  int64_t rounds() const { return rounds_; }
  int64_t taps() const { return taps_; }

 private:
  std::set<std::string> frames_;
  int64_t loads_;
  int64_t tapsSince_ = 0;  ///< since the last round began
  int64_t taps_ = 0;
  int64_t passedLooks_ = 0;  ///< looks in a row that found nothing to pass
  int64_t rounds_ = 0;
};

}  // namespace PlimCore
