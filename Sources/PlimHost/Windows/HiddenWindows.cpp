#include "PlimHost/Windows/HiddenWindows.h"

#include <filesystem>

#include "PlimWords/Phrase.h"

namespace plim_host::HiddenWindows {
namespace {

/// Also after the file was replaced by a newer one.
std::string programOf(const std::string& process) {
  constexpr std::string_view replaced = " (deleted)";
  std::error_code none;
  std::string path = std::filesystem::read_symlink("/proc/" + process + "/exe", none);
  if (path.ends_with(replaced)) path.resize(path.size() - replaced.size());
  return path;
}

}  // namespace

bool isPairing(const Desktop::Window& window) {
  const PlimWords::Phrase title = PlimWords::phrase(pairTitle);
  const bool isTitled = window.title && (window.title == say(title, PlimWords::Lang::ko) ||
                                         window.title == say(title, PlimWords::Lang::en));
  return isTitled && programOf(std::to_string(window.pid)) == programOf("self");
}

}  // namespace plim_host::HiddenWindows
