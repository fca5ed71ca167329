#include "Desktop/Apps/Apps.h"

#include <glib.h>
#include <signal.h>

#include <algorithm>
#include <filesystem>
#include <map>

#include "Base/Files/Changed.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Monitor.h"
#include "Base/Threads/Task.h"
#include "Base/Time/Clock.h"
#include "Desktop/Apps/Catalogue.h"
#include "Desktop/Apps/Icons.h"
#include "Desktop/Apps/Identity.h"
#include "Desktop/Apps/Ids.h"
#include "Desktop/Apps/Start.h"
#include "Desktop/Windows/RaiseInTime.h"
#include "Desktop/Windows/Windows.h"
#include "Desktop/X11/Properties.h"
#include "System/Processes/Child.h"

namespace Desktop {

namespace {

/// Tells who has the keyboard when another program has got it.
class FrontWatch : public Apps::Watch {
 public:
  FrontWatch(Apps& apps, Windows& windows, std::function<void(const App&)> call)
      : apps_(apps),
        call_(std::move(call)),
        last_(frontPid()),
        watch_(windows.onActive([this](uint32_t) { tell(); })) {}

 private:
  std::optional<pid_t> frontPid() {
    auto app = apps_.front();
    return app ? app->pid : std::nullopt;
  }

  void tell() {
    auto app = apps_.front();
    if (!app || app->pid == last_) return;
    last_ = app->pid;
    call_(*app);
  }

  Apps& apps_;
  const std::function<void(const App&)> call_;
  std::optional<pid_t> last_;
  const std::unique_ptr<Windows::Watch> watch_;
};

/// The folder of what a program's processes run: what stands on the path is often a script that only starts it.
std::string folderBehind(const std::string& program) {
  namespace fs = std::filesystem;
  std::error_code none;
  fs::path real = fs::canonical(program, none);
  fs::path own = fs::path("/usr/lib") / real.filename();
  return real.parent_path() == "/usr/bin" && fs::is_directory(own, none) ? own : real.parent_path();
}

bool isFileChooser(xcb_window_t window) {
  auto x = X11::shared();
  return x && X11::Property(*x, window, "WM_WINDOW_ROLE").bytes() == "GtkFileChooserDialog";
}

std::string notInstalled(const std::vector<InstalledApp>& all, std::string_view id) {
  return "No application " + std::string(id) + " is installed; there: " + Base::joined(nearest(all, id), ", ");
}

/// Whether a desktop file lies where the person's own programs write.
bool isPersons(const std::string& file) {
  return file.starts_with(g_get_home_dir() + std::string("/")) || file.starts_with(g_get_user_data_dir());
}

class DesktopApps : public Apps {
 public:
  DesktopApps(Windows& windows, std::function<bool()> locked, std::function<bool(pid_t)> apart)
      : windows_(windows), locked_(std::move(locked)), apart_(std::move(apart)) {}

  std::vector<App> running() override {
    std::vector<std::pair<pid_t, std::vector<Window>>> processes;
    for (Window& window : windows_.windows(false)) {
      auto known =
          std::find_if(processes.begin(), processes.end(), [&](auto& each) { return each.first == window.pid; });
      if (known == processes.end()) known = processes.insert(known, {window.pid, {}});
      known->second.push_back(std::move(window));
    }
    std::vector<App> apps;
    for (auto& [pid, windows] : processes) {
      if (pid > 0) apps.push_back(*describe(pid, windows));
      if (pid > 0 && windows.size() > 1 && !apart_(pid)) addOthers(pid, windows, apps);
    }
    return apps;
  }

  std::optional<App> front() override {
    if (locked_()) return App{.id = std::string(lockScreen), .name = "loginwindow"};
    const std::optional<Window> active = windows_.active();
    if (!active || active->pid <= 0) return std::nullopt;
    std::vector<Window> its = windowsOf(active->pid);
    std::ranges::stable_partition(its, [&](const Window& each) { return each.number == active->number; });
    return describe(active->pid, its);
  }

  std::optional<App> withId(std::string_view id) override {
    for (App& each : running()) {
      if (!id.empty() && each.id == id) return std::move(each);
    }
    return std::nullopt;
  }

  std::optional<App> ofPid(pid_t pid) override { return describe(pid, windowsOf(pid)); }

  std::vector<uint32_t> windowsOf(const App& app) override {
    std::vector<uint32_t> numbers;
    for (const Window& each : ownWindows(app)) numbers.push_back(each.number);
    return numbers;
  }

  std::unique_ptr<Watch> onFront(std::function<void(const App&)> call) override {
    return std::make_unique<FrontWatch>(*this, windows_, std::move(call));
  }

  std::vector<App> installed() override {
    std::vector<App> apps;
    const Catalogue::All all = catalogue_.all();
    for (const InstalledApp& each : *all) {
      bool known = std::any_of(apps.begin(), apps.end(), [&](const App& app) { return app.id == each.id; });
      if (each.listed && !known) apps.push_back({.id = each.id, .name = each.name, .regular = true});
    }
    return apps;
  }

  /// No program of this desktop has one.
  bool scriptable(const App&) override { return false; }

  std::optional<Picture> icon(std::string_view id, int side) override {
    auto all = catalogue_.all();
    const InstalledApp* app = Desktop::withId(all, id);
    return app ? readIcon(app->icon, side) : std::nullopt;
  }

  bool isTerminal(std::string_view id) override {
    auto all = catalogue_.all();
    if (std::ranges::any_of(*all, [&](const InstalledApp& each) { return each.id == id && each.terminal; }))
      return true;
    const std::optional<App> app = withId(id);
    return app && app->terminal;
  }

  std::optional<Program> browser(const std::vector<std::string>& ids) override;

  std::optional<std::string> called(std::string_view name) override {
    if (std::optional<std::string> id = Desktop::called(catalogue_.all(), name)) return id;
    const std::string wanted = Base::lower(name);
    std::vector<App> all = running();
    std::erase_if(all, [&](const App& each) { return Base::lower(each.name) != wanted; });
    return all.size() == 1 ? std::optional(all.front().id) : std::nullopt;
  }

  Failure open(std::string_view id) override {
    if (auto running = withId(id)) return raise(*running);
    auto all = catalogue_.all();
    const InstalledApp* app = Desktop::withId(all, id);
    return app ? start(*app, {}) : notInstalled(*all, id);
  }

  Failure openAddress(std::string_view address, std::optional<std::string_view> id, bool apart) override {
    const std::string text(address);
    auto all = catalogue_.all();
    std::string why;
    const InstalledApp* app = id ? Desktop::withId(all, *id) : openerOf(all, text, &why);
    if (app && withId(app->id)) {
      // That it shows already says nothing of what this start came to.
      const Failure failure = Desktop::start(
          app->file, {text}, [] { return false; }, apart);
      if (!failure) return failure;
      return *failure + (failure->ends_with('.') ? " " : ". ") + app->name +
             " runs already, and may have opened it in its window: look before you try again.";
    }
    if (app) return start(*app, {text});
    return id ? notInstalled(*all, *id) : why;
  }

  std::optional<std::string> opener(std::string_view address) override {
    auto all = catalogue_.all();
    const InstalledApp* app = openerOf(all, std::string(address));
    return app ? std::optional(app->id) : std::nullopt;
  }

  std::optional<std::string> editor() override {
    auto all = catalogue_.all();
    auto found = std::ranges::find(*all, Desktop::editorOf("text/plain"), &InstalledApp::file);
    return found == all->end() ? std::nullopt : std::optional(found->id);
  }

  std::optional<std::string> newCommand(std::string_view id) override {
    const Catalogue::All all = catalogue_.all();
    for (const InstalledApp& each : *all) {
      if (each.id != id) continue;
      std::string command;
      for (const Base::Path& file : each.terminal ? Base::startFilesSince(began_) : std::vector<Base::Path>()) {
        command += ". " + file.string() + "; ";
      }
      const bool isNew = isPersons(each.file) && Base::hasChangedSince(began_, each.file);
      if (isNew || !command.empty()) return command + commandLine(each.file);
    }
    return std::nullopt;
  }

  Failure activate(pid_t pid) override { return raise({.pid = pid}); }

  Failure askToQuit(const App& app) override {
    const std::vector<Window> windows = ownWindows(app);
    for (const Window& each : windows) windows_.close(each.number);
    if (!windows.empty() || kill(*app.pid, SIGTERM) == 0) return std::nullopt;
    return "There is no process " + std::to_string(*app.pid) + ".";
  }

 private:
  Failure raise(const App& app) {
    const std::string process = std::to_string(*app.pid);
    const std::vector<Window> windows = ownWindows(app);
    if (windows.empty()) return "Process " + process + " has no window.";
    if (raiseInTime(windows_, windows.front().number) == Code::ok) return std::nullopt;
    return "The window of process " + process + " did not come to the front.";
  }

  /// Those that a person switches to. Of several applications in one process each has its own.
  std::vector<Window> ownWindows(const App& app) {
    std::vector<Window> all = windowsOf(*app.pid), own;
    std::erase_if(all, [](const Window& each) { return each.layer != 0; });
    const Catalogue::All installed = catalogue_.all();
    std::ranges::copy_if(all, std::back_inserter(own), [&](const Window& each) {
      const InstalledApp* shown = app.id.empty() ? nullptr : shownAs(installed, each.number);
      return shown && shown->id == app.id;
    });
    return own.empty() ? all : own;
  }

  /// What else the windows of a process say that they are.
  void addOthers(pid_t pid, const std::vector<Window>& windows, std::vector<App>& apps) {
    const Catalogue::All installed = catalogue_.all();
    for (const Window& each : windows) {
      const InstalledApp* shown = each.layer == 0 ? shownAs(installed, each.number) : nullptr;
      auto isKnown = [&](const App& app) { return app.pid == pid && app.id == shown->id; };
      if (!shown || std::ranges::any_of(apps, isKnown)) continue;
      apps.push_back({.pid = pid,
                      .id = shown->id,
                      .name = shown->name,
                      .regular = true,
                      .terminal = shown->terminal,
                      .keepsPasswords = shown->keepsPasswords,
                      .browses = shown->browses});
    }
  }

  std::vector<Window> windowsOf(pid_t pid) {
    std::vector<Window> all = windows_.windows(false);
    std::erase_if(all, [&](const Window& each) { return each.pid != pid; });
    return all;
  }

  std::optional<Window> ownerOf(const Window& window) {
    return window.belongsTo ? windows_.window(window.belongsTo) : std::nullopt;
  }

  /// The program for which a process shows all of its windows: its plug-ins' dialogs are a program's own, and so are
  /// the choosers of files that the desktop's portal shows for it, or has GNOME's file manager show. All else that the
  /// portal shows asks the person for a permission. Any program can say that its window belongs to another's, so there
  /// has to be more.
  std::optional<pid_t> showsFor(pid_t pid, const std::vector<Window>& windows) {
    const std::string program = std::filesystem::path(programOf(pid)).filename();
    const std::string_view prompt = idOfPrompt(program);
    std::optional<pid_t> other;
    for (const Window& each : windows) {
      uint32_t dialog = each.number;
      std::optional<Window> its = ownerOf(each);
      // A tip or a list of a dialog is a part of it.
      for (int i = 0; its && its->pid == pid && i < 5; i++) {
        dialog = its->number;
        its = ownerOf(*its);
      }
      if (!its || its->pid <= 0 || its->pid == pid || (other && other != its->pid)) return std::nullopt;
      if (prompt == permissions && !isFileChooser(dialog)) return std::nullopt;
      other = its->pid;
    }
    const bool isBidden = prompt == permissions || program == "nautilus";
    if (!other || (!isBidden && (!prompt.empty() || !startedBy(pid, *other)))) return std::nullopt;
    return other;
  }

  /// Missing for a process that is neither an application nor has windows.
  std::optional<App> describe(pid_t pid, const std::vector<Window>& windows) {
    const std::optional<pid_t> other = showsFor(pid, windows);
    std::optional<App> app = other ? describeOne(*other, windowsOf(*other)) : std::nullopt;
    if (!app) return describeOne(pid, windows);
    app->pid = pid;
    return app;
  }

  std::optional<App> describeOne(pid_t pid, const std::vector<Window>& windows) {
    std::vector<xcb_window_t> numbers;
    for (const Window& each : windows) numbers.push_back(each.number);
    auto all = catalogue_.all();
    const bool isApart = apart_(pid);
    const InstalledApp* installed = isApart ? nullptr : installedAppOf(all, pid, numbers);
    if (!installed && !isApart) installed = startedBehind(all, pid);
    std::string program = std::filesystem::path(programOf(pid)).filename();
    std::string_view prompt = idOfPrompt(program);
    if (!installed && windows.empty() && prompt.empty()) return std::nullopt;
    App app{.pid = pid};
    app.id = !prompt.empty() ? prompt : installed ? installed->id : "pid " + std::to_string(pid);
    app.name = installed ? installed->name : windows.empty() || windows[0].owner.empty() ? program : windows[0].owner;
    app.terminal = (installed && installed->terminal) || Desktop::isTerminal(all, program);
    app.keepsPasswords = installed && installed->keepsPasswords;
    app.browses = installed && installed->browses;
    app.isVouched = installed && !isPersons(installed->file);
    app.regular = prompt.empty() &&
                  std::any_of(windows.begin(), windows.end(), [](const Window& each) { return each.layer == 0; });
    return app;
  }

  /// An application whose first process only starts the one with the windows and waits for its end.
  const InstalledApp* startedBehind(const Catalogue::All& all, pid_t pid) {
    const Launcher launcher = launcherOf(all, pid);
    const bool waits = launcher.app && launcher.pid > 0 && launcher.pid != pid && kill(launcher.pid, 0) == 0;
    return waits && windowsOf(launcher.pid).empty() ? launcher.app : nullptr;
  }

  static const InstalledApp* openerOf(const Catalogue::All& all, const std::string& address,
                                      std::string* why = nullptr) {
    const std::string file = Desktop::openerOf(address, why);
    auto found = std::ranges::find(*all, file, &InstalledApp::file);
    return found == all->end() ? nullptr : &*found;
  }

  Failure start(const InstalledApp& app, const std::vector<std::string>& addresses) {
    return Desktop::start(app.file, addresses, [&] { return withId(app.id).has_value(); });
  }

  std::optional<std::string> versionOf(const std::string& program);

  Windows& windows_;
  const std::function<bool()> locked_;
  const std::function<bool(pid_t)> apart_;
  const double began_ = Base::systemWallClock().since1970();
  Catalogue catalogue_;
  struct Version {
    std::filesystem::file_time_type changed;
    std::optional<std::string> text;
  };
  Base::Monitor monitor_;
  std::map<std::string, Version> versions_ GUARDED_BY(monitor_);  // by program
};

std::optional<Apps::Program> DesktopApps::browser(const std::vector<std::string>& ids) {
  auto all = catalogue_.all();
  for (const std::string& id : ids) {
    const InstalledApp* app = Desktop::withId(all, id);
    std::string path = app ? fullPath(app->program) : "";
    if (!path.empty()) return Program{path, versionOf(path), folderBehind(path)};
  }
  return std::nullopt;
}

/// As the program itself says it; asked again when its file changed.
std::optional<std::string> DesktopApps::versionOf(const std::string& program) {
  std::error_code none;
  auto changed = std::filesystem::last_write_time(program, none);
  Base::Monitor::Hold hold(monitor_);
  auto [known, isNew] = versions_.try_emplace(program);
  if (!isNew && known->second.changed == changed) return known->second.text;
  std::optional<std::string> version;
  try {
    System::Finished finished = System::run(program, {"--version"}, {.seconds = 5});
    for (std::string_view word : Base::words(finished.output)) {
      if (!version && Base::isDigit(word.front())) version = word;
    }
  } catch (const System::ProcessError&) {
    // It will not start as a browser either, and says why then.
  }
  known->second = {changed, version};
  return version;
}

}  // namespace

std::unique_ptr<Apps> makeApps(Windows& windows, std::function<bool()> locked, std::function<bool(pid_t)> apart) {
  return std::make_unique<DesktopApps>(windows, std::move(locked), std::move(apart));
}

}  // namespace Desktop
