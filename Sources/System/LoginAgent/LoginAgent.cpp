#include "System/LoginAgent/LoginAgent.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/un.h>
#include <unistd.h>

#include <optional>

#include "Base/Files/PersonFolders.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "System/LoginAgent/LogSize.h"
#include "System/LoginAgent/PropertyList.h"
#include "System/Poll.h"
#include "System/Processes/Child.h"

namespace System {
namespace {

constexpr double endGrace = 20;   // seconds that the program has to end when it is asked to
constexpr double startPause = 1;  // between its end and its next start; twice as long each time that it ends early
constexpr double longestPause = 30;
constexpr double earlyEnd = 10;  // seconds that it has to run to be started again at once
constexpr uintmax_t largestLog = 20'000'000;
constexpr double logLook = 30;     // seconds between looks at its size
constexpr double answerWait = 30;  // longest wait for a keeper to do as told

/// What a keeper shares with those who ask after it.
struct KeeperPlace {
  std::string label;

  Base::Path file(const char* ending) const { return Base::PersonFolders::state() / (label + ending); }
  /// Held by the keeper as long as it runs.
  Base::Path lock() const { return file(".lock"); }
  /// What "print" shows; of a keeper that was killed it may be left over.
  Base::Path state() const { return file(".state"); }
  /// Has the desktop start the keeper at login.
  Base::Path entry() const { return Base::PersonFolders::config() / "autostart" / (label + ".desktop"); }

  /// Missing when no keeper runs.
  std::optional<std::string> read() const {
    const Base::Descriptor file(open(lock().c_str(), O_RDONLY | O_CLOEXEC));
    if (!file || flock(file.get(), LOCK_SH | LOCK_NB) == 0) return std::nullopt;
    return Base::readFile(state());
  }
};

/// The number behind "name = " on a line of the state.
std::optional<pid_t> numberIn(const std::string& state, std::string_view name) {
  for (std::string_view line : Base::lines(state)) {
    if (!line.starts_with(name) || !line.substr(name.size()).starts_with(" = ")) continue;
    return Base::wholeNumber(line.substr(name.size() + 3));
  }
  return std::nullopt;
}

void signalKeeper(const KeeperPlace& place, int signal) {
  const std::optional<std::string> state = place.read();
  if (const std::optional<pid_t> keeper = state ? numberIn(*state, "keeper") : std::nullopt) kill(*keeper, signal);
}

/// An argument in the Exec line of a desktop entry.
std::string quoted(const std::string& argument) {
  std::string out = "\"";
  for (const char c : argument) {
    if (c == '\\') {
      out += "\\\\\\\\";
    } else if (c == '"' || c == '`' || c == '$') {
      out += fmt::format("\\\\{}", c);
    } else if (c == '%') {
      out += "%%";
    } else {
      out += c;
    }
  }
  return out + "\"";
}

struct Job {
  std::string label;
  Launch launch;
  Base::Path log;
  std::vector<std::string> services;

  /// Throws with a whole sentence.
  static Job read(const Base::Path& description);
};

Job Job::read(const Base::Path& description) {
  const std::optional<std::string> bytes = Base::readFile(description);
  if (!bytes) throw std::runtime_error("There is no file " + description.string() + ".");
  const Base::JSON list = PropertyList::parse(*bytes);
  Job job{list.textAt("Label").value_or(""), {}, list.textAt("StandardOutPath").value_or(""), {}};
  const Base::JSON* words = list["ProgramArguments"];
  for (const Base::JSON& word : words && words->array() ? *words->array() : Base::JSON::Array()) {
    if (word.string()) job.launch.arguments.push_back(*word.string());
  }
  if (job.label.empty() || job.label.find('/') != std::string::npos || job.launch.arguments.empty()) {
    throw std::runtime_error("The file " + description.string() + " describes no program.");
  }
  job.launch.program = job.launch.arguments.front();
  job.launch.arguments.erase(job.launch.arguments.begin());
  job.launch.folder = list.textAt("WorkingDirectory").value_or("");
  job.launch.environment = ownEnvironment();
  (*job.launch.environment)["XPC_SERVICE_NAME"] = job.label;
  // The session knows the keeper by it. It would take any program that has it for the keeper, and start that anew.
  job.launch.environment->erase("DESKTOP_AUTOSTART_ID");
  const Base::JSON* services = list["MachServices"];
  for (const auto& [name, on] : services && services->object() ? *services->object() : Base::JSON::Object()) {
    job.services.push_back(name);
  }
  return job;
}

/// Readable once the person's session has ended: the server of the display on which this process was started. Its
/// socket may outlive it.
Base::Descriptor endOfSession() {
  const std::string display = getenv("DISPLAY") ? getenv("DISPLAY") : "";
  if (!display.starts_with(':')) return {};  // elsewhere, or none
  sockaddr_un place{.sun_family = AF_UNIX};
  ("/tmp/.X11-unix/X" + display.substr(1, display.find('.') - 1)).copy(place.sun_path, sizeof place.sun_path - 1);
  const Base::Descriptor line(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  ucred server{};
  socklen_t size = sizeof server;
  if (connect(line.get(), reinterpret_cast<const sockaddr*>(&place), sizeof place) < 0) return {};
  if (getsockopt(line.get(), SOL_SOCKET, SO_PEERCRED, &server, &size) < 0 || server.pid == 0) return {};
  return Base::Descriptor(int(syscall(SYS_pidfd_open, server.pid, 0)));
}

/// The keeper's signals. They are blocked and waited for: its program's end, the wish for a new start, the own end. The
/// end of the session counts as that too.
class Signals {
 public:
  Signals() {
    sigset_t set;
    sigemptyset(&set);
    for (int signal : {SIGCHLD, SIGUSR1, SIGTERM, SIGINT}) sigaddset(&set, signal);
    sigprocmask(SIG_BLOCK, &set, nullptr);
    ::signal(SIGHUP, SIG_IGN);  // it outlives the terminal from which it was started
    signals_ = made(signalfd(-1, &set, SFD_CLOEXEC | SFD_NONBLOCK));
  }
  /// The next signal; 0 when none came in that time.
  int next(double seconds) const {
    const Limit limit = Limit::in(seconds);
    pollfd watched[] = {{signals_.get(), POLLIN, 0}, {session_.get(), POLLIN, 0}};
    while (waitFor(watched, limit) == Woken::ready) {
      signalfd_siginfo signal;
      if (read(signals_.get(), &signal, sizeof signal) == sizeof signal) return static_cast<int>(signal.ssi_signo);
      if (watched[1].revents) return SIGTERM;
    }
    return 0;
  }
  static bool isEnd(int signal) { return signal == SIGTERM || signal == SIGINT; }

 private:
  const Base::Descriptor session_ = endOfSession();
  Base::Descriptor signals_;
};

class Keeper {
 public:
  Keeper(Base::Path description, const KeeperPlace& place) : description_(std::move(description)), place_(place) {}

  void run() {
    while (runOnce()) {
    }
    Base::removeFile(place_.state());
  }

 private:
  /// Runs the program once; false when the keeper has to end.
  bool runOnce() {
    int signal = 0;
    const double began = Base::monotonicClock().now();
    try {
      signal = follow(job());
    } catch (const std::exception& error) {
      tell("state = waiting\nlast error = " + std::string(error.what()) + "\n");
      if (!std::filesystem::exists(description_)) return false;
    }
    const double ended = Base::monotonicClock().now();
    pause_ = signal != 0 || ended - began >= earlyEnd ? startPause : std::min(2 * pause_, longestPause);
    const double next = ended + pause_;
    for (double now = 0; signal == 0 || signal == SIGCHLD; signal = signals_.next(next - now)) {
      now = Base::monotonicClock().now();
      if (now >= next) return true;
    }
    return !Signals::isEnd(signal);
  }

  /// What the description says; while that is damaged, what it said before.
  const Job& job() {
    try {
      job_ = Job::read(description_);
    } catch (const std::exception&) {
      if (!job_ || !std::filesystem::exists(description_)) throw;
    }
    return *job_;
  }

  /// Starts the program and waits for its end or another signal, which ends it.
  int follow(const Job& job) {
    Launch launch = job.launch;
    Base::Descriptor log;
    if (!job.log.empty()) {
      keepLogBelow(job.log, largestLog);
      log = Base::Descriptor(open(job.log.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600));
      if (log) launch.descriptors = {{1, log.get()}, {2, log.get()}};
    }
    const Child child(launch);
    std::string state = fmt::format("state = running\npid = {}\n", child.pid());
    for (const std::string& service : job.services) state += "\"" + service + "\"\n";
    tell(state);
    int signal = 0;
    while (child.running() && (signal == 0 || signal == SIGCHLD)) {
      signal = signals_.next(logLook);
      keepLogBelow(job.log, largestLog);
    }
    if (signal == 0 || signal == SIGCHLD) {
      tell("state = waiting\n");
      return 0;
    }
    tell("state = stopping\n");
    child.end(endGrace);
    return signal;
  }

  void tell(const std::string& state) {
    const std::string all = fmt::format("{}keeper = {}\n", state, getpid());
    try {
      Base::writeFile(place_.state(), all);
    } catch (const Base::FileError&) {
      writeOver(all);  // the program runs on a full disk too, where what there is still has its place
    }
    dup2(nowhere_.get(), STDOUT_FILENO);  // whoever started it waits for the end of its output
  }

  void writeOver(const std::string& all) {
    const Base::Descriptor file(open(place_.state().c_str(), O_WRONLY | O_CLOEXEC));
    const ssize_t size = file ? write(file.get(), all.data(), all.size()) : -1;
    if (size != ssize_t(all.size()) || ftruncate(file.get(), size) < 0) Base::removeFile(place_.state());
  }

  const Signals signals_;
  const Base::Descriptor nowhere_{open("/dev/null", O_RDWR | O_CLOEXEC)};
  const Base::Path description_;
  const KeeperPlace place_;
  std::optional<Job> job_;
  double pause_ = startPause / 2;
};

/// Ends the program of a keeper that was killed, so that it does not run twice.
void endLeftOver(const KeeperPlace& place) {
  const std::string state = Base::readFile(place.state()).value_or("");
  Base::removeFile(place.state());
  const pid_t pid = numberIn(state, "pid").value_or(0);
  const Base::Descriptor program(pid > 0 ? int(syscall(SYS_pidfd_open, pid, 0)) : -1);
  if (!program) return;
  // The number may be another program's by now.
  const std::string environment = Base::readFile(fmt::format("/proc/{}/environ", pid)).value_or("");
  if (environment.find("XPC_SERVICE_NAME=" + place.label + '\0') == std::string::npos) return;
  pollfd end{program.get(), POLLIN, 0};
  for (int signal : {SIGTERM, SIGKILL}) {
    kill(-pid, signal);
    if (waitFor({&end, 1}, Limit::in(endGrace)) == Woken::ready) return;
  }
}

}  // namespace

int LoginAgent::keep(const std::vector<std::string>& arguments) {
  if (arguments.size() != 1) return 2;
  try {
    const KeeperPlace place{Job::read(arguments[0]).label};
    signalKeeper(place, SIGTERM);  // one of an earlier login, whose display is gone
    // That one ends its program first, which may take its time.
    std::optional<Base::FileLock> held;
    while (!(held = Base::FileLock::ifFree(place.lock()))) Base::pause(Base::monotonicClock(), 0.05);
    endLeftOver(place);
    Keeper(arguments[0], place).run();
    return 0;
  } catch (const std::exception& error) {
    fmt::print(stderr, "{}\n", error.what());
    return 1;
  }
}

LoginAgent::Answer LoginAgent::start(const Base::Path& description) const {
  try {
    const KeeperPlace place{Job::read(description).label};
    Base::writeFile(place.entry(), fmt::format("[Desktop Entry]\nType=Application\nName={}\nExec={} {} keeper {}\n"
                                               "NoDisplay=true\n",
                                               place.label, quoted(starter_), quoted(keeper_), quoted(description)));
    Pipe output = Pipe::make();
    const Launch launch{
        .program = keeper_, .arguments = {"keeper", description}, .descriptors = {{1, output.writing.get()}}};
    Child keeper(launch);
    output.writing.close();
    std::vector<std::pair<Base::Descriptor, ChildOutput::Sink>> pipes;
    pipes.emplace_back(std::move(output.reading), [](std::string_view) {});
    ChildOutput(std::move(pipes)).drain(Limit::in(answerWait));
    if (!keeper.running()) return {5, "The keeper of " + place.label + " did not start."};
    keeper.letGo();
    return {};
  } catch (const std::exception& error) {
    return {5, error.what()};
  }
}

LoginAgent::Answer LoginAgent::launchctl(const std::vector<std::string>& words) const {
  if (words.size() == 3 && words[0] == "bootstrap") return start(words[2]);
  const std::string target = words.size() > 1 ? words.back() : "";
  const KeeperPlace place{target.substr(target.rfind('/') + 1)};
  if (place.label.empty()) return {64, "There is no such command."};
  if (words[0] == "bootout") Base::removeFile(place.entry());
  const std::optional<std::string> state = place.read();
  if (!state) return {113, "Nothing runs as " + target + "."};
  if (words[0] == "print") return {0, target + " = {\n" + *state + "}\n"};
  if (words[0] == "bootout" || words[0] == "stop") {
    signalKeeper(place, SIGTERM);
    return {};
  }
  if (words[0] != "kickstart") return {64, "There is no such command."};
  const pid_t before = numberIn(*state, "pid").value_or(0);
  signalKeeper(place, SIGUSR1);
  const double until = Base::monotonicClock().now() + answerWait;
  while (Base::pause(Base::monotonicClock(), 0.05)) {
    const pid_t now = numberIn(place.read().value_or(""), "pid").value_or(0);
    if (now != 0 && now != before) break;
    if (Base::monotonicClock().now() >= until) return {5, "The program did not start again."};
  }
  return {};
}

}  // namespace System
