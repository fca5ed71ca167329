#pragma once

#include "Base/Files/Files.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "plim-host/Loop/Event.h"

namespace plim_host {

struct Launch;

/// What all services of the host are built on. It outlives them.
struct Ground {
  const Launch& launch;
  const Post post;  ///< for what the host's loop has to know
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  const Base::Clock& clock = Base::monotonicClock();
  const Base::WallClock& wall = Base::systemWallClock();
  const Base::Path folder = PlimCore::PlimFolder::path();
};

}  // namespace plim_host
