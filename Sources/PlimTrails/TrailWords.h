#pragma once

#include <string>
#include <string_view>

#include "PlimTrails/TrailValue.h"

/// What texts say as whole words: "Ann" stands in "Remove Ann", and neither in "Annual" nor in "ann.pdf".
namespace PlimTrails::TrailWords {

bool holds(std::string_view text, std::string_view phrase);
/// A number so short that it mostly counts something, and stands in other texts by chance.
bool isCount(std::string_view text);
/// The text with marks in place of the parameters that stand in it; of a count only where nothing else is on its line
/// or between its tabs.
std::string marked(std::string_view text, const TrailParameters& params);

}  // namespace PlimTrails::TrailWords
