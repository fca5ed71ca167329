#pragma once

#include <optional>
#include <string>

namespace PlimCore {

class PublicSuffixes;
struct SignInPlace;
struct VaultItem;
struct VaultSite;

/// How well an item belongs to a place, the worst first.
enum class VaultFit {
  site,  ///< another host of the page's site
  host,  ///< the page's own host and port
  app
};

/// Which items belong where.
namespace VaultMatch {

struct Fit {
  VaultFit fit = VaultFit::site;
  bool downgraded = false;  ///< the item is for protected pages, and this one is not
  bool operator==(const Fit&) const = default;
};

/// The best fit of the item's places; missing when none of them covers this one.
std::optional<Fit> fit(const VaultItem& item, const SignInPlace& at, const PublicSuffixes& suffixes);
/// Whether its value may go there.
inline bool fits(const VaultItem& item, const SignInPlace& at, const PublicSuffixes& suffixes) {
  const std::optional<Fit> best = fit(item, at, suffixes);
  return best && !best->downgraded;
}

// In words for agents.

/// Why the item fits; missing when it does not.
std::optional<std::string> reason(const VaultItem& item, const SignInPlace& at, const PublicSuffixes& suffixes);
/// Which pages a site covers.
std::string reach(const VaultSite& site, const PublicSuffixes& suffixes);

}  // namespace VaultMatch

}  // namespace PlimCore
