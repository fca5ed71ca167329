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

  static constexpr double smallFirst = 0.25;

  /// A picture is on its way to the links.
  void encoded();
  /// It was given to these; another device could not take it, since one before it got lost.
  void sent(Links links, bool someFellBehind);
  /// Devices begin to look; with one that is far away the first picture is a small one.
  void begin(bool isFar);
  /// Returns once the devices can take the next one, or some time later: one on a bad line must not stop all others.
  /// Gives the share of the usual size that the next one may have.
  double waitForRoom();
  /// Nobody waits any more.
  void end();

 private:
  static constexpr double firstGrowth = 4;  ///< seconds on a line that has room

  Base::Monitor monitor_;
  int underWay_ GUARDED_BY(monitor_) = 0;
  bool ended_ GUARDED_BY(monitor_) = false;
  Links links_ GUARDED_BY(monitor_);
  bool fellBehind_ GUARDED_BY(monitor_) = false;
  double share_ GUARDED_BY(monitor_) = 1;
  double waited_ GUARDED_BY(monitor_) = 0;  ///< seconds, since `judgedAt_`
  double judgedAt_ GUARDED_BY(monitor_) = 0, changedAt_ GUARDED_BY(monitor_) = 0;
  double growsAfter_ GUARDED_BY(monitor_) = firstGrowth;
  bool grew_ GUARDED_BY(monitor_) = false;

  void judge(double now, double waited) HOLDING(monitor_);
};

}  // namespace plim_host
