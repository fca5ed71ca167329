#pragma once

#include "Base/Files/Files.h"
#include "PlimTrails/TrailPorts.h"

namespace PlimTrails {

/// A folder with one file for each trail, "<name>.json". Every call reads the disk afresh; any thread may call.
class TrailFolder : public TrailShelf {
 public:
  explicit TrailFolder(Base::Path folder) : folder_(std::move(folder)) {}

  /// Newest first. A trail is called as its file is, whatever name stands in it.
  Listing all() const override;
  std::optional<Trail> trail(const std::string& name) const override;
  void put(const Trail& trail) override;
  Hold hold() override { return std::make_shared<const Base::FileLock>(folder_ / ".lock"); }

 private:
  Base::Path fileOf(const std::string& name) const { return folder_ / (name + ".json"); }

  Base::Path folder_;
};

}  // namespace PlimTrails
