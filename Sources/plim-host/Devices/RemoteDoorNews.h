#pragma once

#include <optional>
#include <string>

#include "plim-host/Loop/Event.h"

/// What devices are told of the door for agents from elsewhere.
namespace plim_host {

struct Client;
struct Host;

/// A call came through it, from a client of that name.
Event remoteCalled(std::optional<std::string> client);
/// Agents can reach the door through the relay, or cannot for that reason. Phones hear of a long outage, and of its
/// end.
Event relayLine(std::optional<std::string> why);
/// A sign-in was ended because somebody else has its keys; its agent came from there.
Event signInStolen(std::string asker);
/// For a device that has just come.
void sendRemoteDoor(Host& host, const Client& client);
/// A moment has passed: a door that was active may be quiet now, or could open at last.
void lookAtRemoteDoor(Host& host);

}  // namespace plim_host
