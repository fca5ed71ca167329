#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimVault/Book/JoinBox.h"
#include "PlimVault/Book/VaultMemory.h"
#include "PlimVault/Book/VaultSealer.h"

/// What the shared vault stands on. Every call may block and may throw; then nothing is known of what it did.
namespace PlimVault {

/// What became of a write that expected the server to hold one version.
struct VaultWrite {
  enum class Kind {
    taken,
    stale  ///< the server holds another version, and nothing changed
  };
  Kind kind = Kind::stale;
  int64_t version = 0;  ///< that the server holds now
  bool operator==(const VaultWrite&) const = default;
};

class VaultServer {
 public:
  virtual ~VaultServer() = default;

  // `by` proves to the server which member asks.

  /// Missing when the server holds no such vault.
  virtual std::optional<VaultState> read(const std::string& vault, const VaultSealer& by) = 0;
  /// A vault that the server does not hold has the version 0.
  virtual VaultWrite write(const VaultState& state, int64_t expected, const std::string& vault,
                           const VaultSealer& by) = 0;
  /// Every list of members that the server ever took for the vault, in any order.
  virtual std::vector<VaultMembers> lists(const std::string& vault, const VaultSealer& by) = 0;

  // Mailboxes in which two devices meet that share a code. False when the server does not take the letter.

  virtual bool putJoin(std::string_view ask, const std::string& id) = 0;
  virtual std::optional<JoinBox> readJoin(const std::string& id) = 0;
  virtual bool answerJoin(std::string_view answer, const std::string& id) = 0;
};

/// What a device holds of the shared vault between two calls.
struct VaultHeld {
  std::string vault;
  VaultMembers seen;  ///< the last list of members that it trusted
  Base::Data key;     ///< the vault key of that list's epoch
  bool operator==(const VaultHeld&) const = default;
};
BASE_JSON(VaultHeld);

/// Where a device keeps that, readable by itself alone.
class VaultDevice {
 public:
  virtual ~VaultDevice() = default;

  /// Missing when the device is in no vault.
  virtual std::optional<VaultHeld> load() = 0;
  virtual void save(const VaultHeld& held) = 0;
  /// With the state.
  virtual void forget() = 0;

  /// The vault as the server showed it last, for when it cannot be asked. It need not outlive the person's login.
  virtual std::optional<VaultState> lastState() = 0;
  virtual void keepState(const VaultState& state) = 0;

  // These outlive `forget`.

  /// What the device saw of a vault.
  virtual VaultMemory memory(const std::string& vault) = 0;
  virtual void remember(const std::string& vault, const VaultMemory& memory) = 0;
  /// Vaults that the person gave up while this device was a member: what opens them, the last one last.
  virtual std::vector<VaultHeld> givenUp() = 0;
  virtual void keepGivenUp(const std::vector<VaultHeld>& all) = 0;

  /// The seed of a recovery code that the person has not written down yet.
  virtual std::optional<std::string> unshownCode() = 0;
  /// Nothing removes it.
  virtual void keepUnshownCode(const std::optional<std::string>& seed) = 0;
};

}  // namespace PlimVault
