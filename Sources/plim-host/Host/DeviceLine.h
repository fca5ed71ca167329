#pragma once

#include <functional>
#include <memory>

#include "Base/Threads/Timer.h"
#include "PlimLink/QUICLink.h"
#include "plim-host/Devices/StrangerGate.h"
#include "plim-host/Loop/LinkTurns.h"

namespace plim_host {

struct Ground;
struct Host;
class ReviewComments;
class ReviewDevices;
class StopPresses;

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
    std::shared_ptr<StopPresses> stops;
    bool hasAgents = false;  ///< agents can come in
  };
  /// Ports that cannot be opened are tried again, and the person is told. Ends the process where it serves nobody else.
  explicit DeviceLine(const Services& services);
  /// Says farewell to all links.
  ~DeviceLine();

  /// The one that it has or wants.
  uint16_t port() const;

  /// Before and after the host's loop runs: the host knows where devices find it, and routers lead there.
  void joins(Host& host);
  void leaves(Host& host);

 private:
  class Outside;

  void open();
  void listen();
  void opened(Host& host);
  void tryLater(Host& host);

  const Services services_;
  LinkTurns turns_;
  StrangerGate gate_;
  std::unique_ptr<System::QUIC::Port> listener_;
  std::unique_ptr<Outside> outside_;  ///< missing while the ports are not open
  std::string problem_;               ///< why not
  Base::Timer::Alarm again_;
};

}  // namespace plim_host
