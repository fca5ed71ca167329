// The program "plim-shell": runs a shell command for the host and keeps hold of all that the command starts, also of
// what leaves its process group or session. Descriptor 3 is a socket to the host:
//   to the host    4 bytes, the errno of the start, 0 when it runs; 4 more when the command ends, its waitpid status
//   from the host  a byte: end the command with its process group. The end of the stream, be it the end of the host:
//                  end everything.
// What is to end is asked first, and killed after GRACE seconds. The program ends when nothing is left.
// Usage: plim-shell GRACE PROGRAM [ARGUMENTS]

#include <dirent.h>
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <vector>

namespace {

constexpr int host = 3;

void tell(int number) { send(host, &number, sizeof number, MSG_NOSIGNAL); }

double now() {
  timespec time;
  clock_gettime(CLOCK_MONOTONIC, &time);
  return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

/// A running process; 0 as its number when there is none.
struct Process {
  pid_t pid = 0, parent = 0, group = 0;

  static Process read(const char* number) {
    char path[300], text[1024];
    std::snprintf(path, sizeof path, "/proc/%s/stat", number);
    const int file = open(path, O_RDONLY | O_CLOEXEC);
    if (file < 0) return {};
    const ssize_t size = ::read(file, text, sizeof text - 1);
    close(file);
    text[std::max<ssize_t>(size, 0)] = 0;
    const char* behindName = std::strrchr(text, ')');  // the name may hold anything
    char state = 'Z';
    Process process{std::atoi(number)};
    const bool isWhole =
        behindName && std::sscanf(behindName + 1, " %c %d %d", &state, &process.parent, &process.group) == 3;
    return isWhole && state != 'Z' ? process : Process();
  }
};

/// All that this program is an ancestor of: whoever loses their parent becomes its child.
std::vector<Process> offspring() {
  std::vector<Process> others, found = {{getpid()}};
  DIR* folder = opendir("/proc");
  while (const dirent* entry = folder ? readdir(folder) : nullptr) {
    if (*entry->d_name < '1' || *entry->d_name > '9') continue;
    if (const Process process = Process::read(entry->d_name); process.pid) others.push_back(process);
  }
  if (folder) closedir(folder);
  for (size_t next = 0; next < found.size(); next++) {
    const pid_t parent = found[next].pid;
    const auto children = std::partition(others.begin(), others.end(), [=](auto& it) { return it.parent != parent; });
    found.insert(found.end(), children, others.end());
    others.erase(children, others.end());
  }
  found.erase(found.begin());
  return found;
}

/// Starts the program in a process group of its own, with every signal as the system starts with it.
pid_t start(char** words) {
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t all, none;
  sigfillset(&all);
  sigemptyset(&none);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setpgroup(&attributes, 0);
  posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETPGROUP);
  pid_t pid = 0;
  tell(posix_spawnp(&pid, words[0], nullptr, &attributes, words, environ));
  return pid;
}

/// Wipes the command and its environment, which can hold secrets: this program may outlive both.
void forget(char** texts) {
  for (; *texts; texts++) explicit_bzero(*texts, std::strlen(*texts));
}

/// What is being ended, and how far that is.
class Ending {
 public:
  explicit Ending(double grace) : grace_(grace) {}

  /// Asks a process group, or everything when it is 0.
  void begin(pid_t group) {
    group_ = group;
    next_ = now() + grace_;
    pause_ = 0.02;
    signal(SIGTERM);
    signal(SIGCONT);  // what is held can only hear of it when it goes on
  }
  /// Kills what is left once its time is up, and again until nothing is.
  void goOn() {
    if (next_ == 0 || now() < next_) return;
    next_ = signal(SIGKILL) ? now() + pause_ : 0;
    pause_ = std::min(2 * pause_, 1.0);
  }
  /// Milliseconds until there is something to do.
  int wait() const { return next_ == 0 ? -1 : std::max(0, int((next_ - now()) * 1000) + 1); }

 private:
  bool signal(int number) const {
    bool any = false;
    for (const Process& each : offspring()) {
      if (group_ == 0 || each.group == group_) any = kill(each.pid, number) == 0 || any;
    }
    return any;
  }

  const double grace_;
  pid_t group_ = 0;
  double next_ = 0;  // 0: nothing is being ended
  double pause_ = 0;
};

/// Takes ended children off the system's list; false when none are left.
bool bury(pid_t command) {
  int status = 0;
  pid_t pid = 0;
  while ((pid = waitpid(-1, &status, WNOHANG)) > 0) {
    if (pid == command) tell(status);
  }
  return pid == 0;
}

}  // namespace

int main(int count, char** words) {
  if (count < 3) return 2;
  sigset_t all, child;
  sigfillset(&all);
  sigprocmask(SIG_BLOCK, &all, nullptr);  // whoever ends the command by its name shall not meet this program
  sigemptyset(&child);
  sigaddset(&child, SIGCHLD);
  const int ended = signalfd(-1, &child, SFD_CLOEXEC | SFD_NONBLOCK);
  fcntl(host, F_SETFD, FD_CLOEXEC);
  prctl(PR_SET_CHILD_SUBREAPER, 1);
  Ending ending(std::atof(words[1]));
  const pid_t command = start(words + 2);
  for (int stream : {0, 1, 2}) close(stream);  // the host waits for their end
  forget(words + 1);
  forget(environ);

  pollfd watched[] = {{host, POLLIN, 0}, {ended, POLLIN, 0}};
  while (bury(command)) {
    poll(watched, 2, ending.wait());
    signalfd_siginfo signal;
    while (read(ended, &signal, sizeof signal) > 0) {
    }
    if (watched[0].revents) {
      char what = 0;
      const bool isCommand = recv(host, &what, 1, 0) > 0;
      if (!isCommand) watched[0].fd = -1;
      ending.begin(isCommand ? command : 0);
    }
    ending.goOn();
  }
}
