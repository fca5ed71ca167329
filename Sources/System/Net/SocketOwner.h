#pragma once

#include <sys/types.h>

#include <cstdint>
#include <optional>
#include <set>
#include <string>

namespace System {

/// The account whose programs hold a TCP socket of this machine: the one at `address` and `port` that is connected to
/// port `to` of 127.0.0.1, or with 0 the one that listens there. Missing when no program has it. The address has four
/// numbers.
std::optional<uid_t> ownerOfSocket(const std::string& address, uint16_t port, uint16_t to);

/// The processes that listen on a TCP port of this machine. Missing when nobody does, or somebody who cannot be seen,
/// as another account's. Found sooner when it is `likely`.
std::optional<std::set<pid_t>> listenersOn(uint16_t port, pid_t likely = 0);

/// The process of this machine at the other end of a TCP connection over 127.0.0.1. Missing for one that cannot be
/// seen.
std::optional<pid_t> processBehind(int connection);

}  // namespace System
