#pragma once

#include <functional>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "PlimHost/Launch/LaunchFile.h"
#include "System/Crypto/Certificates.h"

namespace plim_host {

using Arguments = std::vector<std::string>;

/// A word that makes the program do one piece of work and end. `run` gets the arguments behind the word and gives the
/// exit status.
struct SubCommand {
  std::string_view word;
  int (*run)(const Arguments&);
  bool isPersons = false;  ///< it decides what agents may do, and takes leave from the host
  /// What follows the word, with all flags that it knows; missing for what plim itself starts.
  std::optional<std::string_view> takes = {};
  std::string_view does = {};       ///< for the person; empty where they have no use for it
  std::optional<size_t> most = {};  ///< words that follow; missing where it counts them itself
};
std::span<const SubCommand> subCommands();
/// Runs the one that the arguments begin with; missing when they do not.
std::optional<int> runSubCommand(const Arguments& arguments);

/// The argument behind the first "--name"; the fallback when there is none.
std::string optionText(const Arguments& arguments, std::string_view name, std::string_view fallback);

/// What a host is started with, all of it checked.
struct Launch {
  Arguments arguments;  ///< as they were given
  uint16_t port = 0;
  uint16_t mcpPort = 0;
  uint16_t mcpRemotePort = 0;
  std::optional<std::set<std::string>> agentApps;  ///< missing: agents may act in every application
  std::string agentAppsNote;                       ///< why these, for an agent that is refused another
  std::string identityFile;
  std::string identityPassword;
  System::KeyAndCertificates identity;  ///< by which devices know the host
  LaunchFile::Settings settings;
  LaunchFile::Switches switches;

  bool on(PlimCore::LaunchSwitch which) const { return switches.at(which).on || isBrought(which); }
  /// Phones outside come in over the path layer: being found there brings it along.
  bool isBrought(PlimCore::LaunchSwitch which) const {
    return which == PlimCore::LaunchSwitch::pathLayer && switches.at(PlimCore::LaunchSwitch::rendezvous).on &&
           !switches.at(which).on;
  }
};

/// All but the switches. Ends the process when a setting cannot be used.
Launch launchOf(const Arguments& arguments);
/// The host's identity, whose key can be read; ends the process when there is none.
System::KeyAndCertificates identityOf(const Launch& launch);
/// Settles the switches, and logs those that differ from the standard; once it is sure that the host can start.
void setSwitches(Launch& launch, const Arguments& arguments);

}  // namespace plim_host
