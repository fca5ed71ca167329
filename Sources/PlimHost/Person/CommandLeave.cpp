#include "PlimHost/Person/CommandLeave.h"

#include <fmt/format.h>
#include <unistd.h>

#include <cstdio>
#include <map>

#include "Base/Files/OwnWrites.h"
#include "Base/Random.h"
#include "Base/Threads/Monitor.h"
#include "PlimCore/Files/PlimFolder.h"
#include "System/Net/Stream.h"
#include "System/Processes/Programs.h"

namespace plim_host::CommandLeave {
namespace {

// What a sub-command says. The answer is its pass, or empty. Any other word is a pass with a file that it writes:
// "<pass>/<name>".
constexpr std::string_view runs = "runs", loosens = "loosens", asks = "asks";

/// Each of plim's folders has a host of its own.
std::string place() { return PlimCore::PlimFolder::path() / "command-line"; }

std::string say(std::string_view word, const std::string& bytes) {
  const auto any = [](pid_t) { return true; };  // whoever can pose as the host can write the files as well
  return System::LocalLine::call(place(), any, {std::string(word), bytes});
}

void tellOfWrites(const std::string& pass) {
  Base::tellWrites([pass](const Base::Path& file, std::string_view bytes) {
    if (file.parent_path() != PlimCore::PlimFolder::path()) return;
    try {
      say(pass + "/" + file.filename().string(), std::string(bytes));
    } catch (const System::NetError&) {
      // The host has ended.
    }
  });
}

/// The sub-commands that may write, each with the pass of its process.
class Passes {
 public:
  std::string make(pid_t process) {
    Base::Monitor::Hold hold(monitor_);
    return all_[process] = Base::randomUUID();
  }
  bool have(const std::string& pass, pid_t process) {
    Base::Monitor::Hold hold(monitor_);
    const auto its = all_.find(process);
    return its != all_.end() && its->second == pass;
  }

  Base::Monitor asking;  ///< held while the person is asked

 private:
  Base::Monitor monitor_;
  std::map<pid_t, std::string> all_ GUARDED_BY(monitor_);
};

std::string answer(const Services& services, Passes& passes, const System::LocalLine::Call& call) {
  if (call.method == runs) return System::isInAgentShell(call.from) ? "" : passes.make(call.from);
  if (call.method == loosens) return services.isAgents(call.from) ? "" : passes.make(call.from);
  if (call.method == asks) {
    // Another program could name a command that is not what it does.
    if (!System::runs(call.from, "/proc/self/exe")) return "";
    const Base::Monitor::Hold alone(passes.asking);  // an agent can run as many as it likes
    return services.agrees(call.bytes) ? passes.make(call.from) : "";
  }
  const size_t slash = call.method.find('/');
  if (slash != std::string::npos && passes.have(call.method.substr(0, slash), call.from)) {
    Base::noteWrite(PlimCore::PlimFolder::path() / call.method.substr(slash + 1), call.bytes);
  }
  return "";
}

}  // namespace

std::optional<std::string> refusal(const std::string& command, bool isLooser) {
  constexpr const char* persons =
      "plim's options are the person's: they run this in a terminal of their own, or use a phone.";
  const bool isAgents = System::isInAgentShell(getpid());
  if (isAgents && !isLooser) return persons;
  try {
    std::string pass = say(isLooser ? loosens : runs, command);
    if (pass.empty()) {
      fmt::print(stderr, "An agent may have run this. plim asks you first, in its panel or on your phone.\n");
      pass = say(asks, command);
    }
    if (pass.empty()) {
      return "Nothing was done: nobody said yes. Where plim cannot ask you, wait until its agents rest, and use a "
             "terminal in which none has worked.";
    }
    tellOfWrites(pass);
  } catch (const System::NetError&) {
    if (isAgents) return persons;  // no host runs
  }
  return std::nullopt;
}

std::unique_ptr<System::LocalLine> give(Services services) {
  try {
    return std::make_unique<System::LocalLine>(
        place(), [](pid_t) { return true; },
        [services, passes = std::make_shared<Passes>()](const System::LocalLine::Call& call) {
          return answer(services, *passes, call);
        },
        services.log);
  } catch (const System::NetError& error) {
    services.log(std::string("what sub-commands change may wait for a card: ") + error.what());
    return nullptr;
  }
}

}  // namespace plim_host::CommandLeave
