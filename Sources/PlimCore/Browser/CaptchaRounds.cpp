#include "PlimCore/Browser/CaptchaRounds.h"

#include <algorithm>

namespace PlimCore {

CaptchaRounds::Seen CaptchaRounds::look(std::set<std::string> frames, int64_t loads, bool unpassed, int64_t most) {
  const bool another = loads > loads_ || !std::ranges::includes(frames_, frames);
  frames_ = std::move(frames);
  loads_ = loads;
  if (!unpassed) {
    passedLooks_ = taps_ == 0 ? 0 : passedLooks_ + 1;
    return passedLooks_ >= 2 ? Seen::passed : Seen::going;
  }
  passedLooks_ = 0;
  if (another && tapsSince_ > 0) {
    rounds_++;
    tapsSince_ = 0;
  }
  return rounds_ >= most ? Seen::looped : Seen::going;
}

}  // namespace PlimCore
