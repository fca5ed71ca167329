#include "PlimHost/Service/Launcher.h"

#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

#include "Base/Files/PersonFolders.h"
#include "Base/Text/Text.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Service/HostService.h"
#include "System/Processes/Child.h"
#include "System/Processes/Programs.h"

namespace plim_host::Launcher {
namespace {

constexpr const char* name = "plim.desktop";
constexpr double longestWait = 10;

/// A word of the command line, whatever is in it. Plain ones stay bare: some openers do not understand quotes.
std::string quoted(const std::string& word) {
  auto isPlain = [](char each) { return isalnum(static_cast<unsigned char>(each)) || strchr("/._-", each); };
  if (std::ranges::all_of(word, isPlain)) return word;
  std::string text = "\"";
  for (char each : word) {
    // The value of a key has its own backslashes before the command line has its.
    if (each == '\\') text += "\\\\\\";
    if (each == '"' || each == '`' || each == '$') text += "\\\\";
    if (each == '%') text += '%';
    text += each;
  }
  return text + "\"";
}

/// Makes the program one that a terminal knows by its name, unless that is another's.
void link(const Base::Path& program) {
  namespace fs = std::filesystem;
  const Base::Path command = Base::homeFolder() / ".local/bin" / program.filename();
  const fs::file_status there = fs::symlink_status(command);
  if (fs::exists(there) && !fs::is_symlink(there)) return;
  if (fs::is_symlink(there) && fs::read_symlink(command) == program) return;
  Base::makeFolders(command.parent_path());
  fs::remove(command);
  fs::create_symlink(program, command);
}

}  // namespace

std::string entry(const std::string& program) {
  return fmt::format(
      "[Desktop Entry]\n"
      "Type=Application\n"
      "Name=plim\n"
      "Comment=Lets agents and your phone use this desktop\n"
      "Comment[ko]=에이전트와 폰이 이 데스크톱을 쓰게 해요\n"
      "Exec={} {} open %u\n"
      "Icon=preferences-desktop-remote-desktop\n"
      "Terminal=false\n"
      "Categories=Utility;\n"
      "MimeType=x-scheme-handler/plim;\n",
      quoted(System::companion("plim-start")), quoted(program));
}

void install() {
  const std::string program = System::programOf(getpid());
  if (!HostService::isInApp(program)) return;
  try {
    link(program);
    link(System::companion("plim"));
  } catch (const std::exception& error) {
    logLine(std::string("launcher: ") + error.what());
  }
  const Base::Path file = Base::PersonFolders::data() / "applications" / name;
  try {
    const std::string wanted = entry(program);
    if (Base::readFile(file) == wanted) return;
    Base::makeFolders(file.parent_path());
    Base::writeFile(file, wanted);
    const System::Finished chosen =
        System::run("xdg-mime", {"default", name, "x-scheme-handler/plim"}, {.seconds = longestWait});
    if (!chosen.exit.good()) logLine("launcher: plim's addresses do not lead here: " + chosen.errors);
  } catch (const std::exception& error) {
    logLine(std::string("launcher: ") + error.what());
  }
}

std::string typed() {
  const Base::Path program = System::programOf(getpid()), command = ".local/bin" / program.filename();
  std::error_code none;
  const bool isLinked = std::filesystem::equivalent(Base::homeFolder() / command, program, none);
  return isLinked ? "~/" + command.string() : quoted(program);
}

int command(const std::vector<std::string>&) {
  install();
  return 0;
}

}  // namespace plim_host::Launcher
