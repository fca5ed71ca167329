#pragma once

#include <functional>
#include <memory>

#include "PlimLink/QUICLink.h"
#include "plim-host/Host/Event.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

struct Launch;
class ReviewLetters;

/// How devices reach this host: the listener for their links, and the ways to it from outside.
class DeviceLine {
 public:
  using Link = std::shared_ptr<PlimLink::QUICLink>;
  /// Takes what happens on a device's link, one thing at a time and in order, on the host's loop. The device may say
  /// more once the event is let go. `Closed` is the last event of a link.
  using OnLink = std::function<void(Host&, const Link&, const PlimLink::LinkEvent&)>;

  /// References outlive it. Ends the process when its ports cannot be opened.
  struct Services {
    const PlimCore::Policy& policy;
    const Launch& launch;
    Post post;
    OnLink onLink;
    ReviewLetters& letters;
  };
  explicit DeviceLine(const Services& services);
  /// Says farewell to all links.
  ~DeviceLine();

  /// Tells the host's state what it needs to know of the line; once, before its loop runs.
  void joins(Host& host);

 private:
  class Outside;

  void listen(const Services& services);

  std::unique_ptr<System::QUIC::Port> listener_;
  std::unique_ptr<Outside> outside_;
};

}  // namespace plim_host
