#include "PlimCore/Session/AgentWindows.h"

#include "PlimCore/Shared/Errors.h"

namespace PlimCore {

std::optional<uint32_t> AgentWindows::Step::opened() const {
  std::optional<uint32_t> only;
  for (const auto& [number, touched] : after.all) {
    if (!opens || before.all.contains(number)) continue;
    if (only) return std::nullopt;
    only = number;
  }
  return only;
}

bool AgentWindows::Work::isPersons(uint32_t window, const AppWindows& now) const {
  const auto own = steps.find(window);
  return now.touched(window) > (own == steps.end() ? AppWindows::never : own->second);
}

std::optional<uint32_t> AgentWindows::last(const Place& place, const AppWindows& now) const {
  const auto found = works_.find(place);
  const bool isThere = found != works_.end() && now.all.contains(found->second.window);
  return isThere ? std::optional(found->second.window) : std::nullopt;
}

void AgentWindows::check(const Place& place, const AppWindows& now) const {
  const auto found = works_.find(place);
  if (found == works_.end() || !now.keyboard || now.keyboard == found->second.window) return;
  const Work& work = found->second;
  const bool wasThere = work.others.contains(*now.keyboard);
  // Where its own window was closed, the agent goes on in the one behind.
  const bool isOther = wasThere ? last(place, now) || work.isPersons(*now.keyboard, now) : now.lastTouched() >= work.at;
  if (isOther) throw FocusChanged(place.second, place.second, 0);
}

void AgentWindows::check(const Place& place, const AppWindows& now, uint32_t window) const {
  const auto found = works_.find(place);
  if (found == works_.end() || window == found->second.window) return;
  const Work& work = found->second;
  const bool wasBeside = work.others.contains(window) && last(place, now);
  if (wasBeside || work.isPersons(window, now)) throw FocusChanged(place.second, place.second, 0);
}

void AgentWindows::note(const Place& place, const Step& step, double at) {
  constexpr size_t most = 200;
  if (works_.size() >= most && !works_.contains(place)) works_.clear();
  Work& work = works_[place];
  const AppWindows& after = step.after;
  // What it opened may have come up behind the person's, or they went back there at once.
  const std::optional<uint32_t> opened = step.opened();
  const std::optional<uint32_t> in = opened ? opened : step.aimed ? step.aimed : step.before.keyboard;
  // What came to the front while the person did something there may be theirs.
  const bool isPersonThere = after.lastTouched() >= step.began;
  bool hasLed = after.keyboard && after.keyboard != step.before.keyboard && !isPersonThere;
  if (hasLed && in && !after.all.contains(*in) && step.before.all.contains(*after.keyboard)) {
    hasLed = !work.isPersons(*after.keyboard, after);  // it closed its own, and theirs was behind
  }
  const std::optional<uint32_t> window = !opened && (hasLed || !in) ? after.keyboard : in;
  if (!window || (!in && isPersonThere)) return void(works_.erase(place));
  if (in) work.steps[*in] = at;
  work.steps[*window] = at;
  work.window = *window;
  work.at = at;
  work.others.clear();
  for (const auto& [number, touched] : after.all) {
    // One that the step brought up may get the keyboard only later.
    const bool isItsOwn = !step.before.all.contains(number) && !isPersonThere;
    if (number != *window && !isItsOwn) work.others.insert(number);
  }
}

}  // namespace PlimCore
