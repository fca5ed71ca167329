#pragma once

#include <string>
#include <string_view>
#include <variant>

namespace PlimCore {

namespace PlimBrowser {

/// Why the agent browser does not take an action.
enum class Refusal { remoteDoor, elementsOnly, notThere, uploadOff };
std::string_view reason(Refusal refusal);

}  // namespace PlimBrowser

/// The verdict on one action.
struct Admission {
  /// The person is using the desktop; it may be tried again after `until` on the host's clock.
  struct PausedForHuman {
    double until;
    bool operator==(const PausedForHuman&) const = default;
  };
  struct Denied {
    std::string reason;
    bool operator==(const Denied&) const = default;
  };
  struct BrowserRefused {
    PlimBrowser::Refusal refusal;
    bool operator==(const BrowserRefused&) const = default;
  };
  /// Another agent holds the screen, for `freeIn` seconds at most.
  struct ScreenBusy {
    std::string name;
    double freeIn;
    bool operator==(const ScreenBusy&) const = default;
  };
  struct Allow {
    bool operator==(const Allow&) const = default;
  };
  struct NeedsConfirmation {
    bool operator==(const NeedsConfirmation&) const = default;
  };
  /// The person declined.
  struct NotApproved {
    bool operator==(const NotApproved&) const = default;
  };
  /// The person has not answered yet.
  struct StillAsking {
    bool operator==(const StillAsking&) const = default;
  };

  std::variant<PausedForHuman, Denied, BrowserRefused, ScreenBusy, Allow, NeedsConfirmation, NotApproved, StillAsking>
      value;

  template <class Case>
  const Case* as() const {
    return std::get_if<Case>(&value);
  }
  bool allows() const { return as<Allow>() != nullptr; }
  /// The person or another agent has the screen; the same action may run a little later.
  bool heldBack() const { return as<PausedForHuman>() || as<ScreenBusy>(); }

  bool operator==(const Admission&) const = default;
};

}  // namespace PlimCore
