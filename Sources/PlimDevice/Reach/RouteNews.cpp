#include "PlimDevice/Reach/RouteNews.h"

#include <linux/rtnetlink.h>
#include <sys/socket.h>

#include <cerrno>

#include "System/Net/Stream.h"
#include "System/Poll.h"

namespace System {

RouteNews::RouteNews() : socket_(socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC | SOCK_NONBLOCK, NETLINK_ROUTE)) {
  const sockaddr_nl about{.nl_family = AF_NETLINK, .nl_groups = RTMGRP_LINK | RTMGRP_IPV4_IFADDR | RTMGRP_IPV4_ROUTE};
  if (!socket_ || bind(socket_.get(), reinterpret_cast<const sockaddr*>(&about), sizeof about) < 0) {
    throw NetError(because("Changes of the network cannot be watched", errno));
  }
}

void RouteNews::forget() const {
  char bytes[8192];
  while (retried([&] { return recv(socket_.get(), bytes, sizeof bytes, 0); }) > 0 || errno == ENOBUFS) {
  }
}

}  // namespace System
