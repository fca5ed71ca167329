#pragma once

#include "PlimHost/Keys/RecordFile.h"
#include "PlimMCP/Pairing/Pairs.h"

namespace plim_host {

/// The machines that hold agent keys of this one.
struct PairFile : RecordFile<PlimMCP::Pair> {
  PairFile(const Base::Path& folder, Log log) : RecordFile(folder, "mcp-pairs", std::move(log)) {}
};
/// The machines that this one asks for keys.
struct PeerFile : RecordFile<PlimMCP::Peer> {
  PeerFile(const Base::Path& folder, Log log) : RecordFile(folder, "mcp-peers", std::move(log)) {}
};

}  // namespace plim_host
