#include <algorithm>

#include "Base/Threads/Task.h"
#include "PlimCore/Outline/IDRun.h"
#include "PlimCore/Records/AgentCall.h"
#include "PlimCore/Session/SessionCore.h"
#include "PlimCore/Settings/CorePolicy.h"

/// Shell commands that go on after the call that began them.
namespace PlimCore {
namespace {

/// The final output, also in a call that was taken back.
ShellOutput stop(ShellJob& job, ShellEnd by) {
  constexpr double patience = 60;  // it was killed long before
  const auto scope = Base::stoppingWith({});
  job.end(by);
  return job.output(patience);
}

}  // namespace

SessionCore::ShellAnswer SessionCore::shell(const Request& request) {
  const double start = services_.clock.now();
  double end = start + policy_.agentShellCallWait;
  auto [admission, job] = carryOut(request);
  if (!job) return {admission, std::nullopt};
  const std::string id = keep(request, job, start);
  ShellOutput output = job->output(std::max(CallBudget::cap(end - services_.clock.now()), 0.0));
  if (request.by.isAgent() && agentsStopped()) {
    leave(id, false);
    return {{Admission::Denied{std::string(Arbiter::stopped)}}, std::nullopt};  // what it wrote is not read now
  }
  const bool isTakenBack = output.running && Base::currentStop().stop_requested();
  if (isTakenBack) {
    output = stop(*job, ShellEnd::client);
  }
  // Whoever lost the answer finds the command again.
  leave(id, output.running || isTakenBack || CallClient::isGone());
  if (output.running) output.job = id;
  return {admission, std::move(output)};
}

std::string SessionCore::keep(const Request& request, std::shared_ptr<ShellJob> job, double since) {
  std::string id = "sh" + std::to_string(IDRun::shared().next());
  Base::Monitor::Hold hold(monitor_);
  jobs_.push_back({id, request.by, std::move(job), request.action.as<Action::Shell>()->command, since});
  return id;
}

/// The call that began the command is over. Only one that somebody may still come for stays.
void SessionCore::leave(const std::string& id, bool isUnread) {
  std::shared_ptr<ShellJob> oldest;
  {
    Base::Monitor::Hold hold(monitor_);
    const auto kept = std::ranges::find(jobs_, id, &KeptJob::id);
    if (kept == jobs_.end()) return;  // it was read meanwhile
    if (!isUnread && !kept->isTold) {
      jobs_.erase(kept);
      return;
    }
    kept->inCall = false;
    oldest = makeRoom(kept->owner);
  }
  if (oldest) oldest->end(ShellEnd::room);
}

/// The command that has to end so that its agent has no more running than it may; none of another agent does. What
/// became of it can still be read, as of others that ended, unless there are too many of those.
std::shared_ptr<ShellJob> SessionCore::makeRoom(const Actor& owner) {
  const auto oldestBeyond = [&](std::vector<KeptJob>& jobs, bool running) {
    const auto its = [&](const KeptJob& each) {
      return !each.inCall && each.owner.party() == owner.party() && each.owner.identity() == owner.identity() &&
             each.job->isRunning() == running;
    };
    const bool tooMany = std::ranges::count_if(jobs, its) > policy_.agentShellJobsKept;
    return tooMany ? std::ranges::find_if(jobs, its) : jobs.end();
  };
  if (const auto unread = oldestBeyond(jobs_, false); unread != jobs_.end()) jobs_.erase(unread);
  const auto first = oldestBeyond(jobs_, true);
  return first != jobs_.end() ? first->job : nullptr;
}

std::vector<SessionCore::OpenJob> SessionCore::shellJobs(const Actor& by, bool tells) {
  std::vector<OpenJob> open;
  Base::Monitor::Hold hold(monitor_);
  for (KeptJob& each : jobs_) {
    if (each.owner.party() != by.party()) continue;
    each.isTold = each.isTold || tells;
    open.push_back({each.id, each.command, services_.clock.now() - each.since, each.job->isRunning()});
  }
  return open;
}

std::optional<ShellOutput> SessionCore::shellJob(const std::string& id, const Actor& by, bool stops) {
  auto its = [&](const KeptJob& each) { return each.id == id && each.owner.party() == by.party(); };
  std::shared_ptr<ShellJob> job;
  {
    Base::Monitor::Hold hold(monitor_);
    auto found = std::ranges::find_if(jobs_, its);
    if (found == jobs_.end()) return std::nullopt;
    job = found->job;
  }
  ShellOutput output = stops ? stop(*job, ShellEnd::agent) : job->output(CallBudget::cap(policy_.agentShellCallWait));
  if (output.running) {
    output.job = id;
    return output;
  }
  Base::Monitor::Hold hold(monitor_);
  std::erase_if(jobs_, its);
  return output;
}

}  // namespace PlimCore
