#include "PlimFill/Health/TwoFactorSites.h"

#include <algorithm>
#include <map>

#include "Base/JSON/Record.h"

namespace PlimFill {
namespace {

struct DirectoryEntry {
  std::optional<std::vector<std::string>> methods;
};
BASE_JSON(DirectoryEntry);
BASE_FIELDS(DirectoryEntry) { field("methods", it.methods); }

}  // namespace

TwoFactorSites::TwoFactorSites(const std::vector<std::string>& hosts, const PlimCore::PublicSuffixes& suffixes) {
  for (const std::string& each : hosts) domains.insert(suffixes.registrable(each));
}

std::vector<std::string> TwoFactorSites::hosts(std::string_view directory) {
  std::vector<std::string> hosts;
  const auto entries = Base::fromJSON<std::map<std::string, DirectoryEntry>>(Base::JSON::parse(directory));
  for (const auto& [host, entry] : entries) {
    if (!entry.methods || std::ranges::find(*entry.methods, "totp") != entry.methods->end()) hosts.push_back(host);
  }
  return hosts;
}

}  // namespace PlimFill
