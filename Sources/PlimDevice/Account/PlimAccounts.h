#pragma once

#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "PlimVault/Service/ServiceCalls.h"
#include "PlimVault/Shared/AccountJoin.h"
#include "PlimWords/Phrase.h"

namespace PlimVault {

/// A person's account on the service, the devices signed in to it and the shared vault that belongs to it.
struct PlimAccount {
  struct Device {
    std::string device;  ///< its id
    std::string name;
    int64_t at = 0;
    bool me = false;
    bool operator==(const Device&) const = default;
  };

  std::string account;  ///< its id
  std::optional<std::string> vault;
  std::vector<Device> devices;
  std::optional<bool> made;
  bool operator==(const PlimAccount&) const = default;
};
BASE_JSON(PlimAccount::Device);
BASE_JSON(PlimAccount);

/// The accounts service did not do what it was asked.
struct AccountError : PlimWords::SpokenError {
  AccountError(PlimWords::Phrase why, int status) : SpokenError(std::move(why)), status(status) {}
  int status;  ///< that it answered; 0 when no answer came
};

/// The client of the accounts service (docs/shared-vault.md). Every call waits for the answer and throws AccountError,
/// or Base::JSONError for an answer that is none.
class PlimAccounts {
 public:
  PlimAccounts(const PlimCore::VaultPolicy& policy, const System::HTTPS::Caller& web) : service_(policy, web) {}

  /// Ties a sign-in token to the device that asks for it.
  static std::string nonce(const VaultSealer& sealer);

  PlimAccount signIn(const std::string& token, const std::optional<std::string>& code, const std::string& name,
                     const VaultSealer& by) const;
  /// Missing when there is no such account, or this device does not belong to it.
  std::optional<PlimAccount> me(const std::string& account, const VaultSealer& by) const;
  PlimAccount link(const std::string& vault, const std::string& account, const VaultSealer& by) const;
  void leave(const std::string& account, const VaultSealer& by) const;
  /// Whether the sign-in was revoked with it.
  bool remove(const std::string& account, const VaultSealer& by) const;

  /// The joins of an account. This and the sealer outlive it.
  std::unique_ptr<AccountJoinServer> joins(const std::string& account, const VaultSealer& by) const;

  /// Any operation, with the record's members besides its name, time and account.
  System::HTTPS::Response send(const std::string& op, const std::optional<std::string>& account,
                               Base::JSON::Object record, const VaultSealer& by) const;
  AccountError refused(const System::HTTPS::Response& answer) const;

 private:
  PlimAccount view(const System::HTTPS::Response& answer) const;

  const ServiceCalls service_;
};

}  // namespace PlimVault
