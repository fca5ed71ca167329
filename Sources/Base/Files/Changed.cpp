#include "Base/Files/Changed.h"

#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>

#include "Base/Files/PersonFolders.h"

namespace Base {

bool hasChangedSince(double since1970, const Path& file) {
  struct stat link {
  }, its{};
  const auto isLater = [&](const timespec& at) { return double(at.tv_sec) + double(at.tv_nsec) / 1e9 >= since1970; };
  return (lstat(file.c_str(), &link) == 0 && isLater(link.st_ctim)) ||
         (stat(file.c_str(), &its) == 0 && isLater(its.st_ctim));
}

std::vector<Path> startFilesSince(double since1970) {
  const Path home = homeFolder();
  const char* zsh = getenv("ZDOTDIR");
  std::vector<Path> changed;
  const auto look = [&](const Path& file) {
    if (hasChangedSince(since1970, file)) changed.push_back(file);
  };
  for (const char* name :
       {".profile", ".bash_profile", ".bash_login", ".bashrc", ".bash_aliases", ".bash_completion", ".bash_logout"}) {
    look(home / name);
  }
  const Path config = PersonFolders::config(), fish = config / "fish";
  look(config / "bash_completion");
  look(fish / "config.fish");
  for (const char* name : {"conf.d", "functions"}) {  // such as the one that writes the prompt
    std::error_code none;
    for (const auto& each : std::filesystem::directory_iterator(fish / name, none)) look(each.path());
  }
  for (const std::string name : {".zshenv", ".zprofile", ".zshrc", ".zlogin", ".zlogout"}) {
    const Path folder = zsh && *zsh ? Path(zsh) : home;
    look(folder / name);
    look(folder / (name + ".zwc"));
  }
  return changed;
}

bool haveOpenersChangedSince(double since1970) {
  const Path config = PersonFolders::config(), data = PersonFolders::data();
  const auto isChosen = [](const Path& file) {
    return file.extension() == ".desktop" || file.filename().string().ends_with("mimeapps.list");
  };
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator(config, none)) {
    if (isChosen(each.path()) && hasChangedSince(since1970, each.path())) return true;
  }
  for (const Path& folder : {data / "applications", data / "xfce4/helpers"}) {
    constexpr auto all = std::filesystem::directory_options::follow_directory_symlink;
    std::error_code problem;
    for (std::filesystem::recursive_directory_iterator each(folder, all, none), end; each != end;) {
      if (isChosen(each->path()) && hasChangedSince(since1970, each->path())) return true;
      each.increment(problem);
    }
    if (problem) return true;  // some could not be looked at
  }
  return hasChangedSince(since1970, config / "xfce4/helpers.rc") || hasChangedSince(since1970, config / "kdeglobals");
}

}  // namespace Base
