#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"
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
    bool operator==(const Grant&) const = default;
  };
  using Store = RecordStore<Grant>;

  struct Issued {
    std::string access;
    std::string refresh;
    int64_t life = 0;  ///< of the access token, in seconds
  };

  /// All of them outlive the book.
  Grants(const PlimCore::ToolPolicy& policy, const Base::WallClock& clock, Store& store)
      : policy_(policy), clock_(clock), store_(store) {}

  /// Throws when the new tokens could not be stored.
  Issued issue(const std::string& asker) const;
  /// New tokens for the old; missing when the refresh token is unknown or too old. Throws like `issue`; then the old
  /// ones are still good.
  std::optional<Issued> renew(const std::string& refresh) const;
  /// The grant that lets the holder of the access token in.
  std::optional<Grant> holder(const std::string& access) const;
  /// Whether the sign-in still stands, be it with newer tokens.
  bool lives(const std::string& id) const;

 private:
  Issued renewed(Grant& grant, double now) const;

  const PlimCore::ToolPolicy& policy_;
  const Base::WallClock& clock_;
  Store& store_;
};
BASE_JSON(Grants::Grant);

/// Lets agents in that signed in.
void addGrants(ToolDoor& door, const Grants& grants);

}  // namespace PlimMCP
