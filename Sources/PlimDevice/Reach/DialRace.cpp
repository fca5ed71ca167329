#include "PlimDevice/Reach/DialRace.h"

#include <algorithm>

namespace PlimCore {

DialRace::DialRace(const std::vector<std::string>& addresses, const std::optional<std::string>& lastGood) {
  const auto add = [this](const std::string& address) {
    if (!address.empty() && std::ranges::find(addresses_, address) == addresses_.end()) addresses_.push_back(address);
  };
  if (lastGood) add(*lastGood);
  std::ranges::for_each(addresses, add);
}

DialRace::Effects DialRace::start() { return addresses_.empty() ? lose("no address to dial") : dialNext(); }

DialRace::Effects DialRace::stagger() { return winner_ || over_ ? Effects() : dialNext(); }

DialRace::Effects DialRace::opened(size_t index) {
  if (over_ || closed_.contains(index)) return {};
  if (winner_) return winner_ == index ? Effects() : Effects{Close{index}};
  winner_ = index;
  Effects effects{Adopt{index}};
  for (size_t other = 0; other < dialed_; other++) {
    if (other != index && !closed_.contains(other)) effects.push_back(Close{other});
  }
  return effects;
}

DialRace::Effects DialRace::closed(size_t index, const std::string& reason) {
  if (over_ || !closed_.insert(index).second) return {};
  if (winner_) return winner_ == index ? lose(reason) : Effects();
  if (dialed_ < addresses_.size()) return dialNext();
  return closed_.size() == addresses_.size() ? lose(reason) : Effects();
}

DialRace::Effects DialRace::dialNext() { return dialed_ < addresses_.size() ? Effects{Dial{dialed_++}} : Effects(); }

DialRace::Effects DialRace::lose(const std::string& reason) {
  over_ = true;
  return {Lost{reason}};
}

}  // namespace PlimCore
