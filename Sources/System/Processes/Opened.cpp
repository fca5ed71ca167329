#include "System/Processes/Opened.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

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

/// plim-shell as it opens an address or a file, and no application with words of its own.
bool opens(pid_t process) {
  if (!programOf(process).filename().string().starts_with("plim-shell")) return false;
  const std::vector<std::string> words = textsOf(process, "cmdline");
  if (words.size() < 4 || words[1] != "--open") return false;
  return words[2] == "xdg-open" || (words[2] == "gio" && words[3] == "open");
}

bool isToldAsWe(const std::vector<std::string>& environment, std::string_view name) {
  const char* own = std::getenv(std::string(name).c_str());
  const std::string start = std::string(name) + "=";
  const auto its = std::ranges::find_if(environment, [&](const std::string& each) { return each.starts_with(start); });
  return its == environment.end() ? !own : own && its->substr(start.size()) == own;
}

}  // namespace

bool isOpenedForPerson(pid_t process) {
  if (!programOf(process).string().starts_with("/usr/") || !std::ranges::any_of(ancestorsOf(process), opens))
    return false;
  const std::vector<std::string> environment = textsOf(process, "environ");
  return !environment.empty() &&
         std::ranges::all_of(telling, [&](std::string_view name) { return isToldAsWe(environment, name); });
}

}  // namespace System
