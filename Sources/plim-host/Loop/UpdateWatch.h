#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Timer.h"
#include "PlimCore/Browser/KeptTabs.h"
#include "PlimCore/Upkeep/MacUpdate.h"
#include "PlimHost/Updates/AppBundle.h"

namespace plim_host {

class AppUpdater;

/// What the host knows of newer releases of itself, and does about them. Times are seconds on the monotonic clock.
struct UpdateWatch {
  struct Ready {
    int64_t build = 0;
    AppBundle application;
  };

  const AppUpdater* updater = nullptr;
  /// The tabs of the agents' browser.
  std::function<std::vector<PlimCore::KeptTab>()> tabs = [] { return std::vector<PlimCore::KeptTab>(); };

  std::optional<PlimCore::MacUpdate::Release> latest = {};  ///< the newest that the feed told of
  std::optional<double> lastLooked = {};
  bool looking = false;
  bool lookAsked = false;             ///< the person wants to know now, also where the host does not look by itself
  std::optional<Ready> ready = {};    ///< downloaded and checked
  std::optional<double> asking = {};  ///< since when the person's answers hold it up
  bool working = false;               ///< a download or an installation is under way
  std::optional<double> since = {};   ///< when the download began
  bool asked = false;                 ///< the person wants it now
  std::optional<int64_t> failedBuild = {};
  std::string problem = {},
              lookProblem = {};  ///< of the last installation and the last look; empty when they went well
  Base::Timer::Alarm tick = {};
};

}  // namespace plim_host
