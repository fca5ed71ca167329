#include "PlimHost/Reports/ApprovalObservationSender.h"

#include <fmt/format.h>

#include "PlimCore/Settings/Policy.h"

namespace plim_host {

ApprovalObservationSender::ApprovalObservationSender(Services services)
    : services_(std::move(services)), journal_(services_.folder), task_("observations", [this] { run(); }) {}

void ApprovalObservationSender::add(const Observation& observation) {
  keep(observation);
  Base::Monitor::Hold hold(monitor_);
  added_++;
  hold.changed();
}

bool ApprovalObservationSender::keep(const Observation& observation) {
  const std::string identity = observation.identity();
  try {
    journal_.record(observation);
    Base::Monitor::Hold hold(monitor_);
    unwritten_.erase(identity);
    return true;
  } catch (const std::exception& error) {
    {
      Base::Monitor::Hold hold(monitor_);
      unwritten_.emplace(identity, observation);
    }
    problem(identity, std::string("not on disk; retained in memory: ") + error.what());
    return false;
  }
}

void ApprovalObservationSender::run() {
  while (!Base::currentStop().stop_requested()) {
    uint64_t known = 0;
    {
      Base::Monitor::Hold hold(monitor_);
      known = added_;
    }
    const bool isDone = flush();
    Base::Monitor::Hold hold(monitor_);
    auto isNew = [&]() HOLDING(monitor_) { return added_ != known; };
    if (isDone) {
      hold.wait(isNew);
    } else {
      const Base::Clock& clock = services_.clock;
      hold.wait(clock, clock.now() + services_.policy.approvalObservationRetrySeconds, isNew);
    }
  }
}

bool ApprovalObservationSender::flush() {
  std::map<std::string, Observation> unwritten;
  {
    Base::Monitor::Hold hold(monitor_);
    unwritten = unwritten_;
  }
  bool isDone = true;
  for (const auto& [identity, each] : unwritten) isDone = keep(each) && isDone;

  std::vector<Observation> pending;
  try {
    pending = journal_.pending([&](const std::string& text) { services_.line.log("approval observation: " + text); });
  } catch (const std::exception& error) {
    problem("journal", std::string("cannot read pending evidence: ") + error.what());
    return false;
  }
  for (const Observation& each : pending) {
    if (Base::currentStop().stop_requested()) return false;
    if (!each.hasBuild()) {
      problem(each.identity(), "missing/invalid PlimCommit; evidence retained locally");
      continue;
    }
    isDone = deliver(each) && isDone;
  }
  return isDone;
}

bool ApprovalObservationSender::deliver(const Observation& each) {
  const PlimCore::Policy& policy = services_.policy;
  try {
    ReportLine::check(policy.approvalObservationURL);
    if (!key_) key_ = services_.line.key(policy.pulseKeyItem);
    const System::HTTPS::Response answer = services_.line.post({.url = policy.approvalObservationURL,
                                                                .body = Base::toJSON(each).encoded(),
                                                                .seconds = policy.pulseTimeoutSeconds},
                                                               *key_);
    if (answer.status == 401) key_.reset();
    if (!journal_.acknowledge(each, {answer.status, answer.body})) {
      problem(each.identity(), fmt::format("no matching storage ACK (HTTP {}); retained", answer.status));
      return false;
    }
  } catch (const std::exception& error) {
    problem(each.identity(), std::string("not delivered; retained (") + error.what() + ")");
    return false;
  }
  {
    Base::Monitor::Hold hold(monitor_);
    problems_.erase(each.identity());
  }
  services_.line.log(fmt::format("approval observation: stored event={} route={} phase={} outcome={}", each.eventId,
                                 Base::textOf(each.route), Base::textOf(each.phase), Base::textOf(each.outcome)));
  return true;
}

void ApprovalObservationSender::problem(const std::string& of, const std::string& text) {
  {
    Base::Monitor::Hold hold(monitor_);
    std::string& last = problems_[of];
    if (last == text) return;
    last = text;
  }
  services_.line.log("approval observation: " + of + ": " + text);
}

}  // namespace plim_host
