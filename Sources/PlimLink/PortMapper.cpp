#include "PlimLink/PortMapper.h"

#include <charconv>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "PlimCore/Reach/NATPMP.h"
#include "PlimCore/Settings/LinkPolicy.h"
#include "PlimProtocol/Reach/STUN.h"
#include "System/UDP/BoundUDP.h"
#include "System/UDP/UDPSocket.h"

namespace PlimLink::PortMapper {

namespace NATPMP = PlimCore::NATPMP;
namespace BoundUDP = System::BoundUDP;

namespace {

std::string askRouter(std::string bytes, const std::string& gateway, const Interface& interface, int64_t tries) {
  return BoundUDP::exchange({std::move(bytes), gateway, NATPMP::port, interface.name, tries, NATPMP::firstWait});
}

/// Throws what tells why there is no mapping.
Mapping map(uint16_t port, const Interface& interface, const std::string& gateway, const PlimCore::LinkPolicy& policy) {
  const int64_t tries = policy.portMapTries;
  const std::string address = NATPMP::address(askRouter(NATPMP::addressRequest(), gateway, interface, tries));
  const NATPMP::Mapped granted =
      NATPMP::mapped(askRouter(NATPMP::mapUDP(port, policy.portMapLifetime), gateway, interface, tries));
  return {interface, gateway, address, granted.externalPort, granted.lifetime};
}

/// The address that the internet sees; missing when no server tells.
std::optional<std::string> seenAddress(const Interface& interface, const PlimCore::LinkPolicy& policy) {
  const std::optional<std::string> server = System::ipv4Of(policy.stunHost);
  if (!server) return std::nullopt;
  const std::string id = PlimProtocol::STUN::newID();
  try {
    const std::string answer = BoundUDP::exchange(
        {PlimProtocol::STUN::bindingRequest(id), *server, policy.stunPort, interface.name, policy.portMapTries, 0.5});
    return PlimProtocol::STUN::mapped(answer, id).address;
  } catch (const std::runtime_error&) {
    return std::nullopt;
  }
}

/// Why a mapping does not lead here from the internet; missing when it does.
std::optional<std::string> useless(const Mapping& mapping, uint16_t port, const PlimCore::LinkPolicy& policy) {
  const std::string router = "router " + mapping.gateway;
  if (mapping.lifetime == 0) return router + " gave the port for no time; not used";
  if (!NATPMP::isPublic(mapping.publicAddress)) {
    return router + " is behind another NAT (its address " + mapping.publicAddress + "), not used";
  }
  const std::optional<std::string> seen = seenAddress(mapping.interface, policy);
  if (seen && *seen != mapping.publicAddress) {
    return router + " says " + mapping.publicAddress + ", the internet sees " + *seen +
           ": another NAT between, not used";
  }
  if (mapping.port != port) {
    return router + " gave port " + std::to_string(mapping.port) + ", not " + std::to_string(port) + "; not used";
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string> gatewayOf(const std::string& interface) {
  return gatewayIn(Base::readFile("/proc/net/route").value_or(""), interface);
}

/// Each line is an interface, a target and its router, the two as numbers in the machine's order of bytes.
std::optional<std::string> gatewayIn(const std::string& routes, const std::string& interface) {
  for (std::string_view line : Base::lines(routes)) {
    const std::vector<std::string_view> words = Base::words(line);
    if (words.size() < 3 || words[0] != interface || words[1] != "00000000") continue;
    in_addr router{};
    const char* end = words[2].data() + words[2].size();
    const auto [at, error] = std::from_chars(words[2].data(), end, router.s_addr, 16);
    if (error == std::errc() && at == end && router.s_addr != 0) {
      return System::addressOf(sockaddr_in{.sin_addr = router}).host;
    }
  }
  return std::nullopt;
}

Outcome tryMap(uint16_t port, const Interface& interface, const PlimCore::LinkPolicy& policy) {
  const std::optional<std::string> gateway = gatewayOf(interface.name);
  if (!gateway) return {std::nullopt, "no router on this line"};
  Mapping mapping;
  try {
    mapping = map(port, interface, *gateway, policy);
  } catch (const BoundUDP::NoAnswer&) {
    return {std::nullopt, "router " + *gateway + ": the router did not answer (no NAT-PMP?)"};
  } catch (const std::runtime_error& problem) {
    return {std::nullopt, "router " + *gateway + ": " + problem.what()};
  }
  if (std::optional<std::string> why = useless(mapping, port, policy)) {
    unmap(mapping, port);
    return {std::nullopt, *why};
  }
  return {mapping, mapping.publicAddress + ":" + std::to_string(port) + " forwarded here by " + *gateway};
}

void unmap(const Mapping& mapping, uint16_t internalPort) {
  try {
    askRouter(NATPMP::mapUDP(internalPort, 0), mapping.gateway, mapping.interface, 1);
  } catch (const BoundUDP::Failure&) {
  }
}

}  // namespace PlimLink::PortMapper
