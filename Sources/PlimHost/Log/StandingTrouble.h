#pragma once

#include <string>

namespace plim_host {

/// For what each look finds anew, as a file that cannot be read: writes the line once, and again each hour while it
/// holds.
void logStanding(const std::string& text);

}  // namespace plim_host
