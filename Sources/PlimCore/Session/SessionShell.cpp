#include <algorithm>

#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/Policy.h"

/// Shell commands that go on after the call that began them.
namespace PlimCore {

SessionCore::ShellAnswer SessionCore::shell(const Request& request) {
  double end = services_.clock.now() + policy_.agentShellCallWait;
  auto [admission, job] = carryOut(request);
  if (!job) return {admission, std::nullopt};
  ShellOutput output = job->output(std::max(CallBudget::cap(end - services_.clock.now()), 0.0));
  if (request.by.isAgent() && agentsStopped()) {
    return {{Admission::Denied{std::string(Arbiter::stopped)}}, std::nullopt};  // what it wrote is not read now
  }
  if (output.running) output.job = keep(request, job);
  return {admission, std::move(output)};
}

std::string SessionCore::keep(const Request& request, std::shared_ptr<ShellJob> job) {
  std::string id = "sh" + std::to_string(IDRun::shared().next());
  std::shared_ptr<ShellJob> oldest;
  {
    Base::Monitor::Hold hold(monitor_);
    const Actor owner = request.by.party();
    jobs_.push_back({id, owner, std::move(job)});
    auto its = [&](const KeptJob& each) { return each.owner == owner; };
    if (std::ranges::count_if(jobs_, its) > policy_.agentShellJobsKept) {
      auto first = std::ranges::find_if(jobs_, its);
      oldest = first->job;
      jobs_.erase(first);
    }
  }
  if (oldest) stopping_.start([oldest] { oldest->stop(); });
  return id;
}

std::optional<ShellOutput> SessionCore::shellJob(const std::string& id, const Actor& by, bool stop) {
  auto its = [&](const KeptJob& each) { return each.id == id && each.owner == by.party(); };
  std::shared_ptr<ShellJob> job;
  {
    Base::Monitor::Hold hold(monitor_);
    auto found = std::ranges::find_if(jobs_, its);
    if (found == jobs_.end()) return std::nullopt;
    job = found->job;
  }
  ShellOutput output = stop ? job->stop() : job->output(CallBudget::cap(policy_.agentShellCallWait));
  if (output.running) {
    output.job = id;
  } else {
    Base::Monitor::Hold hold(monitor_);
    std::erase_if(jobs_, its);
  }
  return output;
}

}  // namespace PlimCore
