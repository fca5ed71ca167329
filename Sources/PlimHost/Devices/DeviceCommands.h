#pragma once

#include <string>
#include <vector>

/// Sub-commands for the paired devices. They work with or without a running host, and give the exit status.
namespace plim_host::DeviceCommands {

/// "devices": a line for each.
int list(const std::vector<std::string>& arguments);
/// "forget": the device that the first argument names. With "--all" also what it let in, with "--keep" not; without
/// either the person is asked in the terminal.
int forget(const std::vector<std::string>& arguments);

}  // namespace plim_host::DeviceCommands
