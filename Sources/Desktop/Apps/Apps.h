#pragma once

#include <sys/types.h>

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Desktop {

class Picture;
class Windows;

/// A program that runs, or one that is installed; then it has no process.
struct App {
  std::optional<pid_t> pid;
  /// What the system calls a bundle identifier, "org.xfce.mousepad". A program that is not installed as an application
  /// is called by its process, "pid 812", wherever an application is named. The programs that ask the person for
  /// passwords and permissions have the ids of the system's own.
  std::string id;
  std::string name;             ///< as a person knows it
  bool regular = false;         ///< has windows that a person switches to
  bool terminal = false;        ///< what is typed into it runs as commands
  bool keepsPasswords = false;  ///< the person's, which it copies for other programs
  bool browses = false;         ///< opens pages of the web, as its menu entry says
  bool isVouched = false;       ///< that entry came with the system, so that no agent wrote it
  bool operator==(const App&) const = default;
};

/// The id of what is in front while the screen is locked.
inline constexpr std::string_view lockScreen = "com.apple.loginwindow";

/// The applications of the desktop. Any thread; without a display none runs.
class Apps {
 public:
  /// Its end takes the call-back back, and waits when it is just running.
  class Watch {
   public:
    virtual ~Watch() = default;
  };
  struct Program {
    std::string path;
    std::optional<std::string> version;
    std::string folder;  ///< of the program that its processes run, which `path` may only start
  };
  /// Missing when it was done, else the reason as a sentence.
  using Failure = std::optional<std::string>;

  virtual ~Apps() = default;

  /// Those that have windows, from front to back. An office program is several, in one process.
  virtual std::vector<App> running() = 0;
  /// The one with the keyboard; `lockScreen` while the screen is locked.
  virtual std::optional<App> front() = 0;
  virtual std::optional<App> withId(std::string_view id) = 0;
  virtual std::optional<App> ofPid(pid_t pid) = 0;
  /// The numbers of the windows that a person switches to. Of several applications in one process each has its own.
  virtual std::vector<uint32_t> windowsOf(const App& /*app*/) { return {}; }
  /// Calls when another program has come to the front, on a thread of its own.
  virtual std::unique_ptr<Watch> onFront(std::function<void(const App&)> call) = 0;

  /// In the order of a person's lists.
  virtual std::vector<App> installed() = 0;
  /// The id of the one application with that id, name or command, of those installed and then of those that run;
  /// missing when none or several have it.
  virtual std::optional<std::string> called(std::string_view name) {
    return withId(name) ? std::optional(std::string(name)) : std::nullopt;
  }
  /// Whether it offers a dictionary of commands for scripts.
  virtual bool scriptable(const App& app) = 0;
  /// The same as `App::terminal`, for one that need not run.
  virtual bool isTerminal(std::string_view id) = 0;
  /// `side` pixels wide and high; missing when it has none or is not installed.
  virtual std::optional<Picture> icon(std::string_view id, int side) = 0;
  /// The first of these that is installed.
  virtual std::optional<Program> browser(const std::vector<std::string>& ids) = 0;

  /// Brings it to the front, and starts it first when it does not run.
  virtual Failure open(std::string_view id) = 0;
  /// In the named application, else in the one that the person chose for such addresses. `apart`: in a window of its
  /// own, where the application is known to add it to the one in front otherwise.
  virtual Failure openAddress(std::string_view address, std::optional<std::string_view> id, bool apart = false) = 0;
  /// The application that would open the address then; missing when there is none.
  virtual std::optional<std::string> opener(std::string_view address) = 0;
  /// The application that the person chose for plain text; missing when there is none.
  virtual std::optional<std::string> editor() = 0;
  /// What starting an application runs, where that may be an agent's work: its desktop file is among the person's own
  /// and came or changed after this object did, or it is a terminal and a file did that its shell runs first. Missing
  /// for all others.
  virtual std::optional<std::string> newCommand(std::string_view /*id*/) { return std::nullopt; }
  virtual Failure activate(pid_t pid) = 0;
  /// As if the person closed its windows: it may still ask about unsaved work. All of the process without an id.
  virtual Failure askToQuit(const App& app) = 0;
};

/// `locked` tells whether the screen is locked; `apart` whether a process is none of the applications installed, though
/// it runs the program of one.
std::unique_ptr<Apps> makeApps(
    Windows& windows, std::function<bool()> locked, std::function<bool(pid_t)> apart = [](pid_t) { return false; });

}  // namespace Desktop
