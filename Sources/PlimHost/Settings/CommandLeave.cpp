#include "PlimHost/Settings/CommandLeave.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <utility>

#include "Base/Files/OwnWrites.h"
#include "Base/Random.h"
#include "Base/Threads/Monitor.h"
#include "Base/UnlessEmpty.h"
#include "PlimCore/Files/PlimFolder.h"
#include "System/Net/Stream.h"
#include "System/Processes/Programs.h"

namespace plim_host::CommandLeave {
namespace {

// What a sub-command says. The answer is its pass, or empty. Any other word is a pass with a file that it writes:
// "<pass>/<name>".
constexpr std::string_view runs = "runs", loosens = "loosens", asks = "asks";
/// In place of a pass for a program that is not the host's own, as an older build: it may go on, and what it writes
/// counts like what an editor writes.
constexpr const char* none = "none";
/// In place of a pass where the host starts anew.
constexpr const char* anew = "anew";

/// Each of plim's folders has a host of its own.
std::string place() { return PlimCore::PlimFolder::path() / "command-line"; }

std::string say(std::string_view word, const std::string& bytes) {
  const auto any = [](pid_t) { return true; };  // whoever can pose as the host can write the files as well
  return System::LocalLine::call(place(), any, {std::string(word), bytes});
}

void tellOfWrites(const std::string& pass) {
  Base::tellWrites([pass, isTold = false](const Base::Path& file, std::string_view bytes) mutable {
    if (file.parent_path() != PlimCore::PlimFolder::path()) return;
    if (pass == none) {
      if (std::exchange(isTold, true)) return;
      fmt::print(
          stderr,
          "The plim that runs is another build than this one. Where an agent is at work, it puts this change back "
          "and asks you on a card. Start plim anew to have such changes count at once.\n");
      return;
    }
    try {
      say(pass + "/" + file.filename().string(), std::string(bytes));
    } catch (const System::NetError&) {
      // The host has ended.
    }
  });
}

/// What a sub-command may write.
struct Pass {
  std::string id;
  bool mayLoosen = false;
};

/// The sub-commands that may write, each with the pass of its process.
class Passes {
 public:
  std::string make(pid_t process, bool mayLoosen) {
    Base::Monitor::Hold hold(monitor_);
    return (all_[process] = {Base::randomUUID(), mayLoosen}).id;
  }
  std::optional<Pass> find(const std::string& id, pid_t process) {
    Base::Monitor::Hold hold(monitor_);
    const auto its = all_.find(process);
    return its != all_.end() && its->second.id == id ? std::optional(its->second) : std::nullopt;
  }

  Base::Monitor asking;  ///< held while the person is asked

 private:
  Base::Monitor monitor_;
  std::map<pid_t, Pass> all_ GUARDED_BY(monitor_);
};

void note(const Services& services, Passes& passes, const System::LocalLine::Call& call) {
  const size_t slash = call.method.find('/');
  if (slash == std::string::npos) return;
  const std::string file = call.method.substr(slash + 1);
  const std::optional<Pass> pass = passes.find(call.method.substr(0, slash), call.from);
  if (!pass || (!pass->mayLoosen && services.loosens(file, call.bytes))) return;
  Base::noteWrite(PlimCore::PlimFolder::path() / file, call.bytes);
}

std::string answer(const Services& services, Passes& passes, const System::LocalLine::Call& call) {
  // Another program could name a command that is not what it does.
  const auto isOwn = [&] { return System::runsCopyOf(call.from, "/proc/self/exe"); };
  if (call.method == runs) {
    if (System::isInAgentShell(call.from)) return "";
    return isOwn() ? passes.make(call.from, false) : none;
  }
  if (call.method == loosens) {
    if (services.isAgents(call.from)) return "";
    return isOwn() ? passes.make(call.from, true) : none;
  }
  if (call.method == asks) {
    const Base::Monitor::Hold alone(passes.asking);  // an agent can run as many as it likes
    if (!isOwn()) return services.restarts() ? anew : "";
    const std::optional<std::string> by = services.agrees(call.bytes);
    return by ? passes.make(call.from, true) + " " + *by : "";
  }
  note(services, passes, call);
  return "";
}

}  // namespace

Leave take(const std::string& command, bool isLooser) {
  constexpr const char* persons =
      "plim's options are the person's: they run this in a terminal of their own, or use a phone.";
  const bool isAgents = System::isInAgentShell(getpid());
  if (isAgents && !isLooser) return {persons};
  Leave leave;
  try {
    std::string pass = say(isLooser ? loosens : runs, command);
    if (pass.empty()) {
      fmt::print(stderr, "An agent may have run this. plim asks you first, in its panel or on your phone.\n");
      pass = say(asks, command);
      if (pass == anew) return {.refusal = {}, .restarts = true};
      const size_t space = std::min(pass.find(' '), pass.size());
      leave.by = Base::unlessEmpty(pass.substr(std::min(space + 1, pass.size())));
      pass.resize(space);
    }
    if (pass.empty()) {
      return {
          "Nothing was done: nobody said yes. Where plim cannot ask you, wait until its agents rest, and use a "
          "terminal in which none has worked."};
    }
    tellOfWrites(pass);
  } catch (const System::NetError&) {
    if (isAgents) return {persons};  // no host runs
  }
  return leave;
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
