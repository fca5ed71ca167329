#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>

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
  mutable std::mutex lock_;
  std::map<std::string, PlimTrails::TrailRecorder> recorders_;  // guarded by lock_
};

/// How tools reach trails.
struct TrailDoor {
  PlimTrails::TrailShelf& shelf;
  std::function<bool()> runs;  ///< whether kept trails may be run now
  TrailBook book = {};
};

}  // namespace PlimMCP
