#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>

#include "Base/Threads/Monitor.h"
#include "plim-host/Loop/Event.h"

namespace plim_host {

/// Has each device's events wait for one another, one of them at a time before the loop: a device that sends without a
/// pause holds up itself alone. Any thread.
class LinkTurns {
 public:
  explicit LinkTurns(Post post) : turns_(std::make_shared<Turns>()) { turns_->post = std::move(post); }

  /// The loop gets the events of a link in this order.
  void put(uint64_t link, Event event);

 private:
  struct Turns : std::enable_shared_from_this<Turns> {
    Post post;
    Base::Monitor monitor;
    std::map<uint64_t, std::deque<Event>> waiting GUARDED_BY(monitor);  ///< behind the one that the loop has

    Event inTurn(uint64_t link, Event event);
    void next(uint64_t link);
  };
  const std::shared_ptr<Turns> turns_;
};

}  // namespace plim_host
