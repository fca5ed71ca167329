#pragma once

#include <memory>

#include "Base/Files/Files.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Owner/OwnerTurns.h"
#include "PlimHost/Service/ServicesFile.h"
#include "System/HTTPS/Client.h"
#include "plim-host/Loop/Event.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

struct Launch;

/// What all services of the host are built on. It outlives them.
struct Ground {
  const Launch& launch;
  const Post post;  ///< for what the host's loop has to know
  const std::unique_ptr<const ServicesFile::Outside> outside =
      std::make_unique<ServicesFile::Outside>(ServicesFile::load());
  const PlimCore::Policy& policy = outside->settings;
  const System::HTTPS::Client web{outside->authorities};
  const Base::Clock& clock = Base::monotonicClock();
  const Base::WallClock& wall = Base::systemWallClock();
  const Base::Path folder = PlimCore::PlimFolder::path();
  const std::unique_ptr<OwnerTurns> ownerTurns = std::make_unique<OwnerTurns>();
};

}  // namespace plim_host
