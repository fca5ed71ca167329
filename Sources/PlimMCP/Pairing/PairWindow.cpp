#include "PlimMCP/Pairing/PairWindow.h"

#include <algorithm>

#include "PlimCore/Settings/ToolPolicy.h"

namespace PlimMCP {
namespace {

constexpr double hour = 3600;
constexpr double never = -std::numeric_limits<double>::infinity();

}  // namespace

void PairWindow::open() {
  Base::Monitor::Hold hold(monitor_);
  openUntil_ = clock_.now() + policy_.pairWindowLife;
  wrong_ = 0;
}

void PairWindow::close() {
  Base::Monitor::Hold hold(monitor_);
  openUntil_ = never;
}

bool PairWindow::isOpen() const {
  Base::Monitor::Hold hold(monitor_);
  return isOpen(clock_.now());
}

std::optional<std::string> PairWindow::issueChallenge(std::string challenge) {
  Base::Monitor::Hold hold(monitor_);
  const double now = clock_.now();
  if (!isOpen(now)) return std::nullopt;
  challenge_ = {challenge, now + policy_.pairChallengeLife};
  return challenge;
}

bool PairWindow::takeChallenge(const std::string& challenge) {
  Base::Monitor::Hold hold(monitor_);
  std::optional<Challenge> held = std::exchange(challenge_, std::nullopt);
  return held && clock_.now() < held->until && held->value == challenge;
}

double PairWindow::cooling() const {
  Base::Monitor::Hold hold(monitor_);
  return cooling(clock_.now());
}

double PairWindow::cooling(double now) const {
  const auto most = static_cast<size_t>(policy_.pairCardsPerHour);
  const double many = cards_.size() < most ? never : cards_[cards_.size() - most] + hour;
  return std::max({0.0, lastEnd_ + policy_.pairCooldown - now, many - now});
}

std::variant<PairWindow::Ticket, PairWindow::Refusal> PairWindow::admit() {
  Base::Monitor::Hold hold(monitor_);
  const double now = clock_.now();
  if (!isOpen(now)) return Refusal::notOpen;
  if (out_) return Refusal::busy;
  std::erase_if(cards_, [&](double card) { return now - card >= hour; });
  if (cooling(now) > 0) return Refusal::cooling;
  out_ = next_++;
  cards_.push_back(now);
  return Ticket{*out_};
}

void PairWindow::end(const Ticket& ticket) {
  Base::Monitor::Hold hold(monitor_);
  if (out_ != ticket.id) return;
  out_.reset();
  lastEnd_ = clock_.now();
}

void PairWindow::wrongNumber() {
  Base::Monitor::Hold hold(monitor_);
  if (++wrong_ >= policy_.pairWrongNumbers) openUntil_ = never;
}

}  // namespace PlimMCP
