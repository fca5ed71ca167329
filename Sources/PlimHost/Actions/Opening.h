#pragma once

#include <optional>
#include <string>

#include "PlimHost/Actions/SinkServices.h"

namespace plim_host {

/// Throws an AgentError when it cannot be opened, as all of these.
void openApp(const SinkServices& services, const std::string& bundleID);
/// Opens an address, and waits until its application shows what it opened: one that runs goes on showing the page
/// before for a while.
void openAddress(const SinkServices& services, const PlimCore::Action::OpenURL& address);
/// As `PlimCore::InputSink` has it.
std::optional<std::string> startedBy(Desktop::Apps& apps, const PlimCore::Action& action);

}  // namespace plim_host
