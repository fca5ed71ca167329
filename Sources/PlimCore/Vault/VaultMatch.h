#pragma once

#include <string>

namespace PlimCore {

struct SignInPlace;
struct VaultItem;
struct VaultSite;

/// Which items belong where.
namespace VaultMatch {

/// Whether one of the item's places covers this one. A page that is not protected is not covered by a protected site.
bool fits(const VaultItem& item, const SignInPlace& at);
/// Which pages a site covers, in words for agents.
std::string reach(const VaultSite& site);

}  // namespace VaultMatch

}  // namespace PlimCore
