#pragma once

#include <cstdint>

#include "PlimCore/Settings/CorePolicy.h"

namespace PlimCore {

/// The links to devices and the ways to them.
struct LinkPolicy : virtual CorePolicy {
  // Paths through the network.

  int64_t pathPacketLimit = 1252;  // largest packet, in bytes, sent on a path
  int64_t pathPeers = 16;          // most candidate paths (peer addresses) held at once
  double pathPeerIdle = 60.0;      // time after which a candidate that stays silent is dropped
  double pathTick = 0.25;          // time between ticks of the path table

  // Port mapping, rendezvous and hole punching.

  uint32_t portMapLifetime = 3600;   // asked for a port mapping
  int64_t portMapTries = 4;          // attempts of one port-mapping request
  double punchStunWait = 0.5;        // longest wait for a STUN answer while punching
  double doorPing = 30.0;            // time between pings on the host's door connection
  double doorRetryFirstDelay = 5.0;  // first pause before the door connection is opened again after it failed
  double doorRetryMaxDelay = 300.0;  // longest pause between attempts to open the door connection

  // Relays between devices.

  double turnRetry = 0.5;                // time between retries of an unanswered TURN request
  int64_t turnTries = 5;                 // attempts of one TURN request
  double turnRefreshEarly = 60.0;        // a TURN allocation is refreshed this long before it expires
  double turnPermissionRefresh = 240.0;  // time between refreshes of a TURN permission
  double relayUsageEvery = 60.0;         // time between reports of how much traffic went through a relay

  // The relay for remote agents and its certificate.

  double mcpRelayPing = 25.0;      // time between pings on the relay line
  double mcpRelayQuiet = 60.0;     // silence after which the relay line counts as down
  double acmeRecordSettle = 20.0;  // pause between publishing a DNS record and asking for its validation
  double acmePendingMax = 120.0;   // longest wait for an ACME order or authorisation to leave the pending state
  double acmePoll = 2.0;           // time between ACME status polls

  bool operator==(const LinkPolicy&) const = default;
};

}  // namespace PlimCore
