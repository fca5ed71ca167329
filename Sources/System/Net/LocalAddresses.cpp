#include "System/Net/LocalAddresses.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>

#include <memory>

namespace System::LocalAddresses {

std::vector<Interface> interfaces() {
  ifaddrs* all = nullptr;
  if (getifaddrs(&all) < 0) return {};
  const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> owned(all, freeifaddrs);
  std::vector<Interface> found;
  for (const ifaddrs* each = all; each; each = each->ifa_next) {
    const bool isUp = each->ifa_flags & IFF_UP && !(each->ifa_flags & IFF_LOOPBACK);
    if (!isUp || !each->ifa_addr || each->ifa_addr->sa_family != AF_INET) continue;
    char text[INET_ADDRSTRLEN];
    const auto* address = reinterpret_cast<const sockaddr_in*>(each->ifa_addr);
    if (inet_ntop(AF_INET, &address->sin_addr, text, sizeof text)) found.push_back({each->ifa_name, text});
  }
  return found;
}

std::vector<std::string> ipv4() {
  std::vector<std::string> addresses;
  for (Interface& each : interfaces()) addresses.push_back(std::move(each.address));
  return addresses;
}

}  // namespace System::LocalAddresses
