#include "System/Net/SocketOwner.h"

#include <arpa/inet.h>
#include <fmt/format.h>
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <sys/socket.h>

#include <atomic>
#include <cstring>
#include <filesystem>
#include <functional>
#include <vector>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"

namespace System {
namespace {

constexpr std::string_view listening = "0A";

/// An address and a port as the system lists them. In a list of longer addresses this one stands at the end.
bool isAt(std::string_view listed, const std::string& address, uint16_t port) {
  const size_t colon = listed.find(':');
  if (colon == listed.npos || listed.substr(colon + 1) != fmt::format("{:04X}", port)) return false;
  return listed.substr(0, colon).ends_with(address);
}

bool isAny(std::string_view listed) { return listed.substr(0, listed.find(':')).find_first_not_of('0') == listed.npos; }

/// A socket as the system lists it.
struct Listed {
  std::string_view here, there, state, owner, inode;
  bool listens() const { return state == listening; }
};

/// Calls with each TCP socket that a program has, until the answer is true.
void eachSocket(const std::function<bool(const Listed&)>& call) {
  for (const char* table : {"/proc/net/tcp", "/proc/net/tcp6"}) {
    const std::string text = Base::readFile(table).value_or("");
    for (std::string_view line : Base::lines(text)) {
      const std::vector<std::string_view> fields = Base::words(line);  // number, here, there, state, …
      constexpr size_t owner = 7, inode = 9;
      if (fields.size() <= inode || fields[inode] == "0") continue;  // its program has let go of it
      if (call({fields[1], fields[2], fields[3], fields[owner], fields[inode]})) return;
    }
  }
}

/// Those of the sockets that the process has.
std::set<std::string> socketsOf(pid_t process, const std::set<std::string>& sockets) {
  std::set<std::string> found;
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator(fmt::format("/proc/{}/fd", process), none)) {
    const std::string target = std::filesystem::read_symlink(each.path(), none);
    if (sockets.contains(target)) found.insert(target);
  }
  return found;
}

}  // namespace

namespace {

/// What the system says of one connection, at once: its lists are long while many come, and somebody may want just
/// that. Missing where it cannot be asked so.
std::optional<inet_diag_msg> asked(in_addr address, uint16_t port, uint16_t to) {
  const Base::Descriptor line(socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_SOCK_DIAG));
  struct {
    nlmsghdr head;
    inet_diag_req_v2 ask;
  } request{};
  request.head = {.nlmsg_len = sizeof request, .nlmsg_type = SOCK_DIAG_BY_FAMILY, .nlmsg_flags = NLM_F_REQUEST};
  request.ask.sdiag_family = AF_INET;
  request.ask.sdiag_protocol = IPPROTO_TCP;
  request.ask.idiag_states = ~0u;
  request.ask.id = {.idiag_sport = htons(port),
                    .idiag_dport = htons(to),
                    .idiag_src = {address.s_addr},
                    .idiag_dst = {htonl(INADDR_LOOPBACK)},
                    .idiag_cookie = {INET_DIAG_NOCOOKIE, INET_DIAG_NOCOOKIE}};
  alignas(nlmsghdr) char answer[4096];
  const nlmsghdr* head = reinterpret_cast<const nlmsghdr*>(answer);
  inet_diag_msg found{};
  const bool isAnswered = line && send(line.get(), &request, sizeof request, 0) == sizeof request &&
                          recv(line.get(), answer, sizeof answer, 0) >= ssize_t(NLMSG_LENGTH(sizeof found)) &&
                          head->nlmsg_type == SOCK_DIAG_BY_FAMILY;
  if (!isAnswered) return std::nullopt;
  std::memcpy(&found, NLMSG_DATA(head), sizeof found);
  return found;
}

}  // namespace

std::optional<uid_t> ownerOfSocket(const std::string& address, uint16_t port, uint16_t to) {
  in_addr number{};
  if (inet_pton(AF_INET, address.c_str(), &number) != 1) return std::nullopt;
  static std::atomic<bool> answers = false;  // the system knows such questions
  if (const std::optional<inet_diag_msg> it = to != 0 ? asked(number, port, to) : std::nullopt) {
    answers = true;
    return it->idiag_inode != 0 ? std::optional(it->idiag_uid) : std::nullopt;  // its program may have let go of it
  }
  if (to != 0 && answers) return std::nullopt;
  const std::string name = fmt::format("{:08X}", number.s_addr);
  std::optional<uid_t> owner;
  eachSocket([&](const Listed& it) {
    const bool listens =
        to == 0 && it.listens() && (isAt(it.here, name, port) || (isAny(it.here) && isAt(it.here, "", port)));
    const bool speaks = to != 0 && isAt(it.here, name, port) && isAt(it.there, "", to);
    if (listens || speaks) owner = static_cast<uid_t>(Base::wholeNumber(it.owner).value_or(-1));
    return owner.has_value();
  });
  return owner;
}

std::optional<std::set<pid_t>> listenersOn(uint16_t port, pid_t likely) {
  std::set<std::string> open;
  eachSocket([&](const Listed& it) {
    if (it.listens() && isAt(it.here, "", port)) open.insert(fmt::format("socket:[{}]", it.inode));
    return false;
  });
  if (open.empty()) return std::nullopt;
  std::set<pid_t> all;
  const auto look = [&](pid_t process) {
    const std::set<std::string> its = socketsOf(process, open);
    if (!its.empty()) all.insert(process);
    for (const std::string& each : its) open.erase(each);
  };
  if (likely > 0) look(likely);
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator("/proc", none)) {
    if (open.empty()) return all;
    if (const auto process = Base::wholeNumber(each.path().filename().string())) look(static_cast<pid_t>(*process));
  }
  return std::nullopt;
}

std::optional<pid_t> processBehind(int connection) {
  sockaddr_in there{}, here{};
  socklen_t size = sizeof there, own = sizeof here;
  const bool isLocal = getpeername(connection, reinterpret_cast<sockaddr*>(&there), &size) == 0 &&
                       getsockname(connection, reinterpret_cast<sockaddr*>(&here), &own) == 0 &&
                       there.sin_family == AF_INET && here.sin_addr.s_addr == htonl(INADDR_LOOPBACK);
  if (!isLocal) return std::nullopt;
  const std::optional<inet_diag_msg> it = asked(there.sin_addr, ntohs(there.sin_port), ntohs(here.sin_port));
  if (!it || it->idiag_inode == 0) return std::nullopt;
  const std::set<std::string> its = {fmt::format("socket:[{}]", it->idiag_inode)};
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator("/proc", none)) {
    const auto process = Base::wholeNumber(each.path().filename().string());
    if (process && !socketsOf(static_cast<pid_t>(*process), its).empty()) return static_cast<pid_t>(*process);
  }
  return std::nullopt;
}

}  // namespace System
