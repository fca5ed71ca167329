#pragma once

#include <functional>
#include <memory>

#include "PlimLink/QUICLink.h"
#include "plim-host/Devices/StrangerGate.h"
#include "plim-host/Host/FolderLook.h"

namespace plim_host {

struct Ground;
struct Host;
class ReviewComments;
class ReviewDevices;

/// How devices reach this host: the listener for their links, and the ways to it from outside.
class DeviceLine {
 public:
  using Link = std::shared_ptr<PlimLink::QUICLink>;
  /// Takes what happens on a device's link, in order and on the host's loop. The device may say more once the event is
  /// let go. `Closed` is a link's last event.
  using OnLink = std::function<void(Host&, const Link&, const PlimLink::LinkEvent&)>;

  /// References outlive the line.
  struct Services {
    const Ground& ground;
    OnLink onLink;
    const ReviewComments& comments;
    ReviewDevices& reviewDevices;
  };
  /// Ends the process when the ports cannot be opened.
  explicit DeviceLine(const Services& services);
  /// Says farewell to all links.
  ~DeviceLine();

  uint16_t port() const;

  /// Before and after the host's loop runs: the host knows where devices find it, and routers lead there.
  void joins(Host& host);
  void leaves(Host& host);

 private:
  class Outside;

  const Services services_;
  std::optional<FolderLook> pairings_;
  StrangerGate gate_;
  std::unique_ptr<System::QUIC::Port> listener_;
  std::unique_ptr<Outside> outside_;
};

}  // namespace plim_host
