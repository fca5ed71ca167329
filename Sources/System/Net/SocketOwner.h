#pragma once

#include <sys/types.h>

#include <cstdint>
#include <optional>
#include <string>

namespace System {

/// The account whose programs hold a TCP socket of this machine: the one at `address` and `port` that is connected to
/// port `to`, or with 0 the one that listens there. Missing when no program has it. The address has four numbers.
std::optional<uid_t> ownerOfSocket(const std::string& address, uint16_t port, uint16_t to);

}  // namespace System
