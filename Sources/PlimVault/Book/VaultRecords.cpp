#include "PlimVault/Book/VaultRecords.h"

#include <fmt/format.h>

#include <algorithm>

namespace PlimVault {

BASE_FIELDS(DeviceKey) {
  field("signing", it.signing);
  field("sealing", it.sealing);
}

BASE_FIELDS(VaultMember) {
  field("key", it.key);
  field("name", it.name);
  field("wrapped", it.wrapped);
}

BASE_FIELDS(VaultMembers) {
  field("vault", it.vault);
  field("version", it.version);
  field("epoch", it.epoch);
  field("members", it.members);
  field("signer", it.signer);
  field("signature", it.signature);
}

BASE_FIELDS(SealedEntry) {
  field("id", it.id);
  field("epoch", it.epoch);
  field("box", it.box);
}

BASE_FIELDS(VaultState) {
  field("version", it.version);
  field("members", it.members);
  field("entries", it.entries);
}

// The item's own members and two more lie in one object.

Base::JSON recordToJSON(const VaultEntry& entry, const Base::JSONForm& form) {
  const Base::JSON item = Base::toJSON(entry.item, form);
  Base::JSON::Object all = *item.object();
  all["value"] = entry.value;
  all["kept"] = Base::toJSON(entry.kept, form);
  return all;
}

void recordFromJSON(VaultEntry& entry, const Base::JSON& json, const Base::JSONForm& form) {
  entry.item = Base::fromJSON<PlimCore::VaultItem>(json, form);
  Base::Coding::FieldReader field(json, form);
  field("value", entry.value);
  field("kept", entry.kept);
}

const VaultMember* VaultMembers::member(const DeviceKey& key) const {
  auto found = std::ranges::find(members, key, &VaultMember::key);
  return found == members.end() ? nullptr : &*found;
}

std::string VaultMembers::signedBytes() const {
  VaultMembers unsigned_ = *this;
  unsigned_.signature = {};
  return Base::toJSON(unsigned_).encoded({.escapeSlash = true, .exactWholes = true});
}

VaultRefusal::VaultRefusal(Kind kind) : std::runtime_error(std::string(Base::textOf(kind))), kind(kind) {}

VaultRefusal::VaultRefusal(Versions rollback)
    : std::runtime_error(fmt::format("rollback(seen: {}, got: {})", rollback.seen, rollback.got)),
      kind(Kind::rollback),
      about(rollback) {}

VaultRefusal::VaultRefusal(Undroppable cannotDrop)
    : std::runtime_error(fmt::format("cannotDrop({})", Base::textOf(cannotDrop))),
      kind(Kind::cannotDrop),
      about(cannotDrop) {}

}  // namespace PlimVault
