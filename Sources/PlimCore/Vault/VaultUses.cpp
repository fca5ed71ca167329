#include "PlimCore/Vault/VaultUses.h"

#include <algorithm>

#include "PlimCore/Secrets/ActionSecrets.h"
#include "PlimCore/Secrets/SecretRef.h"
#include "PlimCore/Secrets/SecretUse.h"

namespace PlimCore {
namespace {

std::optional<VaultUse::Part> partOf(const SecretRef& ref) {
  switch (ref.kind) {
    case SecretRef::Kind::named:
      return VaultUse::Part::value;
    case SecretRef::Kind::account:
      return VaultUse::Part::account;
    case SecretRef::Kind::oneTime:
      return VaultUse::Part::code;
    case SecretRef::Kind::seen:
    case SecretRef::Kind::given:
      return std::nullopt;
  }
  return std::nullopt;
}

std::vector<VaultUse> newestFirst(std::vector<VaultUse> uses) {
  std::ranges::stable_sort(uses, std::ranges::greater(), &VaultUse::at);
  return uses;
}

}  // namespace

BASE_FIELDS(VaultUse) {
  field("at", it.at);
  field("name", it.name);
  field("part", it.part);
  field("door", it.door);
  field("client", it.client);
  field("place", it.place);
  field("outcome", it.outcome);
}

std::optional<VaultUse> VaultUse::of(const SecretRef& ref, const SecretUse& use, Outcome outcome, double at) {
  std::optional<Part> part = partOf(ref);
  if (!part) return std::nullopt;
  VaultUse entry{at, ref.text, *part, {}, {}, {}, outcome};
  if (const SecretUse::Agent* agent = use.agent()) {
    entry.door = agent->door;
    entry.client = agent->client;
    if (agent->at) entry.place = agent->at->text();
  }
  return entry;
}

VaultUses::VaultUses(size_t kept, const Base::WallClock& clock, std::vector<VaultUse> saved,
                     NewestFirst<VaultUse>::Save save)
    : clock_(clock), log_(kept, newestFirst(std::move(saved)), std::move(save)) {}

void VaultUses::record(const SecretRef& ref, const SecretUse& use, VaultUse::Outcome outcome) {
  if (auto entry = VaultUse::of(ref, use, outcome, clock_.since1970())) log_.add(std::move(*entry));
}

void VaultUses::declined(const Action& action, const Actor& by) {
  std::optional<AgentDoor> door = by.door();
  if (!door) return;
  std::vector<SecretRef> named;
  for (SecretRef& ref : secretRefs(action)) {
    if (std::ranges::find(named, ref) == named.end()) named.push_back(std::move(ref));
  }
  const SecretUse use = SecretUse::agent({}, *door, by.client(), false);
  for (const SecretRef& ref : named) record(ref, use, VaultUse::Outcome::declined);
}

}  // namespace PlimCore
