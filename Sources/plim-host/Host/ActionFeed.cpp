#include "plim-host/Host/ActionFeed.h"

#include "PlimCore/Session/SessionCore.h"
#include "PlimHost/Log/Log.h"

namespace plim_host {

void ActionFeed::put(PlimCore::Action action, PlimCore::Actor by) {
  submit_.post([this, action = std::move(action), by = std::move(by)] {
    try {
      core_.submit({.action = action, .by = by});
    } catch (const std::exception& error) {
      logLine("action " + std::string(Base::textOf(action.name())) + ": " + error.what());
    }
  });
}

}  // namespace plim_host
