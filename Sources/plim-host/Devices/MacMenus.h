#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace plim_host {

struct Host;

/// Reads the menu under that path in the application whose window the device sees alone, or else in the one in front,
/// and sends it to the device when it is there. Returns at once; the device gets one answer in any case.
void sendMenu(Host& host, std::vector<std::string> path, uint64_t link);

}  // namespace plim_host
