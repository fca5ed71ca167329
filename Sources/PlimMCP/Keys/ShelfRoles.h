#pragma once

#include <set>
#include <string>
#include <vector>

#include "PlimMCP/Keys/AgentKey.h"

namespace PlimMCP {

/// What agents may use of the vault. A subject is an agent key, by its id, or a group of them. Built from a key's
/// record whenever it is asked.
class ShelfRoles {
 public:
  using Role = AgentKeys::Role;

  /// Names are equal when they are canonically.
  struct Target {
    AgentKeys::Over kind = AgentKeys::Over::everything;
    std::string name = {};  ///< of the shelf or item
    bool operator==(const Target& other) const;
  };
  /// Only the use of a shelf or an item, and the names of everything, grant anything.
  struct Row {
    std::string subject;
    Role role = Role::use;
    Target target;
    bool operator==(const Row&) const = default;
  };
  /// A secret that the subject may ask the person for.
  struct WriteRow {
    std::string subject;
    VaultInputGrant grant;
    bool operator==(const WriteRow&) const = default;
  };
  struct Membership {
    std::string member;
    std::string group;
    bool operator==(const Membership&) const = default;
  };

  std::vector<Row> rows;
  std::vector<WriteRow> writes = {};
  std::vector<Membership> memberships = {};

  static ShelfRoles declared(const std::string& subject, const AgentKeys::Reach& reach);
  static ShelfRoles declared(const AgentKeys::Key& key);

  /// The subject and its groups, but not their groups.
  std::set<std::string> subjects(const std::string& subject) const;
  /// Whether it may use the item, which lies on these shelves.
  bool lets(const std::string& subject, const std::string& item, const std::vector<std::string>& shelves) const;
  AgentKeys::Reach reach(const std::string& subject) const;
  std::vector<VaultInputGrant> grants(const std::string& subject) const;

  /// The key after one change of its reach.
  static AgentKeys::Key stepping(const AgentKeys::Key& key, const AgentKeys::Step& step);
  /// Whether the new roles reach anything that the old ones do not.
  static bool grows(const ShelfRoles& now, const ShelfRoles& before, const std::string& subject);

  bool operator==(const ShelfRoles&) const = default;
};

}  // namespace PlimMCP
