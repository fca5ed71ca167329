#pragma once

#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace PlimCore {

struct CorePolicy;

/// How a device keeps its link to the host: when it dials again, and when the person sees that it tries. It does
/// nothing itself: each event gives what is to be done. Times are seconds on one clock.
class LinkMachine {
 public:
  struct Reconnecting {
    double since = 0;
    int attempt = 0;      ///< dials that failed
    double nextDial = 0;  ///< infinity while one is under way
    bool operator==(const Reconnecting&) const = default;
  };
  struct Closed {
    bool operator==(const Closed&) const = default;
  };
  struct Connected {
    bool operator==(const Connected&) const = default;
  };
  /// The app is in the background.
  struct Away {
    bool operator==(const Away&) const = default;
  };
  using State = std::variant<Closed, Reconnecting, Connected, Away>;

  enum class Event { open, close, tick, background, foreground, connected, lost };
  enum class Effect { dial, showReconnecting, hideStatus, hangUp };
  using Effects = std::vector<Effect>;

  /// The settings outlive it.
  explicit LinkMachine(const CorePolicy& policy) : policy_(policy) {}

  Effects handle(Event event, double now);

  const State& state() const { return state_; }
  bool statusShown() const { return statusShown_; }

 private:
  Effects redial(double now);
  Effects handleReconnecting(Reconnecting& state, Event event, double now);
  void showWhenLong(const Reconnecting& state, double now, Effects& effects);
  Effects leave(State next);

  const CorePolicy& policy_;
  State state_;
  bool statusShown_ = false;
};

/// Why a link counts as lost; missing while it does not. `heard`: the host has said something on it.
std::optional<std::string> linkLoss(bool heard, double quietFor, const CorePolicy& policy);

}  // namespace PlimCore
