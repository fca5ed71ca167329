#include "PlimMCP/Keys/AgentKey.h"

#include <mutex>
#include <set>

#include "Base/Random.h"
#include "Base/Text/ASCII.h"
#include "PlimMCP/Keys/ShelfRoles.h"

namespace PlimMCP::AgentKeys {
namespace {

std::string newRevision() { return Base::ASCII::lower(Base::randomUUID()); }

/// Only the fields; what they have to do with each other is looked after when the key is read.
struct Fields {
  Key key;
  std::optional<std::vector<StoredRow>> rows;  ///< missing in the oldest files
};

BASE_FIELDS(Fields) {
  field("id", it.key.id);
  field("agent", it.key.agent);
  field("reach", it.key.reach);
  field("rows", it.rows);
  field("vaultInput", it.key.vaultInput, Base::mayBeMissing);
  field("vaultInputRevision", it.key.vaultInputRevision);
  field("made", it.key.made);
  field("hash", it.key.hash);
  field("pair", it.key.pair);
  field("approvedBy", it.key.approvedBy);
}

}  // namespace

BASE_FIELDS(StoredRow) {
  field("role", it.role);
  field("kind", it.kind);
  field("name", it.name);
}

Base::JSON recordToJSON(const Key& it, const Base::JSONForm& form) { return recordToJSON(Fields{it, it.rows}, form); }

void recordFromJSON(Key& it, const Base::JSON& json, const Base::JSONForm& form) {
  Fields fields;
  recordFromJSON(fields, json, form);
  it = std::move(fields.key);
  if (!it.vaultInput.empty() && !Base::isUUID(it.vaultInputRevision.value_or(""))) {
    throw Base::JSONError("bad_arguments: \"vaultInputRevision\" is no UUID");
  }
  it.rows = rowsOf(it.reach);
  if (!fields.rows || *fields.rows == it.rows) return;
  Key stored = it;
  stored.rows = std::move(*fields.rows);
  it.reachWon = ShelfRoles::declared(stored).reach(it.id) != ShelfRoles::declared(it).reach(it.id);
}

Key Key::reaching(const Reach& reach) const {
  Key key = *this;
  const bool same = reach == this->reach;
  key.reach = reach;
  key.rows = rowsOf(reach);
  key.reachWon = false;
  if (key.vaultInputRevision ? !same : !key.vaultInput.empty()) key.vaultInputRevision = newRevision();
  return key;
}

Key Key::settingVaultInput(std::vector<VaultInputGrant> grants) const {
  Key key = *this;
  const bool same = grants == vaultInput;
  key.vaultInput = std::move(grants);
  key.rows = rowsOf(reach);
  if (!same || (!key.vaultInputRevision && !key.vaultInput.empty())) key.vaultInputRevision = newRevision();
  return key;
}

std::vector<StoredRow> rowsOf(const Reach& reach) {
  std::vector<StoredRow> rows;
  for (const std::string& shelf : reach.collections) rows.push_back({Role::use, Over::shelf, shelf});
  for (const std::string& item : reach.items) rows.push_back({Role::use, Over::item, item});
  if (reach.names) rows.push_back({Role::names, Over::everything, {}});
  return rows;
}

void sayReachWon(const std::vector<Key>& keys, const std::function<void(const std::string&)>& log) {
  static std::mutex lock;
  static std::set<std::string> said;  // guarded by lock
  for (const Key& key : keys) {
    if (!key.reachWon) continue;
    {
      std::lock_guard hold(lock);
      if (!said.insert(key.id).second) continue;
    }
    log("agent key " + key.id + ": reach written by an older plim differs from its rows; reach won");
  }
}

}  // namespace PlimMCP::AgentKeys
