#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Vault/SecretStore.h"
#include "PlimVault/Book/VaultBook.h"
#include "PlimVault/Book/VaultServer.h"

namespace PlimCore {
struct VaultPolicy;
}

namespace PlimVault {

/// The shared vault's own failures; `what()` is a Korean sentence for the person.
struct E2EError : PlimWords::SpokenError {
  enum class Kind { serverLost, busy, alreadyInVault, noSuchVault, notInVault, noSuchJoin, codeWaits };
  using enum Kind;
  /// `about` is the vault's id, or how often was tried.
  explicit E2EError(Kind kind, const std::string& service = {}, const std::string& about = {});
  Kind kind;
};

/// The vault that several devices share. Only they can open it; the server keeps sealed bytes.
///
/// Nothing of it is kept here between two calls: each asks the server, checks what it is told, and writes only onto the
/// version that it read. So a call may take as long as the server's answers, and throws VaultRefusal where the server
/// tells what cannot be, VaultDoubt where the person has to say what counts, and the errors of the server, the device
/// and the sealer. Any thread may call; calls run one after the other.
class E2EStore : public PlimCore::SecretStore {
 public:
  struct Services {
    std::shared_ptr<VaultServer> server;
    std::shared_ptr<VaultDevice> device;
    std::shared_ptr<const VaultSealer> sealer;
    std::string name;                     ///< this device's, as the others see it
    const PlimCore::VaultPolicy& policy;  ///< outlives the store, like the clock
    const Base::WallClock& clock;
    /// Told the names of members that others let in since this device looked; returns at once. Without it the device
    /// has not seen them, and another program of it tells.
    std::function<void(const std::vector<std::string>&)> joined = {};
    const Base::Clock& time = Base::monotonicClock();  ///< for how long the server kept somebody waiting
  };
  explicit E2EStore(Services services);

  // A device in no vault has an empty one, and makes a vault with the first change that keeps an item.

  PlimWords::Phrase place() const override;
  std::vector<PlimCore::KeptSecret> items() override;
  std::optional<std::string> value(const std::string& name) override;
  std::map<std::string, std::string> allValues() override;
  /// One write to the server, for which the steps begin anew when another device wrote first.
  void doAsOne(const Steps& steps) override;

  /// Whether this device could note what it saw last. On a full disk it cannot, and notes it with a later reading.
  bool isNoted();
  /// What this device saw in the vault last, without asking the server. Empty when it saw nothing.
  std::unique_ptr<PlimCore::SecretStore> lastSeen();

  // Members.

  struct Seat {
    DeviceKey key;
    std::string name;
    bool thisMac = false;
    bool recovery = false;  ///< no device, but the recovery code
    bool operator==(const Seat&) const = default;
  };
  std::vector<Seat> seats();
  using SecretStore::remove;
  void remove(const DeviceKey& device);
  void leave();
  /// Forgets the vault of which this may be the last device, or that cannot be read. What opens it is kept, so that the
  /// device can take it up again.
  void abandon();
  /// Goes back into the vault that was given up last. Throws when it cannot be read; then it stays given up.
  void takeUp();

  // What the server shows and this device saw go.

  /// What the last reading doubted; missing when it did not.
  std::optional<VaultDoubt::About> doubt();
  // The person read what is doubted and spoke of it, or of some members that came back. Both throw VaultDoubt when by
  // now it is something else. After a strange list the vault gets a new key either way: others may have the old one.

  /// It counts. An earlier state does so with what this device saw since, where `about` says that it is known.
  void accept(const VaultDoubt::About& read, const VaultDoubt::About& about);
  /// These members go again.
  void refuse(const VaultDoubt::About& read, const VaultDoubt::About& about);

  /// The items with which this device can go on elsewhere.
  struct Copy {
    std::unique_ptr<PlimCore::SecretStore> items;
    bool isEarlier = false;  ///< as the server shows them, which went back; else as this device saw them last
  };
  /// For a vault that cannot be read, or that is doubted. Missing where this device knows nothing of it, or is out.
  std::optional<Copy> copy();

  // Getting in. The new device asks, and asks again whether it was answered; a member finds the ask and adds it.

  JoinAsk asking() const { return {services_.name, services_.sealer->me()}; }
  JoinCode askToJoin();
  void askToJoin(const JoinCode& code);
  /// The name of the member that let this device in; missing as long as none has.
  std::optional<std::string> joined(const JoinCode& code);
  /// The same with an answer that came by another way, and has to be the approver's.
  std::string take(const JoinAnswer& answer, const DeviceKey& approver);

  std::optional<JoinAsk> waitingAsk(const JoinCode& code);
  /// Throws E2EError when nobody asks with that code.
  JoinAsk joinAsked(const JoinCode& code);
  void add(const JoinAsk& ask, const JoinCode& code);
  /// Makes the device a member; the answer is for it.
  JoinAnswer admit(const JoinAsk& ask);

  // The recovery code is made with the vault and stays until the person has written it down.

  struct Here {
    bool inVault = false;
    bool codeWaits = false;  ///< to be written down
    bool givenUp = false;    ///< there is a vault to take up again
    bool operator==(const Here&) const = default;
  };
  Here here();
  bool inVault() { return here().inVault; }
  std::optional<RecoveryCode> codeToShow();
  void codeWritten();
  /// Takes the code's vault over for this device alone; the others lose it.
  void recover(const RecoveryCode& code);

  const VaultSealer& sealer() const { return *services_.sealer; }

 private:
  class Draft;
  using Rule = std::function<VaultState(const OpenedVault&)>;

  /// Holds the store for a call. After one that the server did not answer it throws the same for as long as that one
  /// had waited: one step of a person or an agent reads the vault several times.
  class __attribute__((scoped_lockable)) Turn {
   public:
    explicit Turn(E2EStore& store) __attribute__((acquire_capability(store.monitor_)));
    ~Turn() __attribute__((release_capability())) {}
    Turn(const Turn&) = delete;

   private:
    const double came_;
    const Base::Monitor::Hold hold_;
  };

  std::optional<VaultState> read(const std::string& vault) HOLDING(monitor_);
  VaultKey keyOf(const VaultMembers& list, const VaultHeld& held) const;

  /// The vault as the server shows it, and what is doubtful about it.
  struct Shown {
    OpenedVault vault;
    VaultHeld held;  ///< before it was read
    VaultMemory memory;
    std::optional<VaultDoubt::About> doubt;
    std::optional<OpenedVault> last;  ///< as this device saw it last, where it went back since
    bool isListDoubted = false;
  };
  std::optional<Shown> shown() HOLDING(monitor_);
  /// The same; throws where the person has to say whether this is what they read of.
  Shown shown(const VaultDoubt::About& read) HOLDING(monitor_);
  std::optional<OpenedVault> opened() HOLDING(monitor_);
  /// The same for reading; empty where this device is in no vault.
  Draft draft() HOLDING(monitor_);
  /// The vault as this device saw it last, for as long as it knows.
  std::optional<OpenedVault> last() HOLDING(monitor_);
  /// From now on the vault is what this device saw. Nobody's reading fails where that cannot be noted now.
  void take(const OpenedVault& vault, const VaultHeld& before, VaultMemory memory) HOLDING(monitor_);
  void keepState(const VaultState& state) HOLDING(monitor_);
  void tellOfNew(const VaultMembers& list, const VaultMembers& seen) HOLDING(monitor_);
  void wrote(const VaultState& next) HOLDING(monitor_);
  /// Gives the vault, as it is shown, a new key that these members alone get.
  VaultState writeRenewed(Shown now, std::vector<VaultMember> members) HOLDING(monitor_);
  /// Brings the vault to the server, in the place of the one that is shown, for members who have its key; `seen` is the
  /// version of a list that theirs follows. Missing when nothing changed.
  std::optional<VaultState> writeFor(std::vector<VaultMember> members, const VaultState& shown, OpenedVault vault,
                                     int64_t seen) HOLDING(monitor_);
  /// Brings the state to the server in the place of the one that is shown, as the member whose sealer it is, and gives
  /// it with the server's count.
  VaultState writeOnto(const VaultState& shown, VaultState next, const VaultSealer& member) HOLDING(monitor_);
  /// The vault without these members, under a new key.
  void putOut(Shown now, const std::vector<VaultMemory::Member>& members) HOLDING(monitor_);
  /// These may be members again.
  void letBack(const std::string& vault, const std::vector<VaultMemory::Member>& members) HOLDING(monitor_);
  /// What is doubtful about the list; throws when it is to be trusted in no way.
  std::optional<VaultDoubt::Kind> trust(const VaultMembers& list, const VaultMembers& seen, const VaultMemory& memory)
      HOLDING(monitor_);
  bool change(const Rule& rule) HOLDING(monitor_);
  bool isThere(VaultState state) HOLDING(monitor_);
  void make(const Rule& rule) HOLDING(monitor_);
  bool isLeftOut() HOLDING(monitor_);
  void refuseInVault() HOLDING(monitor_);
  /// Nobody else has the words: they go with the vault that this device leaves, or that follows.
  void refuseUnwritten() HOLDING(monitor_);
  std::string takeOver(const JoinAnswer& answer) HOLDING(monitor_);
  JoinAnswer admitted(const JoinAsk& ask) HOLDING(monitor_);

  VaultServer& server() const { return *services_.server; }
  VaultDevice& device() const { return *services_.device; }

  const Services services_;
  const int64_t tries_;  ///< writes of one change, when others write first
  Base::Monitor monitor_;
  std::exception_ptr silence_ GUARDED_BY(monitor_);  // why the server gave no answer the last time
  double silentUntil_ GUARDED_BY(monitor_) = 0;
  std::optional<VaultDoubt::About> doubt_ GUARDED_BY(monitor_);  // of the last reading
  bool isStateKept_ GUARDED_BY(monitor_) = false;                // in this run
  bool isNoted_ GUARDED_BY(monitor_) = true;
};

}  // namespace PlimVault
