#include "PlimCore/Reach/PathTable.h"

#include <algorithm>
#include <limits>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

constexpr double never = -std::numeric_limits<double>::infinity();

BASE_FIELDS(Endpoint) {
  field("host", it.host);
  field("port", it.port);
  field("relayed", it.relayed);
}

PathTable::Effects PathTable::add(const Endpoint& endpoint, PathKind kind, double now) {
  paths_.try_emplace(endpoint, Path{.kind = kind, .rttMs = {}, .trustedUntil = never, .nextProbe = now})
      .first->second.nextProbe = now;
  return tick(now);
}

PathTable::Effects PathTable::tick(double now) {
  Effects effects;
  std::erase_if(sent_, [&](const auto& each) { return now - each.second.at >= policy_.pathTrustFor; });
  for (auto each = paths_.begin(); each != paths_.end();) {
    auto& [endpoint, path] = *each;
    const bool isTrusted = now < path.trustedUntil;
    if (!isTrusted && path.unanswered >= policy_.pathProbeTries) {
      each = paths_.erase(each);
      continue;
    }
    if (path.nextProbe <= now) {
      sent_[nextTx_] = {endpoint, now};
      path.unanswered++;
      path.nextProbe = now + (isTrusted ? policy_.pathKeepalive : policy_.pathProbeRetry);
      effects.push_back(Probe{endpoint, nextTx_++});
    }
    ++each;
  }
  choose(now, effects);
  return effects;
}

PathTable::Effects PathTable::pong(uint64_t tx, const Endpoint& from, double now) {
  Effects effects;
  const auto sent = sent_.find(tx);
  const auto path = paths_.find(from);
  if (sent == sent_.end() || sent->second.to != from || path == paths_.end()) return effects;
  const double sentAt = sent->second.at;
  sent_.erase(sent);
  path->second = {.kind = path->second.kind,
                  .rttMs = (now - sentAt) * 1000,
                  .trustedUntil = now + policy_.pathTrustFor,
                  .nextProbe = sentAt + policy_.pathKeepalive};
  choose(now, effects);
  return effects;
}

PathTable::Effects PathTable::heard(const Endpoint& from, double now) {
  Effects effects;
  if (!follows_ || lastHeard_ == from) return effects;
  lastHeard_ = from;
  choose(now, effects);
  return effects;
}

PathTable::Effects PathTable::restart(double now) {
  Effects effects;
  for (auto& [endpoint, path] : paths_) {
    path.trustedUntil = never;
    path.unanswered = 0;
  }
  sent_.clear();
  choose(now, effects);
  return effects;
}

std::optional<PathKind> PathTable::currentKind() const {
  const auto found = current_ ? paths_.find(*current_) : paths_.end();
  return found == paths_.end() ? std::nullopt : std::optional(found->second.kind);
}

std::optional<double> PathTable::nextWake() const {
  std::optional<double> next;
  const auto sooner = [&](double moment) { next = std::min(next.value_or(moment), moment); };
  for (const auto& [endpoint, path] : paths_) {
    sooner(path.nextProbe);
    if (current_ == endpoint) sooner(path.trustedUntil);
  }
  return next;
}

const PathTable::Path* PathTable::usable(const std::optional<Endpoint>& endpoint, double now) const {
  const auto found = endpoint ? paths_.find(*endpoint) : paths_.end();
  const bool works = found != paths_.end() && found->second.rttMs && now < found->second.trustedUntil;
  return works ? &found->second : nullptr;
}

std::optional<Endpoint> PathTable::best(double now) const {
  const std::pair<const Endpoint, Path>* best = nullptr;
  const auto rank = [](const Path& path) { return std::pair(path.kind, *path.rttMs); };
  for (const auto& each : paths_) {
    if (usable(each.first, now) && (!best || rank(each.second) < rank(best->second))) best = &each;
  }
  return best ? std::optional(best->first) : std::nullopt;
}

std::optional<Endpoint> PathTable::target(double now) const {
  if (follows_ && usable(lastHeard_, now)) return lastHeard_;
  const std::optional<Endpoint> best = this->best(now);
  const Path* current = usable(current_, now);
  if (!current) return best;
  const Path& other = paths_.at(*best);
  const bool isNearlyAsGood =
      other.kind == current->kind && *current->rttMs <= *other.rttMs + policy_.pathSwitchMarginMs;
  return isNearlyAsGood ? current_ : best;
}

void PathTable::choose(double now, Effects& effects) {
  std::optional<Endpoint> next = target(now);
  if (next == current_) return;
  current_ = std::move(next);
  effects.push_back(Use{current_});
}

}  // namespace PlimCore
