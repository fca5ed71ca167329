#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimTrails/TrailPlayer.h"
#include "PlimTrails/TrailRecorder.h"

namespace PlimTrails {

/// Where trails are kept. All may throw.
class TrailShelf {
 public:
  struct Listing {
    std::vector<Trail> trails;
    std::vector<std::string> unreadable;  ///< entries that are there and cannot be read
    bool operator==(const Listing&) const = default;
  };

  virtual ~TrailShelf() = default;
  virtual Listing all() const = 0;
  virtual std::optional<Trail> trail(const std::string& name) const = 0;
  /// Stores the trail under its name, in place of one that is there.
  virtual void put(const Trail& trail) = 0;
  /// Nobody else who holds it changes the shelf meanwhile: for looking at what is there before putting.
  using Hold = std::shared_ptr<const void>;
  virtual Hold hold() = 0;
};

class TrailScreen {
 public:
  virtual ~TrailScreen() = default;
  /// The application as it is now; without a root when it cannot be read.
  virtual TrailScreenRead read(const std::string& app) = 0;
  /// What the screen shows now, as a step tells it; missing when nobody can tell.
  virtual std::optional<TrailAfter> look(const std::string& app) = 0;
};

class TrailHands {
 public:
  virtual ~TrailHands() = default;
  virtual TrailOutcome perform(const TrailCall& call) = 0;
};

/// How a run ended.
struct TrailResult {
  std::variant<TrailRefusal, TrailEnd, TrailStop> value;
  bool operator==(const TrailResult&) const = default;
};

/// What a run works with.
struct TrailPorts {
  TrailShelf& shelf;
  TrailScreen& screen;
  TrailHands& hands;
  std::function<Base::Date()> now;
  /// Waits so many seconds; false when the call was stopped before.
  std::function<bool(double)> sleep;
};

namespace TrailDrive {
/// Plays a trail from start to end and keeps on the shelf how it went. Never throws.
TrailResult run(const std::string& name, const TrailParameters& params, const TrailPolicy& policy, TrailPorts ports);
}  // namespace TrailDrive

}  // namespace PlimTrails
