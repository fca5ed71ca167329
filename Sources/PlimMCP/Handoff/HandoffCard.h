#pragma once

#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "PlimMCP/Server/Caller.h"

/// A hand-off moves one secret from a place to another without showing it to whoever asked.
namespace PlimMCP::Handoff {

/// An item of the keychain.
struct Address {
  std::string service;
  std::string account;
  std::string group;

  std::string text() const { return group + ": " + service + " / " + account; }
  bool operator==(const Address&) const = default;
};
BASE_JSON(Address);

/// Where the secret comes from.
struct Source {
  struct Vault {
    std::string name;
    bool operator==(const Vault&) const = default;
  };
  /// A key that is made for the agent during the move.
  struct AgentKey {
    std::string agent;
    AgentKeys::Reach reach;
    bool operator==(const AgentKey&) const = default;
  };

  std::variant<Vault, AgentKey, Address> value;

  std::string text() const;
  bool operator==(const Source&) const = default;
};

/// Where it goes.
struct Place {
  struct Vault {
    std::string item;
    std::optional<std::string> collection;
    bool operator==(const Vault&) const = default;
  };

  std::variant<Address, Vault> value;

  std::string text() const;
  bool operator==(const Place&) const = default;
};

/// What a card asks the person.
struct Card {
  /// To let a program write into these groups; its key goes to that address.
  struct Key {
    std::vector<std::string> groups;
    Address to;
    bool operator==(const Key&) const = default;
  };
  struct Move {
    Source source;
    Place to;
    bool replace;
    std::optional<std::string> note;        ///< the asker's own words
    std::vector<std::string> keptFor = {};  ///< the places that the value would leave
    bool operator==(const Move&) const = default;
  };

  std::variant<Key, Move> value;
  bool operator==(const Card&) const = default;
};

}  // namespace PlimMCP::Handoff
