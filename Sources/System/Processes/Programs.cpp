#include "System/Processes/Programs.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>

#include "Base/Text/Text.h"

namespace System {
namespace {

constexpr const char* agentShell = "plim-shell";

std::string linkTo(pid_t process) { return "/proc/" + std::to_string(process) + "/exe"; }

pid_t parentOf(pid_t process) {
  const std::string stat = Base::readFile("/proc/" + std::to_string(process) + "/stat").value_or("");
  const size_t name = stat.rfind(')');  // which may hold anything
  const std::vector<std::string_view> fields = name == std::string::npos
                                                   ? std::vector<std::string_view>()
                                                   : Base::words(std::string_view(stat).substr(name + 1));
  return fields.size() < 2 ? 0 : static_cast<pid_t>(Base::wholeNumber(fields[1]).value_or(0));
}

}  // namespace

bool runs(pid_t process, const Base::Path& program) {
  struct stat running {
  }, wanted{};
  return stat(linkTo(process).c_str(), &running) == 0 && stat(program.c_str(), &wanted) == 0 &&
         running.st_dev == wanted.st_dev && running.st_ino == wanted.st_ino;
}

bool runsCopyOf(pid_t process, const Base::Path& program) {
  if (runs(process, program)) return true;
  std::ifstream running(linkTo(process), std::ios::binary), wanted(program, std::ios::binary);
  std::string one(1 << 20, 0), other = one;
  while (running && wanted) {
    running.read(one.data(), ssize_t(one.size()));
    wanted.read(other.data(), ssize_t(other.size()));
    const auto count = size_t(running.gcount());
    if (size_t(wanted.gcount()) != count || one.compare(0, count, other, 0, count) != 0) return false;
  }
  return running.eof() && wanted.eof();
}

bool isReplaced() { return programOf(getpid()).string().ends_with(" (deleted)"); }

Base::Path programOf(pid_t process) {
  std::error_code none;
  return std::filesystem::read_symlink(linkTo(process), none);
}

std::vector<pid_t> ancestorsOf(pid_t process) {
  std::vector<pid_t> all;
  for (pid_t each = parentOf(process); each > 1; each = parentOf(each)) all.push_back(each);
  return all;
}

bool isStartedBy(pid_t process, std::string_view program) {
  return std::ranges::any_of(ancestorsOf(process), [&](pid_t each) {
    return programOf(each).filename().string().starts_with(program);  // " (deleted)" may follow
  });
}

bool isInAgentShell(pid_t process) { return isStartedBy(process, agentShell); }

Base::Path companion(const std::string& name) {
  const Base::Path own = programOf(getpid()).parent_path(), application = own.parent_path();
  // Tests lie in a folder of their own beside the one of the programs.
  for (const Base::Path& folder : {application / "Helpers", application / "MacOS", own, application / "bin"}) {
    if (access((folder / name).c_str(), X_OK) == 0) return folder / name;
  }
  return own / name;
}

}  // namespace System
