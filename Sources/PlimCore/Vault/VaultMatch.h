#pragma once

namespace PlimCore {

struct SignInPlace;
struct VaultItem;

/// Which items belong where.
namespace VaultMatch {

/// Whether one of the item's places covers this one. A page that is not protected is not covered by a protected site.
bool fits(const VaultItem& item, const SignInPlace& at);

}  // namespace VaultMatch

}  // namespace PlimCore
