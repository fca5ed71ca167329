#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "PlimMCP/Handoff/HandoffKeys.h"
#include "PlimMCP/HandoffDoor/HandoffAsks.h"
#include "PlimMCP/HandoffDoor/HandoffShelf.h"
#include "PlimMCP/Pairing/PairClient.h"
#include "PlimMCP/SignIn/KeyRequest.h"

namespace PlimMCP {

class SignIn;
class ToolDoor;

/// Other machines of the person, which give keys to their own doors.
struct HandoffPeers {
  Peers book;
  PeerLink link;
};

/// Machines that ask their person nothing for a while: until then a request to them would only waste a yes given here.
/// Any thread may use it.
class PeerRests {
 public:
  explicit PeerRests(const Base::Clock& clock) : clock_(clock) {}
  void note(const std::string& peer, double seconds);
  /// Seconds; 0 when it can be asked.
  double left(const std::string& peer) const;

 private:
  const Base::Clock& clock_;
  mutable Base::Monitor monitor_;
  std::map<std::string, double> until_ GUARDED_BY(monitor_);  // by name
};

/// A hand-off key on its way to where its program reads it.
struct HandoffKeyUnwritten {
  std::string id;
  Handoff::Address to;
};
BASE_JSON(HandoffKeyUnwritten);

/// What moves secrets for other programs, and the moves that the person is asked about. docs/hand-off.md tells how a
/// program asks.
class Handoffs {
 public:
  /// References outlive the object, which outlives its door.
  struct Services {
    SignIn& signIn;  ///< asks the person, and has the agent keys
    const HandoffKeys& keys;
    RecordStore<HandoffKeyUnwritten>& unwritten;  ///< outlives a host that is killed
    HandoffShelf& shelf;
    const Base::Clock& clock;
    const Base::WallClock& wall;
    ReadVaultNames names;                                        ///< of the vault
    std::function<std::optional<std::string>()> remoteURL = {};  ///< of this machine's door for agents from elsewhere
    std::optional<HandoffPeers> peers = {};
    std::optional<std::string> selfName = {};  ///< by which peers know this machine
    std::optional<HandoffAsks::OpenFile> openAsks = {};
  };
  explicit Handoffs(Services services);
  /// Waits for the moves that have begun.
  ~Handoffs() { moving->end(); }

  const Services services;
  /// Shared with cards, which can end later than this object.
  const std::shared_ptr<HandoffAsks> asks;
  const std::shared_ptr<PeerRests> rests;
  const std::shared_ptr<Base::Tasks> moving = std::make_shared<Base::Tasks>("plim.hand-off");

  std::once_flag tidied;  ///< what an earlier run has left of its keys

  /// Where keys are being written: one card at a time for each place.
  class Writing {
   public:
    Writing(Handoffs& handoffs, Handoff::Address to);
    ~Writing();
    Writing(const Writing&) = delete;
    Writing& operator=(const Writing&) = delete;
    explicit operator bool() const { return free_; }

   private:
    Handoffs& handoffs_;
    const Handoff::Address to_;
    bool free_ = false;
  };

 private:
  Base::Monitor monitor_;
  std::vector<Handoff::Address> writing_ GUARDED_BY(monitor_);
};

/// Takes back what was asked with keys that the person has cut off since.
namespace Handoff {
void endLapsed(Handoffs& handoffs);
}

/// Serves POST /handoff-keys, POST /handoff and what lies under /handoff/.
void addHandoffs(ToolDoor& door, Handoffs& handoffs);

}  // namespace PlimMCP
