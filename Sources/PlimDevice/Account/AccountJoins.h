#pragma once

#include "PlimDevice/Account/PlimAccounts.h"

// For programs that use this library from outside: none here does.
namespace PlimVault {

/// The joins of one account, over the accounts service.
class AccountJoins : public AccountJoinServer {
 public:
  AccountJoins(const PlimAccounts& accounts, std::string account, const VaultSealer& by)
      : accounts_(accounts), account_(std::move(account)), by_(by) {}

  std::string ask(const JoinAsk& ask, const std::string& commit) override;
  std::vector<AccountJoinOpen> joins() override;
  bool approve(const std::string& id, const DeviceKey& key, const std::string& nonce) override;
  void reveal(const std::string& id, const std::string& nonce) override;
  void answer(const std::string& id, const JoinAnswer& answer) override;
  void done(const std::string& id) override;

 private:
  System::HTTPS::Response send(const std::string& op, Base::JSON::Object record) const;
  std::string post(const std::string& op, Base::JSON::Object record, int expected) const;

  const PlimAccounts& accounts_;
  const std::string account_;
  const VaultSealer& by_;
};

}  // namespace PlimVault
