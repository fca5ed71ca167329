#pragma once

#include <cstdint>
#include <string>

namespace Desktop {
class Apps;
struct App;
class Windows;
}  // namespace Desktop

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// Waits until the application has gone that was just asked to end. Where its program goes on without a window,
/// `StepResult::stays` is noted. Throws StillOpen when a window of it stays.
void awaitEnd(Desktop::Apps& apps, Desktop::Windows& windows, const Desktop::App& app, const PlimCore::Policy& policy);

/// Closes a window. Throws StillOpen when its program asks something first, and WindowControl::Failure.
void closeWindow(Desktop::Apps& apps, Desktop::Windows& windows, uint32_t number);

}  // namespace plim_host
