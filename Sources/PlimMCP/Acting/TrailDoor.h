#pragma once

#include <functional>
#include <list>
#include <optional>
#include <string>
#include <utility>

#include "Base/Threads/Monitor.h"
#include "PlimTrails/TrailPorts.h"

namespace PlimMCP {

/// The last actions of the callers that acted last, of which trails are made. Any thread may use it.
class TrailBook {
 public:
  /// Callers that it remembers, each with what windows said before its actions.
  static constexpr size_t most = 20;

  /// Changes the caller's recorder, which is made when there is none.
  void note(const std::string& caller, const PlimTrails::TrailPolicy& policy,
            const std::function<void(PlimTrails::TrailRecorder&)>& change);
  /// A copy of it as it is now.
  std::optional<PlimTrails::TrailRecorder> of(const std::string& caller) const;

 private:
  using Recorded = std::pair<std::string, PlimTrails::TrailRecorder>;  // by caller
  mutable Base::Monitor monitor_;
  std::list<Recorded> recorders_ GUARDED_BY(monitor_);  // who acted last is the last
};

/// How tools reach trails.
struct TrailDoor {
  PlimTrails::TrailShelf& shelf;
  std::function<bool()> runs;  ///< whether kept trails may be run now
  TrailBook book = {};
};

}  // namespace PlimMCP
