#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>

#include "Base/Threads/Monitor.h"
#include "PlimTrails/TrailPorts.h"

namespace PlimMCP {

/// The last actions of each caller, of which trails are made. Any thread may use it.
class TrailBook {
 public:
  /// Changes the caller's recorder, which is made when there is none.
  void note(const std::string& caller, const PlimTrails::TrailPolicy& policy,
            const std::function<void(PlimTrails::TrailRecorder&)>& change);
  /// A copy of it as it is now.
  std::optional<PlimTrails::TrailRecorder> of(const std::string& caller) const;

 private:
  mutable Base::Monitor monitor_;
  std::map<std::string, PlimTrails::TrailRecorder> recorders_ GUARDED_BY(monitor_);
};

/// How tools reach trails.
struct TrailDoor {
  PlimTrails::TrailShelf& shelf;
  std::function<bool()> runs;  ///< whether kept trails may be run now
  TrailBook book = {};
};

}  // namespace PlimMCP
