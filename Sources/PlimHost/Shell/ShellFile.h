#pragma once

#include <string>
#include <vector>

#include "PlimCore/Shell/ShellSettings.h"
#include "PlimHost/Person/PersonFile.h"

/// Which shell commands agents may run: the file shell.json.
namespace plim_host::ShellFile {

const PersonFile<PlimCore::ShellSettings>& file();

/// The present settings. While the file cannot be read nothing is allowed, and the log says so.
PlimCore::ShellSettings load();

/// Changes the settings in the file. Throws when it cannot be read or written; then it stays as it is.
void change(const std::function<void(PlimCore::ShellSettings&)>& change);

/// Puts this very command on the list of allowed ones. Problems are logged.
void allow(const std::string& command);

/// The sub-command "shell": shows the modes, or sets one. Gives the exit status.
int command(const std::vector<std::string>& arguments);

}  // namespace plim_host::ShellFile
