#pragma once

#include "System/QUIC/QUIC.h"

/// A listener that takes whatever comes, from friends; only "junk" is nobody's.
struct OpenDoor final : System::QUIC::Doorkeeper {
  System::QUIC::Verdict judge(std::string_view packet, const System::Address&) const override {
    return {.welcome = packet != "junk"};
  }
  System::QUIC::Standing standing(const System::Address&) const override { return System::QUIC::Standing::trusted; }
  System::QUIC::Standing sender(std::string_view packet) const override {
    return packet == "junk" ? System::QUIC::Standing::unfinished : System::QUIC::Standing::trusted;
  }
};
