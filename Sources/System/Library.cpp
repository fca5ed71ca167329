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
  return Library(std::filesystem::read_symlink("/proc/self/exe").replace_filename(name));
}

void* Library::find(const char* name) const {
  void* found = dlsym(handle_, name);
  if (!found) fail(name_);
  return found;
}

}  // namespace System
