#include "Desktop/Apps/Start.h"

#include <gio/gdesktopappinfo.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Base/Threads/Within.h"
#include "Desktop/Apps/Catalogue.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

namespace Desktop {
namespace {

using Failure = std::optional<std::string>;

/// A program that cannot run mostly ends sooner.
constexpr double moment = 1;

/// What GLib gives to be freed.
std::string taken(char* text) {
  std::string copy = text ? text : "";
  g_free(text);
  return copy;
}

/// A file's path where the address is one of a file.
std::string pathOf(const std::string& address) {
  std::string path = taken(g_filename_from_uri(address.c_str(), nullptr, nullptr));
  return path.empty() ? address : path;
}

/// A word of a command line with what its codes stand for. The icon and codes out of use stand for nothing.
std::string filledIn(std::string_view word, const Opening& opening) {
  std::string text;
  for (size_t i = 0; i < word.size(); i++) {
    if (word[i] != '%' || i + 1 == word.size()) {
      text += word[i];
      continue;
    }
    const char code = word[++i];
    if (code == '%') text += '%';
    if (code == 'c') text += opening.name;
    if (code == 'k') text += opening.desktopFile;
    if ((code == 'u' || code == 'f') && !opening.addresses.empty()) {
      text += code == 'f' ? pathOf(opening.addresses.front()) : opening.addresses.front();
    }
  }
  return text;
}

/// GTK 2 tells of its windows only with these modules, which a desktop names to all programs once they are installed.
void letGTKTell(System::Environment& environment) {
  std::string& modules = environment["GTK_MODULES"];
  for (const std::string_view each : {"gail", "atk-bridge"}) {
    if (modules.find(each) == modules.npos) modules.append(modules.empty() ? "" : ":").append(each);
  }
}

/// Whether a program is Java, or a script that starts it.
bool isJava(const std::string& program) {
  const std::string path = fullPath(program);
  if (std::filesystem::path(path).filename() == "java") return true;
  std::string beginning(8192, '\0');
  std::ifstream file(path);
  file.read(beginning.data(), std::ssize(beginning));
  beginning.resize(static_cast<size_t>(file.gcount()));
  return beginning.starts_with("#!") && beginning.find("java") != beginning.npos;
}

/// Java tells of its windows through a bridge that it is told of. Without its library programs end at once.
void letJavaTell(System::Environment& environment) {
  constexpr std::string_view bridge = "/usr/share/java/java-atk-wrapper.jar";
  std::error_code none;
  const std::filesystem::directory_iterator libraries("/usr/lib", none);
  const bool canTell = std::filesystem::exists(bridge) && std::any_of(begin(libraries), end(libraries), [](auto& each) {
                         return std::filesystem::exists(each.path() / "jni/libatk-wrapper.so");
                       });
  if (!canTell) return;
  std::string& options = environment["JDK_JAVA_OPTIONS"];
  if (options.find("assistive_technologies") != options.npos) return;
  options.append(" -Xbootclasspath/a:").append(bridge);
  options.append(" -Djavax.accessibility.assistive_technologies=org.GNOME.Accessibility.AtkWrapper");
}

/// The script that has a program open a window of its own also where it runs; empty for those that do so anyway, or
/// cannot. Commands of agents find it on their path.
std::string scriptForWindow(const std::string& program) {
  const Base::Path name = Base::Path(program).filename();
  const Base::Path script = System::companion("plim-shell").parent_path() / "openers/windows" / name / name;
  return std::filesystem::exists(script) ? script.string() : "";
}

/// With the names by which the application is known again later.
System::Environment environmentOf(const std::string& desktopFile) {
  System::Environment environment = System::ownEnvironment();
  letGTKTell(environment);
  environment["GIO_LAUNCHED_DESKTOP_FILE"] = desktopFile;
  environment.erase("GIO_LAUNCHED_DESKTOP_FILE_PID");
  environment.erase("DESKTOP_STARTUP_ID");
  return environment;
}

/// Starts what only the desktop's own program can: applications that the message bus starts, and those in a terminal.
Failure startByGio(const std::string& desktopFile, const std::string& folder,
                   const std::vector<std::string>& addresses) {
  std::vector<std::string> arguments = {"launch", desktopFile};
  arguments.insert(arguments.end(), addresses.begin(), addresses.end());
  const System::Environment environment = environmentOf(desktopFile);
  // The application goes on writing where this program does: to a pipe of ours it would break, and end, after this.
  const System::Child unheard({.program = "gio", .arguments = arguments, .environment = environment, .folder = folder});
  const std::optional<System::Exit> exit = unheard.wait(System::Limit::in(10));
  if (!exit) return "The application did not start in time.";
  if (exit->good()) return std::nullopt;
  // It fails again, and says why.
  System::Finished finished = System::run("gio", arguments, {.environment = environment, .seconds = 10});
  if (finished.exit.good()) return std::nullopt;
  std::string why(Base::trimmed(finished.errors));
  return why.empty() ? "The application did not start." : why;
}

Failure startByItself(std::vector<std::string> command, const std::string& folder, const std::string& desktopFile,
                      const std::function<bool()>& shows, const std::string& script) {
  const std::string program = command.front();
  System::Environment environment = environmentOf(desktopFile);
  if (!script.empty()) {
    command.front() = script;
    const std::string folderOfProgram = Base::Path(program).parent_path();
    if (!folderOfProgram.empty()) environment["PATH"] = folderOfProgram + ":" + environment["PATH"];
  }
  if (isJava(program)) letJavaTell(environment);
  command.insert(command.begin(), {"-c", "export GIO_LAUNCHED_DESKTOP_FILE_PID=$$; exec \"$@\"", "sh"});
  System::Child child(
      {.program = "sh", .arguments = std::move(command), .environment = std::move(environment), .folder = folder});
  child.letGo();
  Base::within(moment, 0.02, [&] { return !child.running() || shows(); });
  const std::optional<System::Exit> exit = child.exit();
  if (!exit || exit->good() || shows()) return std::nullopt;
  return "The application ended at once, with " + std::string(exit->bySignal ? "signal " : "status ") +
         std::to_string(exit->status) + "; its program is " + program;
}

}  // namespace

std::string commandLine(const std::string& desktopFile) {
  const std::string byGio = "(gio launch " + desktopFile + ")";  // the message bus knows what that runs
  GDesktopAppInfo* info = g_desktop_app_info_new_from_filename(desktopFile.c_str());
  if (!info) return byGio;
  const std::string folder = taken(g_desktop_app_info_get_string(info, G_KEY_FILE_DESKTOP_KEY_PATH));
  const char* line = g_app_info_get_commandline(G_APP_INFO(info));
  std::string command = folder.empty() ? "" : "cd " + folder + " && ";
  command += line ? line : "";
  const bool isOnBus = !line || g_desktop_app_info_get_boolean(info, G_KEY_FILE_DESKTOP_KEY_DBUS_ACTIVATABLE);
  g_object_unref(info);
  return isOnBus ? byGio : command;
}

std::vector<std::string> commandOf(std::string_view line, const Opening& opening) {
  char** words = nullptr;
  if (!g_shell_parse_argv(std::string(line).c_str(), nullptr, &words, nullptr)) return {};
  std::vector<std::string> command;
  bool placed = opening.addresses.empty();
  for (char** each = words; *each; each++) {
    const std::string_view word = *each;
    const bool list = word == "%U" || word == "%F";
    if (list) {
      for (const std::string& address : opening.addresses) command.push_back(word == "%F" ? pathOf(address) : address);
    } else if (std::string text = filledIn(word, opening); !text.empty() || word.empty()) {
      command.push_back(std::move(text));
    }
    placed |= list || word.find("%u") != word.npos || word.find("%f") != word.npos;
  }
  g_strfreev(words);
  if (!placed) std::ranges::transform(opening.addresses, std::back_inserter(command), pathOf);
  return command;
}

Failure start(const std::string& desktopFile, const std::vector<std::string>& addresses,
              const std::function<bool()>& shows, bool apart) {
  GDesktopAppInfo* info = g_desktop_app_info_new_from_filename(desktopFile.c_str());
  if (!info) return "The application's desktop file cannot be used.";
  std::vector<std::string> command =
      commandOf(g_app_info_get_commandline(G_APP_INFO(info)) ?: "",
                {addresses, g_app_info_get_display_name(G_APP_INFO(info)) ?: "", desktopFile});
  const std::string script = apart && !command.empty() ? scriptForWindow(command.front()) : "";
  std::string folder = taken(g_desktop_app_info_get_string(info, G_KEY_FILE_DESKTOP_KEY_PATH));
  if (folder.empty()) folder = Base::homeFolder();  // as programs from a menu do, whose dialogs open there
  const bool isOnBus = g_desktop_app_info_get_boolean(info, G_KEY_FILE_DESKTOP_KEY_DBUS_ACTIVATABLE);
  const bool needsGio = (isOnBus && script.empty()) ||
                        g_desktop_app_info_get_boolean(info, G_KEY_FILE_DESKTOP_KEY_TERMINAL) || command.empty();
  g_object_unref(info);
  try {
    return needsGio ? startByGio(desktopFile, folder, addresses)
                    : startByItself(command, folder, desktopFile, shows, script);
  } catch (const System::ProcessError& error) {
    return error.what();
  }
}

namespace {

/// Takes the application.
std::string fileOf(GAppInfo* info) {
  const char* path = G_IS_DESKTOP_APP_INFO(info) ? g_desktop_app_info_get_filename(G_DESKTOP_APP_INFO(info)) : nullptr;
  std::string file = path ? path : "";
  g_clear_object(&info);
  return file;
}

}  // namespace

std::string openerOf(const std::string& address, std::string* why) {
  // The desktop's own way to files elsewhere crashes when two threads name one at once. Here it would only be asked
  // what an address begins with.
  char* scheme = g_uri_parse_scheme(address.c_str());
  GFile* file = (scheme ? g_vfs_get_file_for_uri : g_vfs_get_file_for_path)(g_vfs_get_local(), address.c_str());
  g_free(scheme);
  GError* error = nullptr;
  GAppInfo* info = g_file_query_default_handler(file, nullptr, &error);
  g_object_unref(file);
  if (!info && why) *why = error->message;
  g_clear_error(&error);
  return fileOf(info);
}

std::string editorOf(const std::string& kind) { return fileOf(g_app_info_get_default_for_type(kind.c_str(), FALSE)); }

}  // namespace Desktop
