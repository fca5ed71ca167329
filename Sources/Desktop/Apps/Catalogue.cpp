#include "Desktop/Apps/Catalogue.h"

#include <gio/gdesktopappinfo.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <set>

#include "Base/Text/Text.h"
#include "Desktop/Apps/Ids.h"

namespace Desktop {

namespace {

namespace fs = std::filesystem;

std::string orEmpty(const char* text) { return text ? text : ""; }

/// Where desktop files lie, the person's own before the system's.
std::vector<fs::path> folders() {
  std::vector<fs::path> all = {fs::path(g_get_user_data_dir()) / "applications"};
  for (const char* const* each = g_get_system_data_dirs(); *each; each++)
    all.push_back(fs::path(*each) / "applications");
  return all;
}

/// Changes whenever a desktop file comes, goes or is replaced.
std::string stateOf(const std::vector<fs::path>& folders) {
  std::string state;
  for (const fs::path& each : folders) {
    std::error_code none;
    state += std::to_string(fs::last_write_time(each, none).time_since_epoch().count()) + " ";
  }
  return state;
}

/// Whether a desktop file's command has no words of its own behind the program.
bool isPlain(std::string_view command) {
  const std::vector<std::string_view> words = Base::split(Base::trimmed(command), ' ');
  return std::all_of(words.begin() + 1, words.end(),
                     [](std::string_view each) { return each.starts_with('%') || each.empty(); });
}

/// Whether an application is one for passwords, as it says of itself in English, whatever the person's language.
bool keepsPasswords(GDesktopAppInfo* info) {
  return std::ranges::any_of(std::to_array({"Name", "GenericName", "Comment"}), [&](const char* key) {
    char* text = g_desktop_app_info_get_string(info, key);
    const bool tells = Base::lower(orEmpty(text)).find("password") != std::string::npos;
    g_free(text);
    return tells;
  });
}

bool opensWeb(GDesktopAppInfo* info) {
  const char* const* types = g_app_info_get_supported_types(G_APP_INFO(info));
  for (; types && *types; types++) {
    if (std::string_view(*types) == "x-scheme-handler/http") return true;
  }
  return false;
}

InstalledApp read(GDesktopAppInfo* info, const fs::path& file) {
  InstalledApp app;
  app.file = file;
  app.fileName = file.stem();
  app.id = idOfDesktopFile(app.fileName);
  app.name = orEmpty(g_app_info_get_display_name(G_APP_INFO(info)));
  app.windowClass = orEmpty(g_desktop_app_info_get_startup_wm_class(info));
  app.program = orEmpty(g_app_info_get_executable(G_APP_INFO(info)));
  if (char* icon = g_desktop_app_info_get_string(info, "Icon")) {
    app.icon = icon;
    g_free(icon);
  }
  const std::string categories = ";" + orEmpty(g_desktop_app_info_get_categories(info)) + ";";
  app.emulates = categories.find(";TerminalEmulator;") != std::string::npos;
  app.terminal = app.emulates || g_desktop_app_info_get_boolean(info, G_KEY_FILE_DESKTOP_KEY_TERMINAL);
  app.keepsPasswords = keepsPasswords(info);
  app.browses = categories.find(";WebBrowser;") != std::string::npos || opensWeb(info);
  app.listed = g_app_info_should_show(G_APP_INFO(info));
  app.plain = isPlain(orEmpty(g_app_info_get_commandline(G_APP_INFO(info))));
  return app;
}

}  // namespace

Catalogue::All Catalogue::all() {
  Base::Monitor::Hold hold(monitor_);
  const std::vector<fs::path> places = folders();
  std::string state = stateOf(places);
  if (all_ && state == state_) return all_;
  std::vector<InstalledApp> apps;
  std::set<std::string> names;  // a file hides those of the same name behind it, also when it is no application
  for (const fs::path& folder : places) {
    std::error_code none;
    for (const auto& each : fs::directory_iterator(folder, none)) {
      const fs::path& file = each.path();
      if (file.extension() != ".desktop" || !names.insert(file.stem()).second) continue;
      GDesktopAppInfo* info = g_desktop_app_info_new_from_filename(file.c_str());
      if (!info) continue;
      apps.push_back(read(info, file));
      g_object_unref(info);
    }
  }
  std::stable_sort(apps.begin(), apps.end(),
                   [](const InstalledApp& a, const InstalledApp& b) { return Base::byName(a.name, b.name); });
  all_ = std::make_shared<const std::vector<InstalledApp>>(std::move(apps));
  state_ = std::move(state);
  return all_;
}

const InstalledApp* withId(const Catalogue::All& apps, std::string_view id) {
  // An application may bring more files than the one for the person's menus.
  const InstalledApp* best = nullptr;
  for (const InstalledApp& each : *apps) {
    if (each.id == id && (!best || (each.listed && !best->listed))) best = &each;
  }
  return best;
}

std::optional<std::string> called(const Catalogue::All& apps, std::string_view name) {
  if (withId(apps, name)) return std::string(name);
  const std::string wanted = Base::lower(name);
  // What people see goes before what only some part of it says.
  const std::function<bool(const InstalledApp&)> ways[] = {
      [&](const InstalledApp& each) { return Base::lower(each.id.substr(each.id.rfind('.') + 1)) == wanted; },
      [&](const InstalledApp& each) { return Base::lower(each.name) == wanted; },
      [&](const InstalledApp& each) {
        return Base::lower(std::filesystem::path(each.program).filename().string()) == wanted;
      },
      [&](const InstalledApp& each) {  // "writer" is all that many say of theirs
        return (" " + Base::lower(each.name) + " ").find(" " + wanted + " ") != std::string::npos;
      }};
  for (const auto& fits : ways) {
    const InstalledApp* found = nullptr;
    int count = 0;
    for (const InstalledApp& each : *apps) {
      if (!each.listed || !fits(each)) continue;
      found = &each;
      count++;
    }
    if (count == 1) return found->id;
    if (count > 1) return std::nullopt;
  }
  return std::nullopt;
}

std::vector<std::string> nearest(const std::vector<InstalledApp>& apps, std::string_view name) {
  const std::string_view word = name.substr(name.rfind('.') + 1);
  std::vector<std::string> listed, similar;
  for (const InstalledApp& each : apps) {
    if (!each.listed) continue;
    std::string text = each.id + " (" + each.name + ")";
    const std::string known = each.id + " " + each.name + " " + each.program;
    if (!word.empty() && Base::containsIgnoringCase(known, word)) similar.push_back(text);
    listed.push_back(std::move(text));
  }
  std::vector<std::string>& named = similar.empty() ? listed : similar;
  constexpr size_t most = 40;
  if (named.size() > most) named.resize(most);
  return std::move(named);
}

std::string fullPath(const std::string& program) {
  char* found = g_find_program_in_path(program.c_str());
  std::string path = orEmpty(found);
  g_free(found);
  return path;
}

}  // namespace Desktop
