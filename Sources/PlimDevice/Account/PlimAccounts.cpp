#include "PlimDevice/Account/PlimAccounts.h"

#include <fmt/format.h>

#include "Base/Text/Coding.h"
#include "PlimDevice/Account/AccountJoins.h"
#include "System/Crypto/Digest.h"

namespace PlimVault {
namespace {

struct Deleted {
  bool revoked = false;
};
BASE_JSON(Deleted);
BASE_FIELDS(Deleted) { field("revoked", it.revoked); }

}  // namespace

using PlimWords::phrase;
using PlimWords::whyOf;
using System::HTTPS::Response;

BASE_FIELDS(PlimAccount::Device) {
  field("device", it.device);
  field("name", it.name);
  field("at", it.at);
  field("me", it.me);
}

BASE_FIELDS(PlimAccount) {
  field("account", it.account);
  field("vault", it.vault);
  field("devices", it.devices);
  field("made", it.made);
}

std::string PlimAccounts::nonce(const VaultSealer& sealer) {
  return Base::hex(System::sha256(sealer.me().signing.bytes));
}

PlimAccount PlimAccounts::signIn(const std::string& token, const std::optional<std::string>& code,
                                 const std::string& name, const VaultSealer& by) const {
  Base::JSON::Object record{{"token", token}, {"name", name}};
  if (code) record["code"] = *code;
  return view(send("signin", std::nullopt, std::move(record), by));
}

std::optional<PlimAccount> PlimAccounts::me(const std::string& account, const VaultSealer& by) const {
  const Response answer = send("me", account, {}, by);
  if (answer.status == 403 || answer.status == 404) return std::nullopt;
  return view(answer);
}

PlimAccount PlimAccounts::link(const std::string& vault, const std::string& account, const VaultSealer& by) const {
  return view(send("vault", account, {{"vault", vault}}, by));
}

void PlimAccounts::leave(const std::string& account, const VaultSealer& by) const {
  const Response answer = send("leave", account, {}, by);
  if (answer.status != 204) throw refused(answer);
}

bool PlimAccounts::remove(const std::string& account, const VaultSealer& by) const {
  const Response answer = send("delete", account, {}, by);
  if (answer.status != 200) throw refused(answer);
  try {
    return Base::fromJSON<Deleted>(Base::JSON::parse(answer.body)).revoked;
  } catch (const Base::JSONError&) {
    throw refused(answer);
  }
}

std::unique_ptr<AccountJoinServer> PlimAccounts::joins(const std::string& account, const VaultSealer& by) const {
  return std::make_unique<AccountJoins>(*this, account, by);
}

Response PlimAccounts::send(const std::string& op, const std::optional<std::string>& account, Base::JSON::Object record,
                            const VaultSealer& by) const {
  record["op"] = op;
  record["at"] = ServiceCalls::now();
  if (account) record["account"] = *account;
  try {
    return service_.post(service_.addresses().accountURL(account, op), record, by);
  } catch (const System::HTTPS::Error& error) {
    throw AccountError(phrase("%@ 계정에 닿지 못했어요: %@", service_.name(), whyOf(error)), 0);
  }
}

AccountError PlimAccounts::refused(const Response& answer) const {
  return {phrase("%@ 계정이 거절했어요 (%@): %@", service_.name(), answer.status, ServiceCalls::words(answer)),
          answer.status};
}

PlimAccount PlimAccounts::view(const Response& answer) const {
  if (answer.status != 200) throw refused(answer);
  return Base::fromJSON<PlimAccount>(Base::JSON::parse(answer.body));
}

}  // namespace PlimVault
