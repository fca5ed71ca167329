#pragma once

#include "System/QUIC/QUIC.h"

/// A listener that takes whatever comes, from friends.
struct OpenDoor final : System::QUIC::Doorkeeper {
  System::QUIC::Verdict judge(std::string_view, const System::Address&) const override { return {.welcome = true}; }
  System::QUIC::Standing standing(const System::Address&) const override { return System::QUIC::Standing::trusted; }
};
