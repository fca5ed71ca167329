#include <algorithm>

#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/CorePolicy.h"

/// Shell commands that go on after the call that began them.
namespace PlimCore {

SessionCore::ShellAnswer SessionCore::shell(const Request& request) {
  const double start = services_.clock.now();
  double end = start + policy_.agentShellCallWait;
  auto [admission, job] = carryOut(request);
  if (!job) return {admission, std::nullopt};
  ShellOutput output = job->output(std::max(CallBudget::cap(end - services_.clock.now()), 0.0));
  if (request.by.isAgent() && agentsStopped()) {
    return {{Admission::Denied{std::string(Arbiter::stopped)}}, std::nullopt};  // what it wrote is not read now
  }
  if (output.running && Base::currentStop().stop_requested()) {  // the agent took its call back
    output = job->stop();
    output.endedBy = ShellEnd::agent;
  }
  // Whoever lost the connection finds the command again.
  const bool isUnread = CallClient::isGone() && output.endedBy != ShellEnd::agent;
  if (output.running || isUnread) output.job = keep(request, job, start);
  return {admission, std::move(output)};
}

std::string SessionCore::keep(const Request& request, std::shared_ptr<ShellJob> job, double since) {
  std::string id = "sh" + std::to_string(IDRun::shared().next());
  std::shared_ptr<ShellJob> oldest;
  {
    Base::Monitor::Hold hold(monitor_);
    jobs_.push_back({id, request.by, std::move(job), request.action.as<Action::Shell>()->command, since});
    oldest = makeRoom(request.by);
  }
  if (oldest) stopping_.start([oldest] { oldest->stop(); });
  return id;
}

/// The command that has to end so that its agent has no more than it may; none of another agent does. Its agent can
/// still read what became of it, unless it left too many of those unread.
std::shared_ptr<ShellJob> SessionCore::makeRoom(const Actor& owner) {
  auto oldest = [&](std::vector<KeptJob>& jobs, bool ended) {
    auto its = [&](const KeptJob& each) {
      return each.madeRoom == ended && each.owner.party() == owner.party() && each.owner.identity() == owner.identity();
    };
    const bool tooMany = std::ranges::count_if(jobs, its) > policy_.agentShellJobsKept;
    return tooMany ? std::ranges::find_if(jobs, its) : jobs.end();
  };
  const auto first = oldest(jobs_, false);
  if (first == jobs_.end()) return nullptr;
  first->madeRoom = true;
  std::shared_ptr<ShellJob> job = first->job;
  if (const auto unread = oldest(jobs_, true); unread != jobs_.end()) jobs_.erase(unread);
  return job;
}

std::vector<SessionCore::OpenJob> SessionCore::shellJobs(const Actor& by) const {
  std::vector<KeptJob> kept;
  {
    Base::Monitor::Hold hold(monitor_);
    std::ranges::copy_if(jobs_, std::back_inserter(kept),
                         [&](const KeptJob& each) { return each.owner.party() == by.party(); });
  }
  std::vector<OpenJob> open;
  for (const KeptJob& each : kept) {
    open.push_back({each.id, each.command, services_.clock.now() - each.since, each.job->output(0).running});
  }
  return open;
}

std::optional<ShellOutput> SessionCore::shellJob(const std::string& id, const Actor& by, bool stop) {
  auto its = [&](const KeptJob& each) { return each.id == id && each.owner.party() == by.party(); };
  KeptJob kept;
  {
    Base::Monitor::Hold hold(monitor_);
    auto found = std::ranges::find_if(jobs_, its);
    if (found == jobs_.end()) return std::nullopt;
    kept = *found;
  }
  const bool wasRunning = stop && kept.job->output(0).running;
  ShellOutput output = stop ? kept.job->stop() : kept.job->output(CallBudget::cap(policy_.agentShellCallWait));
  if (wasRunning) output.endedBy = ShellEnd::agent;
  if (output.running) {
    output.job = id;
    return output;
  }
  if (kept.madeRoom) output.endedBy = ShellEnd::room;
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(jobs_, its);
  return output;
}

}  // namespace PlimCore
