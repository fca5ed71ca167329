#pragma once

#include <string>
#include <vector>

/// How the person finds the application: an entry in the desktop's menus, which opens plim's own addresses too, and
/// the commands plim and plim-host in ~/.local/bin.
namespace plim_host::Launcher {

/// The entry for that program, as its file holds it.
std::string entry(const std::string& program);

/// Makes them when this program is in an application's folder and has none yet, or another's. Problems are logged.
void install();

/// What to type in a terminal for this program.
std::string typed();

/// The sub-command "launcher", for whoever installs the application. Gives the exit status.
int command(const std::vector<std::string>& arguments);

}  // namespace plim_host::Launcher
