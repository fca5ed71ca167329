#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "Base/Files/JSONFile.h"
#include "Base/Threads/Task.h"
#include "PlimCore/Records/OpenAsks.h"
#include "PlimHost/Service/HostService.h"
#include "PlimWords/Phrase.h"

namespace PlimCore {
struct Policy;
}

/// The host as a login agent: it starts when the person logs in, and again whenever it ends.
namespace plim_host::ServiceCommands {

struct Failed : PlimWords::SpokenError {
  using SpokenError::SpokenError;
  explicit Failed(const std::string& text) : SpokenError(PlimWords::phrase("%@", text)) {}
};

Base::Path agentFile();                                ///< the agent's property list
Base::Path log();                                      ///< the host's output, and the notes below
Base::Path ownKey();                                   ///< the identity that this machine makes for itself
Base::Path reopenMark();                               ///< tells the next host to open the set-up window again
Base::JSONFile<std::vector<std::string>> flagsFile();  ///< the flags of the last installation
Base::JSONFile<std::vector<PlimCore::OpenAsk>> openAsksFile();

/// The sub-command "service". Gives the exit status, or ends the process when it fails.
int command(const std::vector<std::string>& arguments);

/// Installs this program with those host flags and starts it; gives what the person reads. Throws Failed.
PlimWords::Phrase install(const std::vector<std::string>& flags, const std::string& folder);
/// The same for the end of it, which also ends the running host. Throws Failed.
PlimWords::Phrase uninstall();
/// Ends the running host until the next login, or until the person opens plim. Throws Failed.
void quit();
/// Writes the property list in its present form, with the program and flags it has, and starts the agent by it. Throws
/// Failed.
void reload();
/// Starts the running agent anew. With `reopeningSetup` the set-up window comes back. Throws Failed.
void restart(bool reopeningSetup);
/// The same for the host that runs this, once the answers under way have left. A failure stands in the log.
Base::Task restartSoon(const PlimCore::Policy& policy);
/// Throws Failed when the command fails.
std::string launchctl(const std::vector<std::string>& words);
/// The service's name for `launchctl`.
std::string target();

/// How the agent runs; empty when it is not loaded.
HostService::Status status();
/// The host flags it is installed with, or was last.
std::optional<std::vector<std::string>> flags();
/// This process is the login agent.
bool isThisProcess();
/// Adds a line to the log when there is one.
void noteInLog(const std::string& text);
/// The word behind the first `name`.
std::optional<std::string> value(const std::string& name, const std::vector<std::string>& arguments);

}  // namespace plim_host::ServiceCommands
