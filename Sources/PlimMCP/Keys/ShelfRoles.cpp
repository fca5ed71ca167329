#include "PlimMCP/Keys/ShelfRoles.h"

#include <algorithm>

#include "Base/Text/Text.h"

namespace PlimMCP {
namespace {

using AgentKeys::Over;

bool has(const std::vector<std::string>& names, const std::string& name) {
  return std::ranges::any_of(names, [&](const std::string& each) { return Base::same(each, name); });
}

void addOnce(std::vector<std::string>& names, const std::string& name) {
  if (!has(names, name)) names.push_back(name);
}

bool hasAll(const std::vector<std::string>& names, const std::vector<std::string>& wanted) {
  return std::ranges::all_of(wanted, [&](const std::string& each) { return has(names, each); });
}

}  // namespace

bool ShelfRoles::Target::operator==(const Target& other) const {
  return kind == other.kind && Base::same(name, other.name);
}

ShelfRoles ShelfRoles::declared(const std::string& subject, const AgentKeys::Reach& reach) {
  AgentKeys::Key key;
  key.id = subject;
  key.rows = AgentKeys::rowsOf(reach);
  return declared(key);
}

ShelfRoles ShelfRoles::declared(const AgentKeys::Key& key) {
  ShelfRoles roles;
  for (const AgentKeys::StoredRow& row : key.rows) {
    const bool everything = row.kind == Over::everything;
    if (everything != (row.role == Role::names) || (!everything && !row.name)) continue;
    roles.rows.push_back({key.id, row.role, {row.kind, everything ? "" : *row.name}});
  }
  for (const VaultInputGrant& grant : key.vaultInput) roles.writes.push_back({key.id, grant});
  return roles;
}

std::set<std::string> ShelfRoles::subjects(const std::string& subject) const {
  std::set<std::string> subjects = {subject};
  for (const Membership& each : memberships) {
    if (each.member == subject) subjects.insert(each.group);
  }
  return subjects;
}

bool ShelfRoles::lets(const std::string& subject, const std::string& item,
                      const std::vector<std::string>& shelves) const {
  const std::set<std::string> subjects = this->subjects(subject);
  return std::ranges::any_of(rows, [&](const Row& row) {
    if (row.role != Role::use || !subjects.contains(row.subject)) return false;
    if (row.target.kind == Over::item) return Base::same(row.target.name, item);
    return row.target.kind == Over::shelf && has(shelves, row.target.name);
  });
}

AgentKeys::Reach ShelfRoles::reach(const std::string& subject) const {
  const std::set<std::string> subjects = this->subjects(subject);
  AgentKeys::Reach reach;
  for (const Row& row : rows) {
    if (!subjects.contains(row.subject)) continue;
    if (row.role == Role::names) {
      if (row.target.kind == Over::everything) reach.names = true;
    } else if (row.target.kind != Over::everything) {
      addOnce(row.target.kind == Over::shelf ? reach.collections : reach.items, row.target.name);
    }
  }
  return reach;
}

std::vector<VaultInputGrant> ShelfRoles::grants(const std::string& subject) const {
  const std::set<std::string> subjects = this->subjects(subject);
  std::vector<VaultInputGrant> grants;
  for (const WriteRow& row : writes) {
    if (subjects.contains(row.subject)) grants.push_back(row.grant);
  }
  return grants;
}

AgentKeys::Key ShelfRoles::stepping(const AgentKeys::Key& key, const AgentKeys::Step& step) {
  ShelfRoles roles = declared(key);
  const Row changed{key.id, step.role, {step.over, step.name}};
  std::erase(roles.rows, changed);
  if (step.on) roles.rows.push_back(changed);
  return key.reaching(roles.reach(key.id));
}

bool ShelfRoles::grows(const ShelfRoles& now, const ShelfRoles& before, const std::string& subject) {
  const AgentKeys::Reach after = now.reach(subject), old = before.reach(subject);
  return !hasAll(old.collections, after.collections) || !hasAll(old.items, after.items) || (after.names && !old.names);
}

}  // namespace PlimMCP
