#pragma once

#include <cstdint>
#include <string>

#include "PlimProtocol/Messages/MessageKind.h"

namespace plim_host {

struct Host;

/// A client's message: dealt with, or dropped where the host takes none of that kind.
void clientSaid(Host& host, uint64_t link, PlimProtocol::MessageKind kind, const std::string& payload);

/// The answer to a ping; empty for one that cannot be read.
std::string pong(const std::string& ping);

}  // namespace plim_host
