#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Timer.h"
#include "PlimProtocol/Messages/Options.h"

namespace plim_host {

/// What rows are made of, where that is cheaper to compare than to make them again.
struct RowBasis {
  std::shared_ptr<const void> record;  ///< a new one when it changes
  std::string text = {};
  bool operator==(const RowBasis&) const = default;
};

/// The rows of the options as they were made last, so that only those are made again that may differ.
struct KeptRows {
  struct Entry {
    std::shared_ptr<const PlimProtocol::HostOptionRows::Part> rows;
    std::optional<RowBasis> basis;
  };
  std::map<PlimWords::Lang, std::vector<Entry>> entries = {};  ///< in the order of the book
  Base::Timer::Alarm due = {};                                 ///< for devices that got a long page a moment ago
  std::map<std::string, std::string> missedNotes = {};         ///< for devices that are away, by their keys
};

}  // namespace plim_host
