#include "Desktop/Apps/Identity.h"

#include <algorithm>
#include <filesystem>
#include <optional>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Desktop/X11/Properties.h"
#include "System/Processes/Programs.h"

namespace Desktop {

namespace {

template <class Fits>
const InstalledApp* first(const Catalogue::All& apps, Fits fits) {
  auto found = std::find_if(apps->begin(), apps->end(), fits);
  return found == apps->end() ? nullptr : &*found;
}

/// A file of a process in /proc, as the texts between its zero bytes; empty when it cannot be read.
std::vector<std::string> textsOf(pid_t pid, const char* file) {
  std::vector<std::string> all;
  try {
    auto bytes = Base::readFile("/proc/" + std::to_string(pid) + "/" + file);
    if (!bytes) return all;
    for (std::string_view each : Base::split(*bytes, '\0')) all.emplace_back(each);
  } catch (const Base::FileError&) {
    // Another user's process shows neither.
  }
  return all;
}

/// The one in the person's menus that starts a program. Of several, as for each page of the settings, that of the
/// program's own name, or the one that leads to no part of it.
const InstalledApp* listedFor(const Catalogue::All& apps, const std::string& program) {
  const auto starts = [&](const InstalledApp& each) {
    return each.listed && std::filesystem::path(each.program).filename() == program;
  };
  auto found = first(apps, [&](const InstalledApp& each) { return starts(each) && each.fileName == program; });
  if (!found) found = first(apps, [&](const InstalledApp& each) { return starts(each) && each.plain; });
  return found ? found : first(apps, starts);
}

const InstalledApp* runningAs(const Catalogue::All& apps, pid_t pid) {
  std::vector<std::string> command = textsOf(pid, "cmdline");
  std::string names[] = {programOf(pid), command.empty() ? "" : command.front()};
  for (const std::string& path : names) {
    std::string name = std::filesystem::path(path).filename();
    if (name.empty()) continue;
    if (auto found = listedFor(apps, name)) return found;
  }
  return nullptr;
}

/// An application may bring several desktop files, for the desktop's background or for single folders: people know the
/// one in their menus.
const InstalledApp* asListed(const Catalogue::All& apps, const InstalledApp* found) {
  if (!found || found->listed) return found;
  auto listed = listedFor(apps, std::filesystem::path(found->program).filename());
  return listed ? listed : found;
}

}  // namespace

const InstalledApp* shownAs(const Catalogue::All& apps, xcb_window_t window) {
  auto x = X11::shared();
  if (!x) return nullptr;
  X11::Property gtk(*x, window, "_GTK_APPLICATION_ID"), classes(*x, window, "WM_CLASS");
  if (std::string id = gtk.bytes().value_or(""); !id.empty()) {
    id.erase(std::find(id.begin(), id.end(), '\0'), id.end());
    if (auto found = first(apps, [&](const InstalledApp& each) { return each.fileName == id; }))
      return asListed(apps, found);
  }
  std::string both = classes.bytes().value_or("");
  std::vector<std::string_view> names = Base::split(both, '\0');
  std::reverse(names.begin(), names.end());  // the class says more than the instance
  for (std::string_view name : names) {
    auto found = first(apps, [&](const InstalledApp& each) { return each.windowClass == name; });
    if (!found)
      found = first(apps, [&](const InstalledApp& each) { return Base::sameIgnoringCase(each.fileName, name); });
    if (found) return asListed(apps, found);
  }
  return nullptr;
}

Launcher launcherOf(const Catalogue::All& apps, pid_t pid) {
  std::string file;
  Launcher launcher;
  for (const std::string& each : textsOf(pid, "environ")) {
    constexpr std::string_view fileName = "GIO_LAUNCHED_DESKTOP_FILE=", pidName = "GIO_LAUNCHED_DESKTOP_FILE_PID=";
    if (each.starts_with(fileName)) file = each.substr(fileName.size());
    if (each.starts_with(pidName))
      launcher.pid = static_cast<pid_t>(Base::wholeNumber(each.substr(pidName.size())).value_or(0));
  }
  if (!file.empty()) launcher.app = first(apps, [&](const InstalledApp& each) { return each.file == file; });
  return launcher;
}

bool isTerminal(const Catalogue::All& apps, std::string_view program) {
  return first(apps, [&](const InstalledApp& each) {
           return each.emulates && std::filesystem::path(each.program).filename() == program;
         }) != nullptr;
}

bool startedBy(pid_t pid, pid_t other) {
  constexpr int most = 20;
  for (int i = 0; i < most && pid > 1; i++) {
    const std::optional<std::string> status = Base::readFile("/proc/" + std::to_string(pid) + "/status");
    constexpr std::string_view name = "\nPPid:";
    const size_t at = status ? status->find(name) : std::string::npos;
    if (at == std::string::npos) return false;
    const std::string_view rest = std::string_view(*status).substr(at + name.size());
    pid = static_cast<pid_t>(Base::wholeNumber(Base::trimmed(rest.substr(0, rest.find('\n')))).value_or(0));
    if (pid == other) return true;
  }
  return false;
}

std::string programOf(pid_t pid) {
  constexpr std::string_view replaced = " (deleted)";
  std::string program = System::programOf(pid);
  if (program.ends_with(replaced)) program.resize(program.size() - replaced.size());
  if (!program.empty()) return program;
  const std::vector<std::string> command = textsOf(pid, "cmdline");
  return command.empty() ? "" : command.front();
}

const InstalledApp* installedAppOf(const Catalogue::All& apps, pid_t pid, const std::vector<xcb_window_t>& windows) {
  if (Launcher launcher = launcherOf(apps, pid); launcher.app && launcher.pid == pid) return launcher.app;
  for (xcb_window_t each : windows) {
    if (auto found = shownAs(apps, each)) return found;
  }
  return runningAs(apps, pid);
}

}  // namespace Desktop
