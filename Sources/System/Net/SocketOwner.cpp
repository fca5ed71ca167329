#include "System/Net/SocketOwner.h"

#include <arpa/inet.h>
#include <fmt/format.h>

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

}  // namespace

std::optional<uid_t> ownerOfSocket(const std::string& address, uint16_t port, uint16_t to) {
  in_addr number{};
  if (inet_pton(AF_INET, address.c_str(), &number) != 1) return std::nullopt;
  const std::string name = fmt::format("{:08X}", number.s_addr);
  for (const char* table : {"/proc/net/tcp", "/proc/net/tcp6"}) {
    const std::string text = Base::readFile(table).value_or("");
    for (std::string_view line : Base::lines(text)) {
      const std::vector<std::string_view> fields = Base::words(line);  // number, here, there, state, …
      constexpr size_t here = 1, there = 2, state = 3, owner = 7, inode = 9;
      if (fields.size() <= inode || fields[inode] == "0") continue;  // its program has let go of it
      const bool listens = to == 0 && fields[state] == listening &&
                           (isAt(fields[here], name, port) || (isAny(fields[here]) && isAt(fields[here], "", port)));
      const bool speaks = to != 0 && isAt(fields[here], name, port) && isAt(fields[there], "", to);
      if (listens || speaks) return static_cast<uid_t>(Base::wholeNumber(fields[owner]).value_or(-1));
    }
  }
  return std::nullopt;
}

}  // namespace System
