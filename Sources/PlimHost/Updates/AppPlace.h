#pragma once

#include <stdexcept>
#include <string>
#include <vector>

#include "Base/Files/Files.h"

/// Puts the application where applications lie.
namespace plim_host::AppPlace {

struct Failed : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// Where the person's own copy lies.
Base::Path destination();

// All throw Failed.

/// Copies the application; one that is there already goes to the trash.
void copy(const Base::Path& source, const Base::Path& target);
/// Brings it to the disk. Before it takes the place of another: else a power cut can leave neither.
void flush(const Base::Path& application);
/// Starts the application once that process has ended; returns at once.
void reopen(const Base::Path& application, pid_t after);
/// Runs a program to its end.
void tool(const std::string& program, const std::vector<std::string>& arguments);

}  // namespace plim_host::AppPlace
