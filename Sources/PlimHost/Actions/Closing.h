#pragma once

#include <cstdint>
#include <string>

#include "PlimHost/Actions/SinkServices.h"

namespace Desktop {
struct App;
}

namespace plim_host {

/// Waits until the application has gone that was just asked to end. Where its program goes on without a window,
/// `StepResult::stays` is noted. Throws StillOpen when a window of it stays.
void awaitEnd(Desktop::Apps& apps, Desktop::Windows& windows, const Desktop::App& app, const PlimCore::Policy& policy);

/// Asks it to end, and waits for that where an agent does.
void quitApp(const SinkServices& services, const std::string& bundleID);

/// Closes a window. Throws StillOpen when its program asks something first, and WindowControl::Failure.
void closeWindow(Desktop::Apps& apps, Desktop::Windows& windows, uint32_t number);

}  // namespace plim_host
