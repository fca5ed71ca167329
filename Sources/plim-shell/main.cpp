// The program "plim-shell": runs a shell command for the host and keeps hold of all that the command starts, also of
// what leaves its process group or session. Descriptor 3 is a socket to the host:
//   to the host    4 bytes, the errno of the start, 0 when it runs; 4 more when the command ends, its waitpid status
//   from the host  4 bytes each: the processes that show the person a window, then 0 to end the command with its
//   process
//                  group, or -1 to end everything. The end of the stream is that of the host: end everything.
// What is to end is asked first, and killed after GRACE seconds. Applications of the system that show a window stay,
// all of them where the host is gone, and what the command opened for the person; no terminal does. The program ends
// when nothing else is left. Usage: plim-shell GRACE PROGRAM [ARGUMENTS]
//
// Commands open them with "plim-shell --open xdg-open" or "--open gio", which stand on their path under those names. It
// runs the system's own program, and stays above what that starts: so the applications are known later. It is linked
// whole, as a library of an agent's could speak for it.
//
// Editors and browsers that would show a file in the window in which the person writes get a script of
// "openers/windows" on the path instead, which has them open one more.

#include <dirent.h>
#include <fcntl.h>
#include <limits.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/prctl.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fstream>
#include <map>
#include <optional>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>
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
  unsigned long long started = 0;
  bool stays = false;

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
    constexpr const char* form = " %c %d %d %*d %*d %*d %*u %*u %*u %*u %*u %*u %*u %*d %*d %*d %*d %*d %*d %llu";
    const bool isWhole =
        behindName && std::sscanf(behindName + 1, form, &state, &process.parent, &process.group, &process.started) == 4;
    return isWhole && state != 'Z' ? process : Process();
  }
};

std::string inProc(pid_t pid, const std::string& file) { return "/proc/" + std::to_string(pid) + "/" + file; }

/// Where a path leads to; empty when there is nothing.
std::string realPath(const std::string& path) {
  char real[PATH_MAX];
  return realpath(path.c_str(), real) ? real : "";
}

/// The file that a process runs.
std::string fileOf(pid_t pid) { return realPath(inProc(pid, "exe")); }

constexpr std::string_view openWord = "--open";

/// It is this program as it opens something for the person.
bool opens(pid_t pid) {
  static const std::string own = fileOf(getpid());
  std::string word;
  std::ifstream words(inProc(pid, "cmdline"));
  std::getline(std::getline(words, word, '\0'), word, '\0');
  return word == openWord && fileOf(pid) == own;
}

/// The applications of the system that a person works with.
class Applications {
 public:
  Applications() {
    for (const char* folder : {"/usr/share/applications/", "/usr/local/share/applications/"}) {
      DIR* files = opendir(folder);
      while (const dirent* entry = files ? readdir(files) : nullptr) add(std::string(folder) + entry->d_name);
      if (files) closedir(files);
    }
  }

  /// What is started by its name on the path may run a program in a folder of that name.
  bool have(const std::string& file) const {
    struct stat its {};
    if (stat(file.c_str(), &its) != 0 || its.st_uid != 0 || (its.st_mode & (S_IWGRP | S_IWOTH))) return false;
    if (terminals_.contains(file)) return false;
    if (files_.contains(file)) return true;
    constexpr std::string_view libraries = "/usr/lib/";
    if (!file.starts_with(libraries)) return false;
    return names_.contains(file.substr(libraries.size(), file.find('/', libraries.size()) - libraries.size()));
  }

 private:
  /// It runs what its arguments name, which can be an agent's.
  static bool isInterpreter(std::string_view program) {
    constexpr std::string_view known[] = {"sh",     "bash", "dash", "zsh",  "ksh",    "fish", "env",
                                          "python", "perl", "ruby", "node", "gjs",    "java", "lua",
                                          "tclsh",  "wish", "php",  "mono", "pkexec", "sudo"};
    program = program.substr(0, program.find_first_of("0123456789.-"));
    return std::ranges::count(known, program) > 0;
  }

  void add(const std::string& entry) {
    std::ifstream lines(entry);
    std::string program;
    bool isTerminal = false;
    for (std::string line; std::getline(lines, line);) {
      if (line.starts_with("Terminal=true")) return;
      isTerminal |= line.starts_with("Categories=") && line.find("TerminalEmulator") != line.npos;
      constexpr std::string_view command = "Exec=";
      if (program.empty() && line.starts_with(command)) {
        program = line.substr(command.size(), line.find(' ') - command.size());
      }
    }
    if (program.empty()) return;
    const std::string path = realPath(program.starts_with('/') ? program : "/usr/bin/" + program);
    const std::string name = path.substr(path.rfind('/') + 1);
    if (path.empty() || isInterpreter(name)) return;
    if (isTerminal) return void(terminals_.insert(path));  // others can name one too, as for its settings
    files_.insert(path);
    names_.insert({name, program.substr(program.rfind('/') + 1)});
  }

  std::set<std::string> files_, names_, terminals_;
};

/// Who runs: what this program is an ancestor of, as whoever loses their parent becomes its child, and all others.
class Census {
 public:
  Census() {
    DIR* folder = opendir("/proc");
    while (const dirent* entry = folder ? readdir(folder) : nullptr) {
      if (*entry->d_name < '1' || *entry->d_name > '9') continue;
      if (const Process process = Process::read(entry->d_name); process.pid) others.push_back(process);
    }
    if (folder) closedir(folder);
    offspring.push_back({getpid()});
    for (size_t next = 0; next < offspring.size(); next++) {
      const pid_t parent = offspring[next].pid;
      const auto children = std::partition(others.begin(), others.end(), [=](auto& it) { return it.parent != parent; });
      offspring.insert(offspring.end(), children, others.end());
      others.erase(children, others.end());
    }
  }

  std::vector<Process> offspring;  ///< parents first, this program the very first
  std::vector<Process> others;
};

/// The path with the scripts before it that stand for programs on it. Nobody shall take one for installed that is not.
std::string withWindows(const std::string& path) {
  const std::string own = fileOf(getpid()), scripts = own.substr(0, own.rfind('/')) + "/openers/windows/";
  const auto isInstalled = [&](const std::string& name) {
    std::istringstream folders(path);
    for (std::string each; std::getline(folders, each, ':');) {
      if (access((each + "/" + name).c_str(), X_OK) == 0) return true;
    }
    return false;
  };
  std::string all;
  DIR* folder = opendir(scripts.c_str());
  while (const dirent* entry = folder ? readdir(folder) : nullptr) {
    const std::string name = entry->d_name;
    const std::string its = scripts + name;
    if (access((its + "/" + name).c_str(), X_OK) == 0 && isInstalled(name)) all += its + ":";
  }
  if (folder) closedir(folder);
  return all + path;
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

/// The command itself, whose end the host hears of once. The file that held its text goes with it.
struct Command {
  void endsWith(int status) {
    if (std::exchange(isOver, true)) return;
    if (!text.empty()) unlink(text.c_str());
    tell(status);
  }

  std::string text;
  pid_t pid = 0;
  bool isOver = false;
};

/// Reads what is still written to the command's output once the host does not: an application that writes into a pipe
/// without a reader ends, with the person's work in it.
class Outlets {
 public:
  Outlets() {
    for (int i : {0, 1}) {
      struct stat its {};
      const int stream = i + 1;
      if (fstat(stream, &its) != 0 || !S_ISFIFO(its.st_mode)) continue;
      pipes_[i].fd = open(inProc(getpid(), "fd/" + std::to_string(stream)), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    }
  }

  /// Waits for more, at most that many milliseconds. False when nobody can write any more.
  bool drain(int patience) {
    if (!areOpen()) return false;
    poll(pipes_, 2, patience);
    for (pollfd& each : pipes_) {
      char bytes[4096];
      ssize_t size = 1;
      while (each.fd >= 0 && size > 0) size = read(each.fd, bytes, sizeof bytes);
      if (size != 0) continue;
      close(each.fd);
      each.fd = -1;
    }
    return areOpen();
  }

 private:
  bool areOpen() const { return pipes_[0].fd >= 0 || pipes_[1].fd >= 0; }
  static int open(const std::string& file, int how) { return ::open(file.c_str(), how); }
  pollfd pipes_[2] = {{-1, POLLIN, 0}, {-1, POLLIN, 0}};
};

/// What is being ended, and how far that is. Applications stay that the person may use: they may hold unsaved work.
class Ending {
 public:
  Ending(double grace, Command& command) : grace_(grace), command_(command) {}

  /// Asks the command's process group, or everything. `showing` are the processes that show the person a window; it is
  /// missing where nobody knows.
  void begin(bool isEverything, std::optional<std::set<pid_t>> showing) {
    group_ = isEverything ? 0 : command_.pid;
    showing_ = std::move(showing);
    next_ = now() + grace_;
    pause_ = 0.02;
    signal(SIGTERM);
    signal(SIGCONT);  // what is held can only hear of it when it goes on
  }
  /// Kills what is left once its time is up, and again until nothing is. To be called when something has ended, too.
  void goOn() {
    constexpr int nothing = 0;
    if (next_ == 0 || (now() < next_ && signal(nothing))) return;
    // Somebody who was just being born can be missed once.
    missed_ = signal(SIGKILL) ? 0 : missed_ + 1;
    next_ = missed_ < 2 ? now() + pause_ : 0;
    pause_ = std::min(2 * pause_, 1.0);
  }
  bool isEverything() const { return group_ == 0; }
  /// Everything was ended, and what is left stays.
  bool isOver() const { return next_ == 0 && isEverything(); }
  /// Milliseconds until there is something to do.
  int wait() const { return next_ == 0 ? -1 : std::max(0, int((next_ - now()) * 1000) + 1); }

 private:
  /// Marks who stays, with all that they start. Who was one before stays one, although a parent has gone.
  void markStaying(std::vector<Process>& offspring) {
    std::map<pid_t, Process*> known;
    std::set<pid_t> opened;
    for (Process& each : offspring) {
      const auto parent = known.find(each.parent);
      const auto before = staying_.find(each.pid);
      if (opened.contains(each.parent) || opens(each.pid)) opened.insert(each.pid);
      const bool isInUse = opened.contains(each.pid) || !showing_ || showing_->contains(each.pid);
      each.stays = (parent != known.end() && parent->second->stays) ||
                   (before != staying_.end() && before->second == each.started) ||
                   (isInUse && applications_.have(fileOf(each.pid)));
      known[each.pid] = &each;
    }
    for (auto each = offspring.rbegin(); each != offspring.rend(); ++each) {
      if (!each->stays) continue;
      staying_[each->pid] = each->started;
      // What started it may hand the signal on, as the one behind an office program does.
      const auto parent = known.find(each->parent);
      if (parent != known.end() && applications_.have(fileOf(parent->first))) parent->second->stays = true;
    }
  }

  /// False when there was nobody to hear it. A group hears it at once, so that no member can leave a child behind.
  bool signal(int number) {
    Census all;
    markStaying(all.offspring);
    std::set<pid_t> spared = {getpgrp()}, groups;
    for (const Process& each : all.others) spared.insert(each.group);
    for (const Process& each : all.offspring) {
      if (each.stays) spared.insert(each.group);
      if (each.stays && each.pid == command_.pid) command_.endsWith(SIGTERM);
    }
    bool any = false;
    for (const Process& each : all.offspring) {
      if (each.stays || each.pid == getpid() || (group_ != 0 && each.group != group_)) continue;
      const bool isAlone = spared.contains(each.group);
      if (!isAlone && !groups.insert(each.group).second) continue;
      any = kill(isAlone ? each.pid : -each.group, number) == 0 || any;
    }
    return any;
  }

  const double grace_;
  Command& command_;
  const Applications applications_;
  std::optional<std::set<pid_t>> showing_;
  std::map<pid_t, unsigned long long> staying_;  // with the moment of their start: numbers are used again
  pid_t group_ = -1;
  double next_ = 0;  // 0: nothing is being ended
  double pause_ = 0;
  int missed_ = 0;  // times in a row that nobody was found
};

/// What the desktop's programs need to know. Anything else could have them start others, or load something of an
/// agent's.
bool isPlain(std::string_view variable) {
  constexpr std::string_view known[] = {"HOME=",
                                        "USER=",
                                        "LOGNAME=",
                                        "LANG=",
                                        "LANGUAGE=",
                                        "LC_",
                                        "TZ=",
                                        "DISPLAY=",
                                        "XAUTHORITY=",
                                        "DBUS_SESSION_",
                                        "XDG_RUNTIME",
                                        "XDG_CURRENT",
                                        "XDG_SESSION",
                                        "XDG_SEAT",
                                        "XDG_CONFIG_H",
                                        "XDG_DATA_H",
                                        "XDG_STATE_H",
                                        "XDG_CACHE_H",
                                        "DESKTOP_SESSION",
                                        "KDE_FULL_",
                                        "KDE_SESSION_",
                                        "XMODIFIERS=",
                                        "GTK_IM_MODULE=",
                                        "QT_IM_MODULE=",
                                        "GTK_A11Y=",
                                        "NO_AT_BRIDGE=",
                                        "QT_LINUX_ACC",
                                        "GTK_MODULES=",
                                        "GDK_SCALE=",
                                        "GDK_DPI_SCALE=",
                                        "QT_SCALE_F",
                                        "LIBGL_ALW",
                                        "SSH_AUTH_SOCK=",
                                        "DESKTOP_STARTUP_ID="};
  if (variable.starts_with("GTK_MODULES=") && variable.find('/') != variable.npos) return false;
  return std::ranges::any_of(known, [&](std::string_view each) { return variable.starts_with(each); });
}

/// Whether it opens no more than a folder or an application. The person may go on there, and what they open is theirs.
bool opensNoFile(char** words) {
  while (words[1]) words++;
  std::string last = *words;
  if (constexpr std::string_view scheme = "file://"; last.starts_with(scheme)) last.erase(0, scheme.size());
  struct stat its {};
  return last.ends_with(".desktop") || (stat(last.c_str(), &its) == 0 && S_ISDIR(its.st_mode));
}

/// Stays above what the system's program opens for as long as anything of it runs, and tells how that program ended.
int stayAbove(const char* program, char** words, int answer) {
  std::vector<char*> environment;
  for (char** each = environ; *each; each++) {
    if (isPlain(*each)) environment.push_back(*each);
  }
  const std::string programs = "/usr/local/bin:/usr/bin:/bin:/usr/games";
  std::string path = "PATH=" + (opensNoFile(words) ? programs : withWindows(programs));
  environment.insert(environment.end(), {path.data(), nullptr});
  setsid();
  prctl(PR_SET_CHILD_SUBREAPER, 1);
  pid_t opener = 0;
  if (posix_spawn(&opener, program, nullptr, nullptr, words, environment.data()) != 0) return 1;
  signal(SIGPIPE, SIG_IGN);                    // whoever asked may have gone
  for (int stream : {0, 1, 2}) close(stream);  // somebody may wait for their end
  int status = 0;
  for (pid_t each = 0; (each = wait(&status)) > 0 || errno == EINTR;) {
    if (each != opener) continue;
    if (write(answer, &status, sizeof status) < 0) opener = 0;
    close(answer);
  }
  return 0;
}

/// Waits until there is an answer, or an application has stayed. Where no desktop starts it, the system's program does,
/// and waits for its end; then this is true.
bool hasOpened(int answer) {
  constexpr double settled = 2;  // what cannot open the file has ended by then
  const Applications applications;
  pid_t application = 0;
  double since = 0;
  pollfd ended{answer, POLLIN, 0};
  while (poll(&ended, 1, 200) == 0) {
    const std::vector<Process> offspring = Census().offspring;
    const auto found = std::ranges::find_if(offspring, [&](auto& it) { return applications.have(fileOf(it.pid)); });
    const pid_t one = found == offspring.end() ? 0 : found->pid;
    if (std::exchange(application, one) != one) since = now();
    if (one && now() >= since + settled) return true;
  }
  return false;
}

/// Opens something for the person with the system's own program, and gives its status.
int open(char** words) {
  const std::string name = words[0], program = "/usr/bin/" + name;
  const std::string_view what = words[1] ? words[1] : "";
  if (name != "xdg-open" && name != "gio") return 2;
  if (name == "gio" && what != "open" && what != "launch") {
    execv(program.c_str(), words);
    return 127;
  }
  int answer[2] = {}, status = 0;
  if (pipe2(answer, O_CLOEXEC) != 0) return 1;
  if (fork() == 0) return stayAbove(program.c_str(), words, answer[1]);
  close(answer[1]);
  if (hasOpened(answer[0])) return 0;
  const bool isKnown = read(answer[0], &status, sizeof status) == sizeof status;
  return isKnown && WIFEXITED(status) ? WEXITSTATUS(status) : 1;
}

/// Takes ended children off the system's list; false when none are left.
bool bury(Command& command) {
  int status = 0;
  pid_t pid = 0;
  while ((pid = waitpid(-1, &status, WNOHANG)) > 0) {
    if (pid == command.pid) command.endsWith(status);
  }
  return pid == 0;
}

/// What the host has to say; false once it is gone.
bool obey(Ending& ending, std::set<pid_t>& showing) {
  int number = 0;
  if (recv(host, &number, sizeof number, MSG_WAITALL) != sizeof number) {
    if (!ending.isEverything()) ending.begin(true, std::nullopt);
    return false;
  }
  if (number > 0) {
    showing.insert(number);
  } else {
    ending.begin(number < 0, std::exchange(showing, {}));
  }
  return true;
}

}  // namespace

int main(int count, char** words) {
  if (count < 3) return 2;
  if (words[1] == openWord) return open(words + 2);
  sigset_t all, child;
  sigfillset(&all);
  sigprocmask(SIG_BLOCK, &all, nullptr);  // whoever ends the command by its name shall not meet this program
  sigemptyset(&child);
  sigaddset(&child, SIGCHLD);
  const int ended = signalfd(-1, &child, SFD_CLOEXEC | SFD_NONBLOCK);
  if (ended < 0) return tell(errno), 2;  // nobody would notice the command's end
  fcntl(host, F_SETFD, FD_CLOEXEC);
  prctl(PR_SET_CHILD_SUBREAPER, 1);
  const char* file = getenv("PLIM_SHELL_COMMAND_FILE");
  Command command{file ? file : ""};
  Ending ending(std::atof(words[1]), command);
  if (const char* path = getenv("PATH")) setenv("PATH", withWindows(path).c_str(), 1);
  command.pid = start(words + 2);
  Outlets outlets;
  for (int stream : {0, 1, 2}) close(stream);  // the host waits for their end
  forget(words + 1);
  forget(environ);

  pollfd watched[] = {{host, POLLIN, 0}, {ended, POLLIN, 0}};
  std::set<pid_t> showing;
  bool mayWrite = true;
  constexpr int pause = 5000;             // the host has read all by then, and no pipe is full
  double reads = now() + pause / 1000.0;  // when that is read next
  while (bury(command) && !ending.isOver()) {
    const int next = ending.wait();
    poll(watched, 2, command.isOver && mayWrite && (next < 0 || next > pause) ? pause : next);
    if (!command.isOver) reads = now() + pause / 1000.0;
    if (mayWrite && now() >= reads) mayWrite = outlets.drain(0);
    signalfd_siginfo signal;
    while (read(ended, &signal, sizeof signal) > 0) {
    }
    if (watched[0].revents && !obey(ending, showing)) watched[0].fd = -1;
    ending.goOn();
  }
  if (!ending.isOver() || fork() != 0) return 0;
  close(host);
  sleep(1);
  while (outlets.drain(-1)) {
  }
}
