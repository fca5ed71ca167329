#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace PlimCore {

struct KeptSecret;

/// How the vault's items lie in collections.
namespace VaultShelf {

/// The collection in which most items lie whose names begin like a new one's; nothing when there is no such habit.
std::optional<std::string> home(std::string_view name, const std::vector<KeptSecret>& items);
/// The beginnings of a name that end in "-", "_" or ".", shortest first.
std::vector<std::string_view> starts(std::string_view name);

}  // namespace VaultShelf

}  // namespace PlimCore
