#include "PlimCore/Vault/VaultShelf.h"

#include <map>
#include <ranges>

#include "Base/Text/Text.h"
#include "PlimCore/Vault/SecretStore.h"

namespace PlimCore::VaultShelf {

std::optional<std::string> home(std::string_view name, const std::vector<KeptSecret>& items) {
  for (std::string_view start : starts(name) | std::views::reverse) {
    const std::string prefix = Base::lower(start);
    size_t alike = 0, collected = 0;
    std::map<std::string, size_t> homes;
    for (const KeptSecret& each : items) {
      if (each.name() == name || !Base::lower(each.name()).starts_with(prefix)) continue;
      alike++;
      if (auto collection = each.item.collection()) collected++, homes[*collection]++;
    }
    if (alike == 0) continue;
    if (collected * 2 <= alike) return std::nullopt;
    return std::ranges::max_element(homes, {}, [](const auto& home) { return home.second; })->first;
  }
  return std::nullopt;
}

std::vector<std::string_view> starts(std::string_view name) {
  std::vector<std::string_view> found;
  for (size_t at = 1; at + 1 < name.size(); at++) {
    if (name[at] == '-' || name[at] == '_' || name[at] == '.') found.push_back(name.substr(0, at + 1));
  }
  return found;
}

}  // namespace PlimCore::VaultShelf
