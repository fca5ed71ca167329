#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimCore/Vault/SecretStore.h"
#include "PlimCore/Vault/VaultHealth.h"
#include "PlimFill/SignIn/LoginMerge.h"

/// The vault as the person sees it listed. `twins` are the logins that are kept twice.
namespace PlimFill::VaultShelf {

enum class View { all, oneTime, passkeys, check };

/// One item, or several whose names begin alike.
struct Row {
  std::optional<std::string> prefix;  ///< of several
  std::vector<PlimCore::KeptSecret> items;

  std::string id() const { return prefix ? "fold " + *prefix : items.front().name(); }
  bool operator==(const Row&) const = default;
};

struct Section {
  std::optional<std::string> collection;
  std::vector<Row> rows;

  size_t count() const;
  bool operator==(const Section&) const = default;
};

/// By collection, those without one last; a view of some, or a search, is one section of single items.
std::vector<Section> sections(const std::vector<PlimCore::KeptSecret>& items, View view, std::string_view query,
                              const PlimCore::FillPolicy& policy, const LoginMerge::Groups& twins);
/// How many items each view has.
std::map<View, size_t> counts(const std::vector<PlimCore::KeptSecret>& items, const LoginMerge::Groups& twins);
/// The names of the collections in use, in order.
std::vector<std::string> collections(const std::vector<PlimCore::KeptSecret>& items);

/// What can be told without looking at the passwords themselves, by the items' names.
std::map<std::string, std::vector<PlimCore::VaultFinding>> findings(const std::vector<PlimCore::KeptSecret>& items,
                                                                    const LoginMerge::Groups& twins);
/// The items that a search finds by name, collection or place; a blank one finds all.
std::vector<PlimCore::KeptSecret> matching(const std::vector<PlimCore::KeptSecret>& items, std::string_view query);
/// Whether a search finds such a place: a site kept as "xn--…" by its own letters, too.
bool isFound(const std::string& place, std::string_view sought);
/// Where an item is used, each as one word.
std::vector<std::string> places(const PlimCore::VaultItem& item);
/// The rows of one section: at least `least` names that begin alike go together, but never all of them.
std::vector<Row> fold(const std::vector<PlimCore::KeptSecret>& items, const std::optional<std::string>& collection,
                      int64_t least);

}  // namespace PlimFill::VaultShelf
