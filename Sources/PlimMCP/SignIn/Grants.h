#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"
#include "Base/Threads/Monitor.h"
#include "PlimMCP/Keys/RecordStore.h"

namespace Base {
class WallClock;
}
namespace PlimCore {
struct ToolPolicy;
}

namespace PlimMCP {

class ToolDoor;

/// The book of what remote agents hold after the person approved their sign-in. It reads its store for every question.
/// Any thread may use it.
class Grants {
 public:
  struct Grant {
    std::string id;
    std::string asker;   ///< the agent's product
    double made = 0;     ///< since 1970, as all times here
    std::string access;  ///< the token's hash
    double accessUntil = 0;
    std::string refresh;  ///< the same for the token that renews it
    double refreshUntil = 0;
    std::optional<std::string> line = {};        ///< the hash of what all its refresh tokens begin with
    std::optional<std::string> before = {};      ///< of the access token that the present one replaced
    std::optional<std::string> client = {};      ///< the name of who worked with it last
    std::optional<double> used = {};             ///< when; up to an hour before the last time
    std::optional<std::string> approvedBy = {};  ///< the key of the paired device on which the person said yes
    std::optional<double> renewed = {};          ///< when its tokens were last replaced
    bool operator==(const Grant&) const = default;
  };
  using Store = RecordStore<Grant>;

  struct Issued {
    std::string access;
    std::string refresh;
    int64_t life = 0;  ///< of the access token, in seconds
    std::string id = {};
  };

  /// Called with a grant that was ended because somebody else has its tokens; returns at once.
  using Stolen = std::function<void(const Grant&)>;

  /// All of them outlive the book.
  Grants(const PlimCore::ToolPolicy& policy, const Base::WallClock& clock, Store& store, Stolen stolen = {});

  /// Throws when the new tokens could not be stored.
  Issued issue(const std::string& asker, const std::optional<std::string>& approvedBy = {}) const;
  /// New tokens for the old; missing when the refresh token is unknown or too old. Clients renew several times at once,
  /// so for a minute the same token gets the same answer, and so does the new one: else a call under way would fail
  /// with a token that is good for a moment only. Later the old one is a copy that somebody took, and ends the grant.
  /// Throws like `issue`; then the old ones are still good.
  std::optional<Issued> renew(const std::string& refresh) const;
  /// Gives the grant that has ended; missing when there was none. Throws when that could not be stored.
  std::optional<Grant> end(const std::string& id) const;
  /// Ends a grant whose tokens somebody else may have.
  void endStolen(const std::string& id) const;
  /// The grant that lets the holder of the access token in.
  std::optional<Grant> holder(const std::string& access) const;
  /// Notes that an agent of that name works with a grant.
  void use(const std::string& id, const std::optional<std::string>& client) const;
  /// When one did last, as far as this run or the store knows.
  std::optional<double> lastUse(const Grant& grant) const;
  /// Whether that access token was good until it ran out or was replaced.
  bool wasGood(const std::string& access) const;
  /// Whether the sign-in still stands, be it with newer tokens.
  bool lives(const std::string& id) const;

 private:
  struct Renewed {
    Issued issued;
    double until = 0;  ///< then the old token is a copy
  };
  Issued renewed(Grant& grant, const std::string& line, double now) const;
  std::optional<Issued> again(const std::string& hash, double now) const HOLDING(monitor_);

  const PlimCore::ToolPolicy& policy_;
  const Base::WallClock& clock_;
  Store& store_;
  const Stolen stolen_;
  const double began_;
  mutable Base::Monitor monitor_;                                        // held while tokens are renewed
  mutable std::map<std::string, Renewed> renewed_ GUARDED_BY(monitor_);  // by the hash of the replaced refresh token
  mutable Base::Monitor usesMonitor_;
  mutable std::map<std::string, double> uses_ GUARDED_BY(usesMonitor_);  // the last of each grant, by its id
};
BASE_JSON(Grants::Grant);

/// The credential of those who come in with that grant.
std::string credentialOf(const std::string& grant);
/// The grant behind a credential; missing for any other one.
std::optional<std::string> grantOf(const std::string& credential);

/// Lets agents in that signed in.
void addGrants(ToolDoor& door, const Grants& grants);

}  // namespace PlimMCP
