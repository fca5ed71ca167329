#pragma once

#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "PlimVault/Shared/AccountJoin.h"
#include "PlimVault/Shared/E2EStore.h"

// For programs that use this library from outside: none here does.
namespace PlimVault {

/// What the device that wants in has to show now.
struct AccountJoinStep {
  /// The person compares the digits with those on the device of that name.
  struct Compare {
    std::string digits, with;
    bool operator==(const Compare&) const = default;
  };
  struct Joined {
    std::string by;
    bool operator==(const Joined&) const = default;
  };
  struct Waiting {
    bool operator==(const Waiting&) const = default;
  };
  std::variant<Waiting, Compare, Joined> value;
  bool operator==(const AccountJoinStep&) const = default;
};

// Whoever shows the join on a screen calls these as often as it wants to look again, one call at a time. Store and
// server outlive them. Failures throw AccountJoinError, E2EError, and the store's and server's own.

/// An account join on the device that wants in.
class AccountJoining {
 public:
  AccountJoining(E2EStore& store, AccountJoinServer& server);

  const std::string& id() const { return id_; }
  AccountJoinStep step();
  /// The person says that the digits match. Before that no answer is taken: it could be anybody's.
  void matched() { isMatched_ = approver_.has_value(); }
  void cancel() { server_.done(id_); }

 private:
  E2EStore& store_;
  AccountJoinServer& server_;
  const JoinAsk ask_;
  const std::string nonce_;
  std::string id_;
  std::optional<AccountJoinOpen::Approver> approver_;  // the first that showed; no other one counts
  bool isMatched_ = false;
};

/// The same on the member that lets it in.
class AccountApproving {
 public:
  /// The asks that this device can take.
  static std::vector<AccountJoinOpen> asking(const std::vector<AccountJoinOpen>& joins);
  static void decline(const AccountJoinOpen& join, AccountJoinServer& server) { server.done(join.id); }

  AccountApproving(AccountJoinOpen join, E2EStore& store, AccountJoinServer& server);

  const AccountJoinOpen& join() const { return join_; }
  /// Missing until the other device has shown its part.
  std::optional<std::string> digits();
  /// The person says that they match.
  void admit();

 private:
  const AccountJoinOpen join_;
  E2EStore& store_;
  AccountJoinServer& server_;
  const std::string nonce_;
  std::optional<std::string> revealed_;  // the other's nonce, once it was checked
};

}  // namespace PlimVault
