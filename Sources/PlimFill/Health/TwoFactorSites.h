#pragma once

#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Vault/PublicSuffixes.h"
#include "PlimCore/Vault/VaultItem.h"

namespace PlimFill {

/// The sites that offer one-time codes.
struct TwoFactorSites {
  std::set<std::string> domains;  ///< registrable ones

  TwoFactorSites() = default;
  TwoFactorSites(const std::vector<std::string>& hosts, const PlimCore::PublicSuffixes& suffixes);
  bool offer(const PlimCore::VaultSite& site, const PlimCore::PublicSuffixes& suffixes) const {
    return domains.contains(suffixes.registrable(site.origin.host));
  }
  bool operator==(const TwoFactorSites&) const = default;

  /// The hosts in the public directory's document. Throws Base::JSONError when it is another.
  static std::vector<std::string> hosts(std::string_view directory);
};

}  // namespace PlimFill
