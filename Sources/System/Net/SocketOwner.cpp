#include "System/Net/SocketOwner.h"

#include <arpa/inet.h>
#include <fmt/format.h>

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

std::optional<uid_t> ownerOfSocket(const std::string& address, uint16_t port, uint16_t to) {
  in_addr number{};
  if (inet_pton(AF_INET, address.c_str(), &number) != 1) return std::nullopt;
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

}  // namespace System
