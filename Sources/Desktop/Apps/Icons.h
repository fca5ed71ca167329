#pragma once

#include <optional>
#include <string>

#include "Desktop/Picture.h"

namespace Desktop {

/// An icon by its file or by its name in the icon themes, `side` pixels wide and high.
std::optional<Picture> readIcon(const std::string& icon, int side);

}  // namespace Desktop
