#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimTrails/TrailNode.h"
#include "PlimTrails/TrailValue.h"

namespace PlimTrails {

/// A row, item or cell of a list, as it is found again in a list that has changed.
struct TrailRow {
  std::string role;
  std::vector<std::string> words;        ///< that only it has; none where the element in it is called by them
  std::vector<std::string> wholes = {};  ///< texts in it with nothing before or behind them: "Ann" is not "Ann Lee"
  bool operator==(const TrailRow&) const = default;
};
BASE_JSON(TrailRow);

/// An element's row as it was among the others, for parameters to be found in it.
struct TrailRowSeen {
  TrailRow row;
  size_t at = 0;                        ///< its place in the walk
  bool isTold = false;                  ///< words tell it from the others
  std::string text;                     ///< all that it says
  std::vector<std::string> others;      ///< what the other ones said
  std::vector<std::string> texts = {};  ///< what each element in it says

  /// Puts parameters in place of the words that they tell the row by.
  TrailRow marked(const TrailParameters& params) const;
  bool operator==(const TrailRowSeen&) const = default;
};

namespace TrailRows {

/// What an element says itself. What is in a field is no name.
std::string_view saidBy(const TrailNode& node);
/// The row around an element, or the element itself; missing outside of rows.
std::optional<TrailRowSeen> around(const TrailWalk& screen, size_t element);
/// The rows that have all the words, by their place in the walk; of rows in each other the innermost.
std::vector<size_t> find(const TrailWalk& screen, const TrailRow& row);

}  // namespace TrailRows

}  // namespace PlimTrails
