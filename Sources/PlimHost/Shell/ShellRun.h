#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "Base/Files/Files.h"
#include "PlimCore/Session/Interfaces.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimCore/Shell/ShellJob.h"

namespace PlimCore {
class SecretFilter;
struct ShellSettings;
}  // namespace PlimCore

/// The shell commands of agents: each is a login shell in a process group of its own, with bounded and filtered output.
namespace plim_host::ShellRun {

/// Starts the command and returns at once. It runs on when nobody holds the job, until it ends, is stopped or its time
/// is up; `whileRunning` is kept until then. `policy` and `filter` outlive it. Throws System::ProcessError or
/// FileError.
std::shared_ptr<PlimCore::ShellJob> start(const std::string& command, const PlimCore::Environment& environment,
                                          const PlimCore::Policy& policy, const PlimCore::SecretFilter& filter,
                                          std::shared_ptr<const void> whileRunning = nullptr);

/// Ends what still runs of the commands of agents that the person has cut off, or for whose door the shell is off now.
/// Returns at once.
void endLapsed(const PlimCore::ShellSettings& now);

/// Ends all commands that run now and what others left in the background. Returns at once; new ones may start.
void endCommands();

/// Whether a command under way uses a program that drives the screen.
bool worksScreen();

/// Whether a command is under way; what others left in the background does not count.
bool isUnderWay();

/// Whether a command, or what one left in the background, ran that many seconds ago or has run since.
bool hasRun(double ago);

/// Ends all commands that still run and what others left in the background, asked first and then forced, and waits for
/// them. None starts afterwards.
void endAll();

/// The folder of the command-line tool that commands find on their PATH; missing when there is none.
const std::optional<Base::Path>& helpers();

}  // namespace plim_host::ShellRun
