#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Vault/VaultItem.h"

/// Where the icon of a vault item's site may be found. Nothing is fetched here.
namespace PlimFill::SiteIcon {

/// The origin that stands for an item.
std::optional<PlimCore::WebOrigin> origin(const PlimCore::VaultItem& item);
/// The addresses to try for a page of that origin, the best first: large pictures, then small ones, then drawings, then
/// the usual places.
std::vector<std::string> candidates(std::string_view html, const PlimCore::WebOrigin& origin);

// The little that is read of a page.

/// The "link" tags without their ends.
std::vector<std::string_view> links(std::string_view html);
std::optional<std::string_view> attribute(std::string_view name, std::string_view tag);
/// The largest number in an attribute such as "16x16 32x32"; 0 when there is none.
int64_t size(std::string_view sizes);

}  // namespace PlimFill::SiteIcon
