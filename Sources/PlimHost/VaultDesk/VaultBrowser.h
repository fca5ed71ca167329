#pragma once

#include <memory>
#include <set>

#include "PlimCore/Vault/VaultItem.h"
#include "PlimFill/Shelves/VaultSections.h"
#include "PlimHost/Vault/VaultSnapshot.h"
#include "PlimHost/VaultDesk/VaultPane.h"
#include "PlimMCP/Keys/AgentKey.h"
#include "PlimProtocol/Messages/Options.h"

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// What the person looks at.
struct ShelfPick {
  using View = PlimFill::VaultShelf::View;
  using Shelf = std::optional<std::string>;  ///< a collection, or what lies in none
  struct Keys {
    auto operator<=>(const Keys&) const = default;
  };
  std::variant<View, Shelf, Keys> value = View::all;

  bool isKeys() const { return std::holds_alternative<Keys>(value); }
  bool operator==(const ShelfPick&) const = default;
};

/// What the host last knew.
struct VaultDeskState {
  PlimWords::Lang language = PlimWords::Lang::ko;
  VaultRead<std::vector<PlimCore::KeptSecret>> vault = {};
  std::vector<PlimMCP::AgentKeys::Key> keys = {};  ///< the newest first
  std::map<std::string, PlimCore::EarlierPasswords> earlier = {};
  PlimFill::LoginMerge::Groups twins = {};  ///< logins that are kept twice
  bool isShared = false;                    ///< other computers have it too
  bool operator==(const VaultDeskState&) const = default;
};

/// Which agents "local" means (VaultAgents), as a choice.
const char* localAgents(bool isShared);

/// What the person can have the host do. Each returns at once and has its outcome told; any thread may call.
struct VaultDeskActions {
  std::function<void(const PlimProtocol::ChangeOption&, const Reply&)> change;
  std::function<void(const std::vector<std::string>& names, const std::optional<std::string>& collection, const Reply&)>
      shelve;
  std::function<void(const std::string& key, const Reply&)> revoke;
  std::function<void(const std::string& key, const PlimMCP::AgentKeys::Step&, const Reply&)> step;
};

/// The vault and the agents' keys as their window lists them at one moment. It never changes; any thread may ask.
class VaultBrowser {
 public:
  struct Shelf {
    std::string title;
    std::string symbol;
    size_t count;
    ShelfPick pick;
  };
  struct Shelves {
    std::string title;
    std::vector<Shelf> rows;
  };

  /// An item of the vault, or a key.
  struct Item {
    std::string id;     ///< an item's name
    std::string title;  ///< without what the row above it says
    std::string about;
    std::string symbol;  ///< none for a key
  };
  /// One item, or several whose names begin alike.
  struct Row {
    std::string start;
    std::vector<Item> items;
  };
  struct Section {
    std::string title;  ///< empty where there is only one
    std::vector<Row> rows;
  };
  struct Offer {
    std::string title;
    std::string items;
    VaultCommand take;
  };
  /// Stands where there is nothing else to show.
  struct Notice {
    std::string title;
    std::string symbol;
    std::string details = {};
  };
  struct List {
    std::string offer;  ///< the heading of the offers
    std::vector<Offer> offers;
    std::vector<Section> sections;
    bool isReading = false;
    std::optional<Notice> notice;
  };

  /// Of several chosen items.
  struct Many {
    std::string title;
    std::string said;
    VaultPane::Menu move;
  };
  using Detail = std::variant<Notice, VaultPane, Many>;

  static std::shared_ptr<const VaultBrowser> of(VaultDeskState state, VaultDeskActions actions,
                                                const PlimCore::Policy& policy);
  virtual ~VaultBrowser() = default;

  /// Of a label, by its Korean text.
  virtual std::string text(const char* korean) const = 0;
  virtual std::vector<Shelves> shelves() const = 0;
  virtual List list(const ShelfPick& pick, const std::string& query) const = 0;
  /// `chosen` holds the ids of what is selected in the list.
  virtual Detail detail(const ShelfPick& pick, const std::set<std::string>& chosen) const = 0;
  /// Of items under the pointer; empty for keys.
  virtual VaultMenu menu(const std::set<std::string>& names) const = 0;
  /// Below the list once several are selected.
  virtual Many bar(const std::set<std::string>& names) const = 0;
  /// Texts that were dropped onto a collection, with a name in each line. Whether there was a name.
  virtual bool drop(const std::string& names, const ShelfPick& onto, const Reply& reply) const = 0;
};

/// Asks before agents can read the item's value as it is.
PlimWords::Phrase asksToShowPlainly(const std::string& item);
/// What an earlier password is called by its place among them, the newest being 0.
PlimWords::Phrase stepsBack(size_t place);
/// "Login", "Passkey" …
std::string kindWord(const PlimCore::VaultKind& kind, PlimWords::Lang lang);
/// One line about an item, without its name.
std::string subtitle(const PlimCore::VaultItem& item, PlimWords::Lang lang);

}  // namespace plim_host
