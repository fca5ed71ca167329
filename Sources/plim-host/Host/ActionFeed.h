#pragma once

#include "Base/Threads/Mailbox.h"
#include "PlimCore/Actions/Action.h"
#include "PlimCore/Actions/Actor.h"

namespace PlimCore {
class SessionCore;
}

namespace plim_host {

/// The way of a person's actions on a device to the session core: all of them, one after the other, without anybody
/// waiting.
class ActionFeed {
 public:
  explicit ActionFeed(PlimCore::SessionCore& core) : core_(core), submit_("plim.actions") {}

  void put(PlimCore::Action action, PlimCore::Actor by);

 private:
  PlimCore::SessionCore& core_;
  Base::Worker submit_;
};

}  // namespace plim_host
