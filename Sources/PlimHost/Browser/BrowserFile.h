#pragma once

#include <string>
#include <vector>

#include "PlimCore/Browser/BrowserSettings.h"
#include "PlimCore/Browser/KeptTabs.h"
#include "PlimHost/Person/PersonFile.h"

/// The person's rules for the agent browser: the file browser.json.
namespace plim_host::BrowserFile {

const PersonFile<PlimCore::BrowserSettings>& file();

/// The present rules. While the file cannot be read they are the defaults, and the log says so.
PlimCore::BrowserSettings load();

/// The open tabs. While their file cannot be read there are none, and the log says so.
std::vector<PlimCore::KeptTab> tabs();

/// The sub-command "browser": shows the rules, or changes one. Gives the exit status, or ends the process when it
/// cannot do as asked.
int command(const std::vector<std::string>& arguments);

}  // namespace plim_host::BrowserFile
