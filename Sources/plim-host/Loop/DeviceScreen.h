#pragma once

#include <cstdint>
#include <string>

#include "PlimProtocol/Messages/MessageKind.h"
#include "PlimProtocol/Messages/SessionMessages.h"

namespace plim_host {

struct Client;
struct Host;

/// A message of a paired device, on the host's loop. Nothing that deals with it waits.
struct DeviceMessage {
  Host& host;
  uint64_t link;
  Client& client;
  PlimProtocol::MessageKind kind;
  const std::string& payload;
};

/// The desktop as devices see and work it: the picture that they get, the lists of windows and applications, and the
/// person's input. The host's loop alone calls it.
class DeviceScreen {
 public:
  virtual ~DeviceScreen() = default;

  /// A paired device has come: it hears how things stand.
  virtual void greet(Host& host, Client& client) = 0;
  /// `action`, `pointer`, `scroll`, `key`, `selectSource`, `launchApp` or `changeSettings`, from a device that may.
  virtual void take(const DeviceMessage& message) = 0;
  /// Whether any device shows the picture now.
  virtual void watched(Host& host, bool anybody) = 0;
  /// The device that drove the desktop is gone, or another one drives it from now on: what it held down is called off,
  /// and let go.
  virtual void letGo() = 0;
  /// The device that drives the desktop is not heard: what would go on without it ends.
  virtual void fellSilent() = 0;
  /// The window that devices see alone; 0 while they see a display or nothing. Any thread.
  virtual uint32_t shown() const = 0;
  /// Gives the keyboard to what devices see, as before the person's keys, and waits for it. Any thread.
  virtual void comeToFront() = 0;
  /// The window of ours that took no input of a device the last time; 0 for none. Any thread.
  virtual uint32_t inTheWay() const = 0;
  /// The next picture is to be a keyframe.
  virtual void requestKeyframe() = 0;
  /// The host has read its windows and displays anew.
  virtual void listed(Host& host) = 0;

  // The person's choices; `who` made them, in the words of the log.
  virtual void changeQuality(Host& host, PlimProtocol::StreamQuality quality, const std::string& who) = 0;
  virtual void askAgentScreen(Host& host, bool on, const std::string& who) = 0;
  virtual void setAgentScreenAutomatic(Host& host, bool on) = 0;
};

}  // namespace plim_host
