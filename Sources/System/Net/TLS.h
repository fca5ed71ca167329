#pragma once

#include <memory>

#include "System/Net/Identity.h"
#include "System/Net/Socket.h"

namespace System {

/// The server's side of TLS over a connection that has just been made.
std::unique_ptr<Stream> encrypted(std::unique_ptr<Socket> socket, const Identity& identity);

}  // namespace System
