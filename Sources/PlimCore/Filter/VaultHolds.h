#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <tuple>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Actions/Actor.h"
#include "PlimCore/Shared/SignInPlace.h"

namespace PlimCore {

/// The uses of vault items that the person approved a while ago: the same agent may repeat them at the same place
/// without asking. Any thread may call.
class VaultHolds {
 public:
  struct Use {
    std::string item;
    Actor by;  ///< its name is what it says, so its credential counts too
    SignInPlace at;
  };

  /// `asks`: whether the person is asked now. Where cards are approved by themselves, nobody said yes, and nothing is
  /// held for the time after. Missing where they always are.
  VaultHolds(double seconds, const Base::Clock& clock, std::function<bool()> asks = {});

  void add(const Use& use);
  bool has(const Use& use) const;
  /// Forgets all, as when the vault locks.
  void drop();

 private:
  using Key = std::tuple<std::string, AgentDoor, std::optional<std::string>, std::string, std::string>;
  static Key keyOf(const Use& use) {
    const auto& by = std::get<Actor::Agent>(use.by.value);
    return {use.item, by.door, by.client, by.credential, use.at.text()};
  }

  const double seconds_;
  const Base::Clock& clock_;
  const std::function<bool()> asks_;
  mutable Base::Monitor monitor_;
  std::map<Key, double> until_ GUARDED_BY(monitor_);
};

}  // namespace PlimCore
