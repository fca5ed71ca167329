#pragma once

#include "PlimWords/Phrase.h"
#include "plim-host/OwnWindows/GuideWindows.h"

namespace plim_host {

/// How far this machine is with what a phone and agents need.
struct SetupState {
  /// Where agents elsewhere come in, by way of a service.
  struct Door {
    std::string service;  ///< as texts name it
    bool on = false;
    std::optional<std::string> url;      ///< once it is open
    std::optional<std::string> problem;  ///< why it is not
  };

  bool movedAside = false;                  ///< the application lies where it may soon be gone
  bool screen = false;                      ///< pictures can be taken, and keys and clicks made
  bool input = false;                       ///< other programs tell what they show
  bool service = false;                     ///< the host starts at login
  std::optional<std::string> failing = {};  ///< the host ended and waits for its next start: the log that tells why
  size_t devices = 0;                       ///< that are paired
  std::optional<Door> door = {};            ///< missing without such a service
  /// A host that somebody started by hand, such as in a terminal: this program, or another.
  enum class ByHand { none, own, other } byHand = ByHand::none;
  std::string note = {};  ///< what came of the last step
};

enum class SetupStep { move, screen, input, service, phone, door };
/// The steps that the page of that state has, from its first.
SetupStep firstStep(const SetupState& state);

/// Opens the dialog in which Claude takes the door as a connector; missing when it is no address for that.
std::optional<std::string> connectorLink(const std::string& door);

SetupPage setupPage(const SetupState& state, PlimWords::Lang lang);

}  // namespace plim_host
