#pragma once

#include <string_view>

/// What is asked of routers, so that devices elsewhere reach this machine.
namespace PlimCore::NATPMP {

/// An IPv4 address that leads here from anywhere.
bool isPublic(std::string_view address);

}  // namespace PlimCore::NATPMP
