#include "PlimMCP/Handoff/HandoffCard.h"

namespace PlimMCP::Handoff {

BASE_FIELDS(Address) {
  field("service", it.service);
  field("account", it.account);
  field("group", it.group);
}

std::string Source::text() const {
  if (auto* vault = std::get_if<Vault>(&value)) return "vault:" + vault->name;
  if (auto* key = std::get_if<AgentKey>(&value)) return "agent-key:" + key->agent;
  return std::get<Address>(value).text();
}

std::string Place::text() const {
  if (auto* address = std::get_if<Address>(&value)) return address->text();
  const Vault& vault = std::get<Vault>(value);
  return "vault:" + (vault.collection ? *vault.collection + "/" : "") + vault.item;
}

}  // namespace PlimMCP::Handoff
