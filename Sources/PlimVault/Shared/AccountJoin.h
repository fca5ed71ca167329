#pragma once

#include <cstdint>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "PlimVault/Book/VaultJoins.h"
#include "PlimWords/Phrase.h"

/// How a device gets into the vault through the person's account instead of a typed code. A server passes all on
/// between the two devices, and could put keys of its own in place of theirs. So the person compares six digits that
/// come from all that both devices said; and the asking device is bound to its part before it sees the other's.
// For programs that use this library from outside: none here does.
namespace PlimVault {

struct AccountJoinError : PlimWords::SpokenError {
  enum class Kind {
    broken,  ///< the asking device said something else at first
    taken,   ///< by another approver
    gone,
    notTheApprover
  };
  using enum Kind;
  explicit AccountJoinError(Kind kind);
  Kind kind;
};

/// A device's ask, as the server lists it.
struct AccountJoinOpen {
  struct Approver {
    DeviceKey key;
    Base::Data nonce;
    std::string name;
    bool operator==(const Approver&) const = default;
  };

  std::string id;
  std::string name;
  DeviceKey key;
  Base::Data commit;
  int64_t at = 0;     ///< seconds since 1970
  bool mine = false;  ///< the device that reads the list asked it
  std::optional<Approver> approver;
  std::optional<Base::Data> nonce;  ///< the asking device's, once it showed it
  std::optional<JoinAnswer> answer;

  JoinAsk ask() const { return {name, key}; }
  bool operator==(const AccountJoinOpen&) const = default;
};
BASE_JSON(AccountJoinOpen::Approver);
BASE_JSON(AccountJoinOpen);

/// Passes the two devices' letters on. Every call may block and throw; an ask that is no longer there throws
/// AccountJoinError.
class AccountJoinServer {
 public:
  virtual ~AccountJoinServer() = default;

  /// The new ask's id.
  virtual std::string ask(const JoinAsk& ask, const std::string& commit) = 0;
  virtual std::vector<AccountJoinOpen> joins() = 0;
  /// False when another device has it.
  virtual bool approve(const std::string& id, const DeviceKey& key, const std::string& nonce) = 0;
  virtual void reveal(const std::string& id, const std::string& nonce) = 0;
  virtual void answer(const std::string& id, const JoinAnswer& answer) = 0;
  virtual void done(const std::string& id) = 0;
};

namespace AccountJoin {

std::string nonce(const VaultSealer& sealer);
/// Binds the asking device to its name, keys and nonce without showing the nonce.
std::string commit(const JoinAsk& ask, const std::string& nonce, const VaultSealer& sealer);
/// The six digits that both devices show.
std::string digits(const JoinAsk& ask, const std::string& nonce, const DeviceKey& approver,
                   const std::string& approverNonce, const VaultSealer& sealer);

}  // namespace AccountJoin

}  // namespace PlimVault
