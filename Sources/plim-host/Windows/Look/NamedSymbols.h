#pragma once

#include <string>

namespace plim_host {

/// The drawing (Symbols.h) for a picture as options and the history name it, such as "exclamationmark.triangle".
std::string drawingOf(const std::string& name);

}  // namespace plim_host
