#include <malloc.h>
#include <signal.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <system_error>

#include "Base/Threads/Task.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Owner/TerminalOwner.h"
#include "PlimHost/Service/HostService.h"
#include "PlimHost/Vault/KeyringSafe.h"
#include "PlimLink/KeyFingerprint.h"
#include "System/Processes/Programs.h"
#include "plim-host/Host/RunHost.h"
#include "plim-host/Start/CommandLine.h"
#include "plim-host/Start/Doorbell.h"
#include "plim-host/Start/OneHost.h"
#include "plim-host/Start/OwnHome.h"
#include "plim-host/Start/Setup.h"

using namespace plim_host;

namespace {

/// Windows and the host connect to the display at the same time. Without this both would look for its key by a name
/// that is kept in one place for all threads.
void nameDisplayKey() { setenv("XAUTHORITY", (Base::homeFolder() / ".Xauthority").c_str(), 0); }

/// Two doors full of connections take more than a desktop gives at first, and GLib ends the process without.
void allowManyDescriptors() {
  rlimit limit;
  if (getrlimit(RLIMIT_NOFILE, &limit) < 0) return;
  limit.rlim_cur = std::min(limit.rlim_max, std::max<rlim_t>(limit.rlim_cur, 8192));
  setrlimit(RLIMIT_NOFILE, &limit);
}

/// For a start without enough threads. On the spot: who took the host down in order would wait for threads that were
/// never told to end.
[[noreturn]] void endWithReason() {
  try {
    if (const std::exception_ptr last = std::current_exception()) std::rethrow_exception(last);
  } catch (const std::system_error& error) {
    fail(std::string("the system has no more room for plim's threads: ") + error.what());
  } catch (...) {
  }
  std::abort();
}

}  // namespace

int main(int count, char** texts) {
  // Threads come and go with the calls; each would leave a heap of its own behind, seldom empty.
  mallopt(M_ARENA_MAX, 2);
  setvbuf(stdout, nullptr, _IOLBF, 0);
  signal(SIGPIPE, SIG_IGN);
  Arguments arguments(texts + 1, texts + count);
  System::KeychainKeys::useSafe(std::make_shared<KeyringSafe>());
  if (const std::optional<int> status = runSubCommand(arguments)) return *status;
  Base::handleFailures(logLine);
  std::set_terminate(endWithReason);
  const char* service = std::getenv("XPC_SERVICE_NAME");
  if (HostService::opensSetup(arguments, System::programOf(getpid()),
                              service ? std::optional<std::string>(service) : std::nullopt)) {
    return openApplication({});
  }
  const char* isInFront = "plim runs already; its panel is in front.";
  if (arguments.empty() && Doorbell::opened()) {
    std::puts(isInFront);
    return 0;
  }
  requireOwnHome();
  Launch launch = launchOf(arguments);
  launch.identity = identityOf(launch);
  std::printf("host key %s\n", PlimLink::KeyFingerprint::ofCertificate(launch.identity.certificates.at(0))->c_str());
  setSwitches(launch, arguments);
  if (launch.on(PlimCore::LaunchSwitch::menuBar) && Doorbell::again(arguments)) {
    std::puts(isInFront);
    return 0;
  }
  nameDisplayKey();
  const std::optional<Base::FileLock> folder = holdFolder();
  closeOwnFolders();
  allowManyDescriptors();
  if (!launch.on(PlimCore::LaunchSwitch::menuBar) && isatty(STDIN_FILENO)) keychainInTerminal();
  runHost(launch);
  // Everything of ours has ended. Threads of libraries have not, and can trip over what a usual exit takes down.
  finishLog();
  std::fflush(nullptr);
  std::_Exit(0);
}
