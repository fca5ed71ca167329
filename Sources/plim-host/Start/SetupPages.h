#pragma once

#include "PlimWords/Phrase.h"
#include "plim-host/OwnWindows/GuideWindows.h"

namespace plim_host {

/// How far this machine is with what a phone and agents need.
struct SetupState {
  bool screen = false;    ///< pictures can be taken, and keys and clicks made
  bool input = false;     ///< other programs tell what they show
  bool service = false;   ///< the host starts at login
  size_t devices = 0;     ///< that are paired
  std::string note = {};  ///< what came of the last step
};

/// The steps, by their places.
enum class SetupStep { screen, input, service, phone };

SetupPage setupPage(const SetupState& state, PlimWords::Lang lang);

}  // namespace plim_host
