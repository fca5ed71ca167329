#include "PlimVault/Book/VaultRecords.h"

#include <algorithm>

namespace PlimVault {
namespace {

using PlimWords::phrase;
using Kind = VaultRefusal::Kind;
using Undroppable = VaultRefusal::Undroppable;

PlimWords::Phrase sentence(Kind kind) {
  switch (kind) {
    case Kind::badSignature:
      return phrase("금고의 기기 목록이 서명과 달라요. 서버가 끼어들었을 수 있어서 멈췄어요");
    case Kind::notAMember:
      return phrase("이 Mac이 금고에서 빠졌거나, 금고에 없는 기기가 목록을 바꿨어요");
    case Kind::otherVault:
      return phrase("서버가 다른 금고를 보냈어요");
    case Kind::cannotOpen:
      return phrase("금고의 값이 이 Mac의 열쇠로 열리지 않아요");
    case Kind::tooManyMembers:
      return phrase("금고에 기기가 더 들어갈 자리가 없어요");
    case Kind::rollback:
    case Kind::cannotDrop:
      break;  // they say more
  }
  return {};
}

PlimWords::Phrase sentence(Undroppable which) {
  switch (which) {
    case Undroppable::thisDevice:
      return phrase("이 Mac은 뺄 수 없어요. 금고에서 나가 주세요");
    case Undroppable::recovery:
      return phrase("복구 코드는 금고에서 뺄 수 없어요");
    case Undroppable::lastDevice:
      return phrase("금고에 남는 기기가 없어서 나갈 수 없어요");
  }
  return {};
}

}  // namespace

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

BASE_FIELDS(VaultWriting) {
  field("count", it.count);
  field("content", it.content);
  field("mark", it.mark);
}

// The item's own members and three more lie in one object.

Base::JSON recordToJSON(const VaultEntry& entry, const Base::JSONForm& form) {
  const Base::JSON item = Base::toJSON(entry.item, form);
  Base::JSON::Object all = *item.object();
  all["value"] = entry.value;
  all["kept"] = Base::toJSON(entry.kept, form);
  if (entry.writings) all["writings"] = Base::toJSON(*entry.writings, form);
  if (entry.gone) all["gone"] = Base::toJSON(*entry.gone, form);
  return all;
}

void recordFromJSON(VaultEntry& entry, const Base::JSON& json, const Base::JSONForm& form) {
  entry.item = Base::fromJSON<PlimCore::VaultItem>(json, form);
  Base::Records::FieldReader field(json, form);
  field("value", entry.value);
  field("kept", entry.kept);
  field("writings", entry.writings);
  field("gone", entry.gone);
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

VaultRefusal::VaultRefusal(Kind kind) : SpokenError(sentence(kind)), kind(kind) {}

VaultRefusal::VaultRefusal(Versions rollback)
    : SpokenError(
          phrase("서버가 지난 기기 목록(%@)을 다시 보냈어요 (이 Mac이 본 것은 %@이에요)", rollback.got, rollback.seen)),
      kind(Kind::rollback),
      about(rollback) {}

VaultRefusal::VaultRefusal(Undroppable cannotDrop)
    : SpokenError(sentence(cannotDrop)), kind(Kind::cannotDrop), about(cannotDrop) {}

}  // namespace PlimVault
