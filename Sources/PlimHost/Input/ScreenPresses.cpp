#include "PlimHost/Input/ScreenPresses.h"

#include "PlimCore/Admission/Surface.h"
#include "PlimCore/Shell/ShellJob.h"

namespace plim_host {

void ScreenPresses::byPerson() {
  std::lock_guard hold(lock_);
  last_ = clock_.now();
}

void ScreenPresses::started(std::string_view command, std::weak_ptr<PlimCore::ShellJob> job) {
  if (!PlimCore::touchesScreen(command, policy_)) return;
  std::lock_guard hold(lock_);
  jobs_.push_back(std::move(job));
}

bool ScreenPresses::arePersons() {
  constexpr double moment = 1;  // seconds from the press until it is let go
  std::lock_guard hold(lock_);
  std::erase_if(jobs_, [](const auto& each) {
    const std::shared_ptr<PlimCore::ShellJob> job = each.lock();
    return !job || !job->output(0).running;
  });
  return jobs_.empty() || clock_.now() - last_ < moment;
}

}  // namespace plim_host
