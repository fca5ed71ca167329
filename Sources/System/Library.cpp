#include "System/Library.h"

#include <dlfcn.h>
#include <fmt/format.h>

#include <filesystem>
#include <stdexcept>

namespace System {
namespace {

[[noreturn]] void fail(const std::string& name) {
  const char* why = dlerror();
  throw std::runtime_error(fmt::format("{} cannot be used: {}", name, why ? why : "it is another version"));
}

}  // namespace

Library::Library(const std::string& name) : name_(name), handle_(dlopen(name.c_str(), RTLD_NOW | RTLD_LOCAL)) {
  if (!handle_) fail(name_);
}

Library Library::own(const std::string& name) {
  const std::filesystem::path running = "/proc/self/exe", program = std::filesystem::read_symlink(running);
  std::error_code isGone;
  if (!std::filesystem::equivalent(running, program, isGone)) {
    throw std::runtime_error(name + " cannot be used: another build of plim was installed. Start plim anew.");
  }
  return Library(std::filesystem::path(program).replace_filename(name));
}

void* Library::find(const char* name) const {
  void* found = dlsym(handle_, name);
  if (!found) fail(name_);
  return found;
}

}  // namespace System
