#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimTrails/TrailNode.h"
#include "PlimTrails/TrailPolicy.h"
#include "PlimTrails/TrailRows.h"

namespace PlimTrails {

/// A named element around another one.
struct TrailAnchor {
  std::string role;
  std::string label;
  std::optional<std::string> identifier;
  bool operator==(const TrailAnchor&) const = default;
};
BASE_JSON(TrailAnchor);

/// What a search for an element gave.
struct TrailMatch {
  struct One {
    int64_t handle;
    bool isInOther = false;  ///< in another document than the one of the kept run
    bool operator==(const One&) const = default;
  };
  struct Many {
    int64_t count;
    bool operator==(const Many&) const = default;
  };
  struct None {
    bool operator==(const None&) const = default;
  };

  std::variant<One, Many, None> value;
  bool operator==(const TrailMatch&) const = default;
};

/// Describes an element so that it is found on a later screen: one with a name by role and name, one without by its
/// place among those like it in the nearest named element around. In a list it is looked for in its row alone.
struct TrailLocator {
  /// The number of these rules; a trail kept under others is not played.
  static constexpr int64_t rules = 1;

  std::string role;
  std::string label;
  std::optional<std::string> identifier;
  std::vector<TrailAnchor> context;  ///< nearest first
  std::optional<int64_t> ordinal;    ///< of an element without a name: its place among those like it, from 0
  std::optional<int64_t> of;         ///< and their number
  std::optional<TrailRow> row = {};  ///< then `ordinal` and `of` count in it
  /// Of an element without a name among others like it: what stands just before and behind it. These are the entries of
  /// a list, as of a cart, where its place alone may be another entry's by then. In a row it is what `TrailHeadings`
  /// gives.
  std::vector<std::string> beside = {};

  /// Missing when the tree has no element with that handle. `row` is the one around it.
  static std::optional<TrailLocator> make(int64_t handle, const TrailNode& root, const TrailPolicy& policy,
                                          const std::optional<TrailRowSeen>& row = {});

  bool named() const { return !label.empty() || !lasting(identifier).value_or("").empty(); }
  /// Whether a search can find a single element.
  bool findable() const;
  TrailMatch find(const TrailNode& root, const TrailPolicy& policy, const TrailParameters& params = {}) const;

  /// The locator with parameters in place of their texts, wherever those are words of it. What is found by a parameter
  /// has no identifiers: they would find what was there at the first run. `seen` is the row of the element.
  TrailLocator marked(const TrailParameters& params, const std::optional<TrailRowSeen>& seen) const;
  /// Every text in it.
  std::vector<std::string> texts() const;

  bool operator==(const TrailLocator&) const = default;
};
BASE_JSON(TrailLocator);

}  // namespace PlimTrails
