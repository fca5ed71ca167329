#include "PlimHost/Keys/BookCommand.h"

#include <fmt/format.h>

#include <cstdio>

namespace plim_host {

int BookCommand::list(const std::vector<std::string>& lines) const {
  if (lines.empty()) fmt::print("{}\n", none);
  for (const std::string& line : lines) fmt::print("{}\n", line);
  return 0;
}

int BookCommand::usage() const {
  fmt::print(stderr, "usage: plim-host {} [revoke <id|all>]\n", word);
  return 2;
}

int BookCommand::revoked(const std::string& id, bool kept, size_t cut) const {
  if (!kept) {
    fmt::print(stderr, "Nothing was cut off: the file could not be changed.\n");
    return 2;
  }
  if (cut == 0 && id == "all") return list({});
  if (cut == 0) {
    fmt::print(stderr, "{}\"{}\". plim-host {} lists them.\n", unknown, id, word);
    return 2;
  }
  fmt::print("Cut off {} {}{}{}\n", cut, one, cut == 1 ? "" : "s", refused);
  return 0;
}

}  // namespace plim_host
