#include "System/Processes/Opened.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "Base/Files/Changed.h"
#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "System/Processes/Programs.h"

namespace System {
namespace {

/// Where a program finds what the person set. All else that could mislead one, plim-shell leaves out.
constexpr std::string_view telling[] = {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"};

std::vector<std::string> textsOf(pid_t process, const char* file) {
  const std::string all = Base::readFile("/proc/" + std::to_string(process) + "/" + file).value_or("");
  std::vector<std::string> texts;
  for (std::string_view each : Base::split(all, '\0')) texts.emplace_back(each);
  return texts;
}

/// plim-shell as it opens addresses of the web. A file can be a program, or have one run it.
bool opens(pid_t process) {
  if (!runs(process, companion("plim-shell"))) return false;
  const std::vector<std::string> words = textsOf(process, "cmdline");
  if (words.size() < 4 || words[1] != "--open") return false;
  const ptrdiff_t first = words[2] == "gio" && words[3] == "open" ? 4 : 3;
  return std::all_of(words.begin() + first, words.end(), [](const std::string& each) {
    return each.empty() || each.starts_with("https://") || each.starts_with("http://");
  });
}

/// Whether it came with the system or its packages: some browsers lie in /opt.
bool isSystems(const Base::Path& program) {
  struct stat its {};
  const std::string path = program.string();
  return (path.starts_with("/usr/") || path.starts_with("/opt/")) && stat(path.c_str(), &its) == 0 && its.st_uid == 0 &&
         (its.st_mode & (S_IWGRP | S_IWOTH)) == 0;
}

bool isToldAsWe(const std::vector<std::string>& environment, std::string_view name) {
  const char* own = std::getenv(std::string(name).c_str());
  const std::string start = std::string(name) + "=";
  const auto its = std::ranges::find_if(environment, [&](const std::string& each) { return each.starts_with(start); });
  return its == environment.end() ? !own : own && its->substr(start.size()) == own;
}

}  // namespace

bool isOpenedForPerson(pid_t process, double since1970) {
  const bool isOpened = isSystems(programOf(process)) && std::ranges::any_of(ancestorsOf(process), opens);
  if (!isOpened || Base::haveOpenersChangedSince(since1970)) return false;
  const std::vector<std::string> environment = textsOf(process, "environ");
  return !environment.empty() &&
         std::ranges::all_of(telling, [&](std::string_view name) { return isToldAsWe(environment, name); });
}

}  // namespace System
