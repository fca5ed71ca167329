#pragma once

#include "PlimLink/QUICLink.h"

/// A phone in a tunnel: it counts as connected until the host gives it up.
struct SilentLink : PlimLink::VideoTransport {
  void sendControl(PlimProtocol::MessageKind, std::string_view) override {}
  void sendVideo(const PlimProtocol::VideoFrame&) override {}
  int64_t backlogBytes() const override { return 0; }
  double silence() const override { return silent; }
  void close() override {}

  double silent = 30;
};
