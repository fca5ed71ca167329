#include "PlimHost/Person/NeedsFile.h"

#include "Base/Time/Clock.h"

namespace plim_host {

std::vector<PlimCore::PlimNeed> loadNeeds(const ListFile<PlimCore::PlimNeed>& file, const Base::Clock& clock,
                                          const Base::WallClock& wall,
                                          const std::function<void(const std::string&)>& log) {
  constexpr double calendar = 1.6e9;  // since 1970; no time of the calendar that can stand here is earlier
  auto move = [&](double& at) {
    const double running = clock.now();
    if (at >= 0 && at < calendar && at <= running) at += wall.since1970() - running;
  };
  const std::vector<PlimCore::PlimNeed> kept = file.load();
  std::vector<PlimCore::PlimNeed> needs = kept;
  for (PlimCore::PlimNeed& need : needs) {
    move(need.at);
    if (need.answeredAt) move(*need.answeredAt);
  }
  if (needs == kept) return needs;
  log(file.name() + ": dates kept from the host clock moved to the calendar");
  file.save(needs);
  return needs;
}

}  // namespace plim_host
