#include "System/Processes/Child.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "Base/Memory/ReadBuffer.h"
#include "Base/Text/Text.h"
#include "System/Poll.h"

namespace System {
namespace {

using Base::Descriptor;

Descriptor handleOf(pid_t pid) { return Descriptor(static_cast<int>(syscall(SYS_pidfd_open, pid, 0))); }

/// The null-ended list of C texts that the system asks for.
std::vector<char*> pointers(std::vector<std::string>& texts) {
  std::vector<char*> all;
  for (std::string& each : texts) all.push_back(each.data());
  all.push_back(nullptr);
  return all;
}

std::vector<std::string> lines(const Environment& environment) {
  std::vector<std::string> all;
  for (const auto& [name, value] : environment) all.push_back(name + "=" + value);
  return all;
}

/// The child's own process group, and every signal as the system starts with it.
class Attributes {
 public:
  Attributes() {
    posix_spawnattr_init(&value_);
    sigset_t all, none;
    sigfillset(&all);
    sigemptyset(&none);
    posix_spawnattr_setsigdefault(&value_, &all);
    posix_spawnattr_setsigmask(&value_, &none);
    posix_spawnattr_setpgroup(&value_, 0);
    posix_spawnattr_setflags(&value_, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETPGROUP);
  }
  ~Attributes() { posix_spawnattr_destroy(&value_); }
  const posix_spawnattr_t* get() const { return &value_; }

 private:
  posix_spawnattr_t value_;
};

/// What the child does with its folder and descriptors before the program begins.
class Preparation {
 public:
  explicit Preparation(const Launch& launch) {
    posix_spawn_file_actions_init(&actions_);
    if (!launch.folder.empty()) posix_spawn_file_actions_addchdir_np(&actions_, launch.folder.c_str());
    int last = launch.descriptors.empty() ? 2 : std::max(2, launch.descriptors.rbegin()->first);
    for (int number = 0; number <= last; number++) place(launch, number, last);
    posix_spawn_file_actions_addclosefrom_np(&actions_, last + 1);
  }
  ~Preparation() { posix_spawn_file_actions_destroy(&actions_); }
  const posix_spawn_file_actions_t* get() const { return &actions_; }

 private:
  void place(const Launch& launch, int number, int last) {
    if (auto given = launch.descriptors.find(number); given != launch.descriptors.end()) {
      // Copied out of the way first: one of ours may have a number that another is to get.
      Descriptor copy(fcntl(given->second, F_DUPFD_CLOEXEC, last + 1));
      if (!copy) throw ProcessError(because("A descriptor for " + launch.program + " cannot be copied", errno));
      posix_spawn_file_actions_adddup2(&actions_, copy.get(), number);
      copies_.push_back(std::move(copy));
    } else if (number <= 2) {
      posix_spawn_file_actions_addopen(&actions_, number, "/dev/null", O_RDWR, 0);
    } else {
      posix_spawn_file_actions_addclose(&actions_, number);
    }
  }

  posix_spawn_file_actions_t actions_;
  std::vector<Descriptor> copies_;
};

pid_t start(const Launch& launch) {
  std::vector<std::string> arguments = launch.arguments;
  arguments.insert(arguments.begin(), launch.program);
  std::vector<std::string> variables = lines(launch.environment.value_or(Environment()));
  auto isCut = [](const std::string& text) { return text.find('\0') != text.npos; };
  if (std::ranges::any_of(arguments, isCut) || std::ranges::any_of(variables, isCut)) {
    throw ProcessError("The program " + std::string(launch.program.c_str()) +
                       " cannot be started: what it would get holds a null character.");
  }
  std::error_code ignored;
  if (!launch.folder.empty() && !std::filesystem::is_directory(launch.folder, ignored)) {
    throw ProcessError("The program " + launch.program + " cannot be started: there is no folder " +
                       launch.folder.string() + ".");
  }
  pid_t pid = 0;
  int failure = posix_spawnp(&pid, launch.program.c_str(), Preparation(launch).get(), Attributes().get(),
                             pointers(arguments).data(), launch.environment ? pointers(variables).data() : environ);
  if (failure) throw ProcessError(because("The program " + launch.program + " cannot be started", failure));
  return pid;
}

/// The processes of a group that still run.
std::vector<Descriptor> membersOf(pid_t group) {
  std::vector<Descriptor> members;
  std::error_code ignored;
  for (const auto& entry : std::filesystem::directory_iterator("/proc", ignored)) {
    std::optional<int64_t> pid = Base::wholeNumber(entry.path().filename().string());
    if (!pid || getpgid(static_cast<pid_t>(*pid)) != group) continue;
    Descriptor handle = handleOf(static_cast<pid_t>(*pid));
    pollfd ended{handle.get(), POLLIN, 0};
    if (handle && ::poll(&ended, 1, 0) == 0) members.push_back(std::move(handle));
  }
  return members;
}

bool waitForEnd(const Descriptor& process, const Limit& limit) {
  pollfd watched{process.get(), POLLIN, 0};
  return waitFor({&watched, 1}, limit) == Woken::ready;
}

/// False when some of the group still run at the limit.
bool waitForGroup(pid_t group, const Limit& limit) {
  for (auto members = membersOf(group); !members.empty(); members = membersOf(group)) {
    for (const Descriptor& each : members) {
      if (!waitForEnd(each, limit)) return false;
    }
  }
  return true;
}

Exit exitOf(const siginfo_t& info) { return {info.si_status, info.si_code != CLD_EXITED}; }

/// Reads once from the pipe and hands it on; closes the pipe at its end. The count, 0 when there was nothing.
size_t take(Descriptor& pipe, const ChildOutput::Sink& sink, size_t most) {
  Base::ReadBuffer buffer;
  ssize_t count = retried([&] { return ::read(pipe.get(), buffer.room().data(), std::min(most, buffer.size)); });
  if (count > 0) sink(buffer.filled(static_cast<size_t>(count)));
  if (count == 0 || (count < 0 && errno != EAGAIN)) pipe.close();
  return static_cast<size_t>(std::max<ssize_t>(count, 0));
}

/// What the pipe holds at this moment, and not what others go on writing.
void takeRest(Descriptor& pipe, const ChildOutput::Sink& sink) {
  int held = 0;
  if (ioctl(pipe.get(), FIONREAD, &held) < 0) return;
  for (size_t left = static_cast<size_t>(held); left > 0 && pipe;) {
    size_t count = take(pipe, sink, left);
    if (count == 0) return;
    left -= count;
  }
}

/// A file in memory that reads as the bytes: unlike a pipe it takes all of them at once.
Descriptor fileOf(std::string_view bytes) {
  Descriptor file(memfd_create("input", MFD_CLOEXEC));
  try {
    Base::writeAll(file, bytes, "input of a program");
  } catch (const Base::FileError& error) {
    throw ProcessError(error.what());
  }
  lseek(file.get(), 0, SEEK_SET);
  return file;
}

ChildOutput::Sink keeping(std::string& text, size_t most) {
  return [&text, most](std::string_view bytes) { text += bytes.substr(0, most - std::min(most, text.size())); };
}

/// Children that run on without their object: the system keeps the number of each that has ended until we ask.
void buryLater(std::optional<pid_t> another) {
  static std::mutex lock;
  static std::vector<pid_t> all;  // guarded by lock
  std::lock_guard hold(lock);
  if (another) all.push_back(*another);
  std::erase_if(all, [](pid_t each) { return waitpid(each, nullptr, WNOHANG) != 0; });
}

constexpr double graceOfRuns = 2;
constexpr double secondsToDie = 5;

}  // namespace

Environment ownEnvironment() {
  Environment all;
  for (char** each = environ; each && *each; each++) {
    std::string_view line = *each;
    size_t equals = line.find('=');
    if (equals != line.npos) all.emplace(line.substr(0, equals), line.substr(equals + 1));
  }
  return all;
}

Pipe Pipe::make() {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) < 0) throw ProcessError(because("A pipe cannot be made", errno));
  return {Descriptor(ends[0]), Descriptor(ends[1])};
}

Child::Child(const Launch& launch) : pid_(start(launch)), handle_(handleOf(pid_)) {
  buryLater(std::nullopt);
  if (handle_) return;
  const int failure = errno;
  kill(-pid_, SIGKILL);
  buryLater(pid_);
  throw ProcessError(because("The program " + launch.program + " cannot be watched", failure));
}

Child::~Child() {
  if (!running()) return;
  if (!letGo_) {
    signal(SIGKILL);
    if (wait({&Base::monotonicClock(), Base::monotonicClock().now() + secondsToDie, {}})) return;
  }
  buryLater(pid_);
}

std::optional<Exit> Child::exit() const {
  Base::Monitor::Hold hold(monitor_);
  siginfo_t info{};
  // While the group is being ended its first process is not taken off the system's list, so that no other group can
  // get its number.
  if (!exit_ && waitid(P_PID, pid_, &info, WEXITED | WNOHANG | WNOWAIT) == 0 && info.si_pid) exit_ = exitOf(info);
  if (exit_ && !endings_ && !buried_) buried_ = waitid(P_PID, pid_, &info, WEXITED | WNOHANG) == 0;
  return exit_;
}

std::optional<Exit> Child::wait(const Limit& limit) const {
  waitForEnd(handle_, limit);
  return exit();
}

void Child::signal(int number) const {
  Base::Monitor::Hold hold(monitor_);
  if (!buried_) kill(-pid_, number);
}

std::optional<Exit> Child::end(double grace, const Base::Clock& clock) const {
  if (!running()) return exit();
  {
    Base::Monitor::Hold hold(monitor_);
    endings_++;
  }
  signal(SIGTERM);
  Limit limit{&clock, clock.now() + grace, {}};
  if (!wait(limit) || !waitForGroup(pid_, limit)) signal(SIGKILL);
  wait({&clock, clock.now() + grace, {}});
  {
    Base::Monitor::Hold hold(monitor_);
    endings_--;
  }
  return exit();
}

ChildOutput::ChildOutput(std::vector<std::pair<Descriptor, Sink>> pipes) : pipes_(std::move(pipes)) {
  for (auto& [pipe, sink] : pipes_) fcntl(pipe.get(), F_SETFL, fcntl(pipe.get(), F_GETFL) | O_NONBLOCK);
}

bool ChildOutput::follow(int end, const Limit& limit) {
  if (!readUntil(end, limit)) return false;
  for (auto& [pipe, sink] : pipes_) {
    if (pipe) takeRest(pipe, sink);
  }
  return true;
}

void ChildOutput::drain(const Limit& limit) { readUntil(-1, limit); }

bool ChildOutput::readUntil(int end, const Limit& limit) {
  std::vector<pollfd> watched;
  while (true) {
    watched.assign(1, {end, POLLIN, 0});
    for (auto& [pipe, sink] : pipes_) watched.push_back({pipe.get(), POLLIN, 0});
    bool open = std::any_of(watched.begin(), watched.end(), [](const pollfd& each) { return each.fd >= 0; });
    if (!open || waitFor(watched, limit) != Woken::ready) return !open;
    if (watched[0].revents) return true;
    for (size_t index = 0; index < pipes_.size(); index++) {
      if (watched[index + 1].revents) take(pipes_[index].first, pipes_[index].second, SIZE_MAX);
    }
    if (limit.stopped() || limit.passed()) return false;
  }
}

Finished run(const std::string& program, const std::vector<std::string>& arguments, const RunOptions& options) {
  Descriptor input = fileOf(options.input);
  Pipe out = Pipe::make(), errors = Pipe::make();
  Child child({program,
               arguments,
               options.environment,
               options.folder,
               {{0, input.get()}, {1, out.writing.get()}, {2, errors.writing.get()}}});
  out.writing.close();
  errors.writing.close();

  Finished result;
  std::vector<std::pair<Descriptor, ChildOutput::Sink>> pipes;
  pipes.emplace_back(std::move(out.reading), keeping(result.output, options.most));
  pipes.emplace_back(std::move(errors.reading), keeping(result.errors, options.most));
  ChildOutput output(std::move(pipes));
  Limit limit = Limit::in(options.seconds);
  if (!output.follow(child, limit)) {
    (limit.stopped() ? result.stopped : result.tookTooLong) = true;
    child.end(graceOfRuns);
    output.follow(child, Limit::in(0));
  }
  result.exit = child.exit().value_or(Exit{SIGKILL, true});
  return result;
}

}  // namespace System
