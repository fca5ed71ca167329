#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"

namespace PlimCore {
struct ToolPolicy;
}

namespace PlimMCP {

/// Other machines can only ask to pair while the person has opened this window, one at a time. It closes by itself. Any
/// thread may use it.
class PairWindow {
 public:
  /// Stands for the pairing card that is out.
  struct Ticket {
    int64_t id = 0;
    bool operator==(const Ticket&) const = default;
  };
  enum class Refusal { notOpen, busy, cooling, wrongNumber };

  /// All of them outlive the window. Limits count on the clock; the wall clock dates new pairs.
  PairWindow(const PlimCore::ToolPolicy& policy, const Base::Clock& clock, const Base::WallClock& wallClock)
      : policy_(policy), clock_(clock), wallClock_(wallClock) {}

  void open();
  void close();
  bool isOpen() const;
  /// Since 1970.
  double now() const { return wallClock_.since1970(); }

  /// Makes the challenge the only good one, and gives it back; missing while the window is closed.
  std::optional<std::string> issueChallenge(std::string challenge);
  /// Whether it is the good one. Either way there is none afterwards.
  bool takeChallenge(const std::string& challenge);

  /// How many seconds it lets no card out, after the last ones.
  double cooling() const;
  /// Lets one pairing card out.
  std::variant<Ticket, Refusal> admit();
  void end(const Ticket& ticket);
  /// The person picked a number that the other machine does not show.
  void wrongNumber();

 private:
  struct Challenge {
    std::string value;
    double until = 0;
  };
  bool isOpen(double now) const HOLDING(monitor_) { return now < openUntil_; }
  double cooling(double now) const HOLDING(monitor_);

  const PlimCore::ToolPolicy& policy_;
  const Base::Clock& clock_;
  const Base::WallClock& wallClock_;
  mutable Base::Monitor monitor_;
  double openUntil_ GUARDED_BY(monitor_) = -std::numeric_limits<double>::infinity();
  int64_t wrong_ GUARDED_BY(monitor_) = 0;           // numbers since it was opened
  std::optional<int64_t> out_ GUARDED_BY(monitor_);  // the card
  int64_t next_ GUARDED_BY(monitor_) = 1;
  double lastEnd_ GUARDED_BY(monitor_) = -std::numeric_limits<double>::infinity();
  std::vector<double> cards_ GUARDED_BY(monitor_);  // when each of the last hour came, the oldest first
  std::optional<Challenge> challenge_ GUARDED_BY(monitor_);
};
constexpr auto textsOf(PairWindow::Refusal) {
  using enum PairWindow::Refusal;
  return Base::texts<PairWindow::Refusal>(
      {{notOpen, "not_open"}, {busy, "busy"}, {cooling, "cooling"}, {wrongNumber, "wrong_number"}});
}

}  // namespace PlimMCP
