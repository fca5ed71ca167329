#pragma once

#include <memory>

#include "System/Local/LocalLine.h"

/// Sub-commands of this program change files that the running host guards while an agent works the screen. What the
/// person does with them counts at once, for they tell the host of it first.
namespace plim_host::CommandWrites {

/// From now on this process tells the host what it writes, if one runs.
void tell();

/// The host's end. Missing when it cannot listen.
std::unique_ptr<System::LocalLine> listen();

}  // namespace plim_host::CommandWrites
