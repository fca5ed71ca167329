#pragma once

#include <optional>

#include "Base/Threads/Bound.h"
#include "PlimCore/Session/Lanes.h"
#include "PlimMCP/Runner/CoreRunner.h"

namespace PlimMCP {

/// One call's work on the screen: its steps follow each other, and no other call of the same agent comes between them.
class ScreenTask {
 public:
  /// Both outlive it.
  ScreenTask(CoreRunner& runner, const Caller& caller) : runner_(runner), caller_(caller) {}

  /// That of the running call.
  static const Base::Bound<ScreenTask*> current;

  /// Before each step; the first one waits until the agent's earlier calls are done. Throws LaneBusy.
  void step(PlimCore::ActionName action);

 private:
  CoreRunner& runner_;
  const Caller& caller_;
  std::optional<PlimCore::Lanes::Turn> turn_;
};

}  // namespace PlimMCP
