#pragma once

#include <memory>
#include <vector>

#include "Base/Threads/Monitor.h"

namespace PlimLink {
class VideoTransport;
}

namespace plim_host {

/// Holds the encoder back while a device's line is full: the picture that it gets next is then the newest, and none has
/// to be left out, which would cost a keyframe. Any thread.
class PictureFlow {
 public:
  using Links = std::vector<std::weak_ptr<PlimLink::VideoTransport>>;

  /// A picture is on its way to the links.
  void encoded();
  /// It was given to these.
  void sent(Links links);
  /// Returns once the devices can take the next one, or some time later: one on a bad line must not stop all others.
  void waitForRoom();
  /// Nobody waits any more.
  void end();

 private:
  Base::Monitor monitor_;
  int underWay_ = 0;  // guarded by monitor_, as what follows
  bool ended_ = false;
  Links links_;
};

}  // namespace plim_host
