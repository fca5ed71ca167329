#pragma once

#include <vector>

#include "Base/Files/Files.h"

namespace Base {

/// Whether a file, or the link to it, came or changed at that time or later. No program can choose what this goes by.
bool hasChangedSince(double since1970, const Path& file);

/// Those of the person's files that did, of all that their shells run as they start.
std::vector<Path> startFilesSince(double since1970);

/// Whether any did of those that tell the desktop which program opens what, and how.
bool haveOpenersChangedSince(double since1970);

}  // namespace Base
