#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "PlimProtocol/Messages/Options.h"

namespace plim_host {

/// What rows are made of, where that is cheaper to compare than to make them again.
struct RowBasis {
  std::shared_ptr<const void> record;  ///< a new one when it changes
  std::string text = {};
  bool operator==(const RowBasis&) const = default;
};

/// The rows of the options in one language as they were made last.
struct KeptRows {
  struct Entry {
    std::shared_ptr<const PlimProtocol::HostOptionRows::Part> rows;
    std::optional<RowBasis> basis;
  };
  std::vector<Entry> entries;  ///< in the order of the book
};

}  // namespace plim_host
