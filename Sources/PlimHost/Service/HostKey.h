#pragma once

#include <string>
#include <vector>

#include "Base/Files/Files.h"

/// The key by which paired devices know this host.
namespace plim_host::HostKey {

/// Makes the file with a new key, closed by the password. False when there is a file already, whatever it holds. Throws
/// when it cannot be made.
bool ensure(const Base::Path& path, const std::string& password);

/// The sub-command "identity FILE [PASSWORD]", which makes one. Gives the exit status.
int command(const std::vector<std::string>& arguments);

}  // namespace plim_host::HostKey
